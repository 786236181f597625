import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { recentStep, recordUndo } from '../../lib/undo/undo.ts'
import type { TableViewConfig } from './types.ts'
import { readViewConfig } from './viewConfig.ts'

const arrangementOf = ({ filter, group }: TableViewConfig) => JSON.stringify([filter, group?.columnId, group?.direction])

/**
 * A filter that was put together can be taken back, and so can the grouping; widths and the like are only how one looks at it. `lastSeen` tells
 * of a table that is shown away from its desk.
 */
export function keepView(widgetId: string, lastSeen: () => TableViewConfig, next: TableViewConfig): void {
  const before = lastSeen()
  const put = (config: TableViewConfig) => useWidgetStore.getState().update(widgetId, { layout: JSON.stringify(config) }, { record: false })
  void put(next)
  if (arrangementOf(before) === arrangementOf(next)) return
  const arrange =
    ({ filter, group }: TableViewConfig) =>
    () => {
      const widget = widgetById(widgetId)
      return put({ ...(widget ? readViewConfig(widget.layout) : lastSeen()), filter, group })
    }
  const label = JSON.stringify(before.filter) === JSON.stringify(next.filter) ? 'Group rows' : 'Change the filter'
  recordUndo({ label, step: recentStep(`view ${widgetId}`), undo: arrange(before), redo: arrange(next) })
}
