import type { WidgetKindBody } from '../../lib/widgetBodies.ts'

export const kinds: WidgetKindBody[] = [{ kind: 'contacts', load: () => import('./ContactsWidget.tsx') }]
