// The widget that shows one of the user's tables.
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'

export const kinds: WidgetKindBody[] = [{ kind: 'table', load: () => import('./TableWidget.tsx') }]
