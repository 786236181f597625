// Focus as a widget of a desk.
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'

export const kinds: WidgetKindBody[] = [
  { kind: 'attention', load: () => import('../../focusLists/index.ts').then(({ AttentionWidget }) => ({ default: AttentionWidget })) },
]
