import type { WidgetKindBody } from '../../lib/widgetBodies.ts'

export const kinds: WidgetKindBody[] = [{ kind: 'calendar', load: () => import('./CalendarWidget.tsx') }]
