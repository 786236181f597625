// What a widget shows can change without its record, when the table or document behind it is written.
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../api/index.ts'
import { type Path, pathOfRecord } from './origins.ts'
import { widgetById } from './widgets.ts'

export interface ShownChange {
  /** What it has come through, and the other widgets that show the same: what goes into them would come back here. */
  path: Path
  /** Another device wrote it, and what runs by itself has run there. */
  isReceived: boolean
}

/** For the widgets of the open desk, at most once a second; `elsewhere` for those of other desks. */
export const onShownChange = (
  run: (widget: Widget, change: ShownChange) => void,
  elsewhere?: (id: string, change: ShownChange) => void,
): (() => void) =>
  api.widgets.onShownChanged(({ recordId, widgetIds, at, isReceived }) => {
    const path = pathOfRecord(recordId, at)
    for (const id of widgetIds) {
      const widget = widgetById(id)
      const change = { path: new Set([...path, ...widgetIds.filter((other) => other !== id)]), isReceived }
      if (widget) run(widget, change)
      else elsewhere?.(id, change)
    }
  })
