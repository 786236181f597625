// A widget's content as plain text, as far as the window has it loaded.
import { isPlaceholderText } from '../../../../shared/contentText/plainText.ts'
import { widgetToText } from '../../../../shared/contentText/widgetText.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { useTableStore } from '../../lib/stores/tables.ts'

/** Empty when there is none. */
export function textOfWidget(widget: Widget): string {
  const { text } = widgetToText(widget, {
    table(id) {
      const { tables, rows } = useTableStore.getState()
      const table = tables[id]
      return table ? { title: table.title, columns: table.schema.columns, rows: (rows[id] ?? []).map((row) => row.cells) } : null
    },
  })
  return isPlaceholderText(text) ? '' : text.trim()
}
