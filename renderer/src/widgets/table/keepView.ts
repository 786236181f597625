import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { recentStep, recordUndo } from '../../lib/undo/undo.ts'
import type { TableViewConfig } from './types.ts'
import { readViewConfig } from './viewConfig.ts'

/** What was chosen in this window last, by widget. */
const chosen = new Map<string, string>()
export const isChosenHere = (widgetId: string, layout: string | null): boolean => layout !== null && chosen.get(widgetId) === layout
/** The same may be chosen again later, by somebody else. */
export const forgetOlderChoice = (widgetId: string, layout: string | null) =>
  void (isChosenHere(widgetId, layout) || chosen.delete(widgetId))

const arrangementOf = ({ filter, group }: TableViewConfig) => JSON.stringify([filter, group?.columnId, group?.direction])

/**
 * A filter that was put together can be taken back, and so can the grouping; widths and the like are only how one looks at it. `lastSeen` tells
 * of a table that is shown away from its desk.
 */
export function keepView(widgetId: string, lastSeen: () => TableViewConfig, next: TableViewConfig): void {
  const before = lastSeen()
  const put = (config: TableViewConfig) => {
    const layout = JSON.stringify(config)
    chosen.set(widgetId, layout)
    return useWidgetStore.getState().update(widgetId, { layout }, { record: false })
  }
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
