// The widget that shows one of the user's tables.
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { readViewConfig } from './viewConfig.ts'
import { viewChoices } from './viewNames.ts'

export const kinds: WidgetKindBody[] = [
  {
    kind: 'table',
    load: () => import('./TableWidget.tsx'),
    menuRows({ id, layout }) {
      const config = readViewConfig(layout)
      const choose = (view: typeof config.view) =>
        useWidgetStore.getState().update(id, { layout: JSON.stringify({ ...config, view }) }, { record: false })
      return [{ label: 'Show as', icon: 'view_list', children: viewChoices(config.view ?? 'grid', choose) }]
    },
  },
]
