// A widget's content as plain text, as far as the window has it loaded.
import { isReference } from '../../../../shared/cells/references.ts'
import { readableCellValue, withWrittenNumbers } from '../../../../shared/cellValues.ts'
import { FIGURE_KINDS } from '../../../../shared/charts/shownFigures.ts'
import { isPlaceholderText } from '../../../../shared/contentText/plainText.ts'
import { widgetToText } from '../../../../shared/contentText/widgetText.ts'
import { tableNode } from '../../../../shared/interchange/forms.ts'
import { nodesMarkup } from '../../../../shared/interchange/markup.ts'
import { widgetTextForms } from '../../../../shared/interchange/offers/widgetForms.ts'
import { writeTextRows } from '../../../../shared/interchange/textRows.ts'
import type { TableColumn } from '../../../../shared/records/table.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'
import { FILE_KINDS } from '../../../../shared/widgetContent/names.ts'
import { api } from '../../lib/api/index.ts'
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

/** With the signs of its headings, lists and boxes, where the answer is to have them again. Pictures are no words. */
export function textForAssistant(widget: Widget): string {
  const { kind, title, content } = widget
  const page = kind === 'page' ? widgetTextForms({ widgetKind: kind, title: title ?? '', content }) : []
  const markdown = page.find((one) => one.kind === 'markdown')?.value.replace(/!\[[^\]]*\]\([^)\s]*\)\n*/g, '')
  return markdown?.trim() || textOfWidget(widget)
}

interface CopiedText {
  text: string
  html: string
}
function copyOfRows([names = [], ...words]: string[][], columns: readonly TableColumn[]): CopiedText {
  const rows = [names, ...withWrittenNumbers(words, columns, regionOf())]
  return { text: writeTextRows(rows), html: nodesMarkup([tableNode({ rows, header: true })]) }
}

/** For other programs: cells and formatted words as they would copy them themselves. */
export function copyOfWidget(widget: Widget): CopiedText {
  const { kind, title, content } = widget
  const { tables, rows } = useTableStore.getState()
  const table = kind === 'table' ? tables[content] : undefined
  if (table) {
    const { columns } = table.schema
    const shown = (rows[table.id] ?? []).map(({ cells }) =>
      columns.map((column) => [readableCellValue(column, cells[column.id]) ?? ''].flat().join(', ')),
    )
    return copyOfRows([columns.map(({ label }) => label), ...shown], columns)
  }
  const nodes = widgetTextForms({ widgetKind: kind, title: title ?? '', content }).find((one) => one.kind === 'docNodes')
  const text = textOfWidget(widget)
  // Without the line that counts them.
  const tasks = kind === 'task-list' && text.split('\n').filter((line) => /^- \[/.test(line))
  return { text: tasks ? tasks.join('\n') : text, html: nodes ? nodesMarkup(nodes.value) : '' }
}

/** The same with the names of files, documents and records, which only the core knows. Null where there are none. */
export async function namedCopyOfWidget({ id, kind, content }: Widget): Promise<CopiedText | null> {
  if (kind === 'table') {
    const loaded = useTableStore.getState().tables[content]
    const refers = loaded?.schema.columns.some(isReference) ?? true
    const [table, rows] = refers ? await Promise.all([loaded ?? api.tables.get(content), api.tables.inWords(content)]) : []
    return rows ? copyOfRows(rows, table?.schema.columns ?? []) : null
  }
  const isNamed = FIGURE_KINDS.has(kind) || FILE_KINDS.has(kind) || kind === 'field' || kind === 'gallery'
  const text = isNamed ? await api.wires.readSource(id) : ''
  return text ? { text, html: '' } : null
}
