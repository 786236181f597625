// Programs of this computer on a desk.
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'

export const kinds: WidgetKindBody[] = [{ kind: 'local-app-launcher', load: () => import('./LocalAppWidget.tsx') }]
