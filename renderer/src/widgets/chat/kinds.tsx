import type { WidgetKindBody } from '../../lib/widgetBodies.ts'

export const kinds: WidgetKindBody[] = [{ kind: 'chat-thread', load: () => import('./ChatThreadWidget.tsx') }]
