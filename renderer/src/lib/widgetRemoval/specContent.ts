// What a proposed work widget starts with, where its content is more than a text.
import { mapRowSpecToCells } from '../../../../shared/cellValues.ts'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { showNotice } from '../notice/notices.ts'
import { useTableStore } from '../stores/tables.ts'
import { tableWidgetStartWidth } from '../widgetKinds.ts'

/** A work widget as the assistant proposes it. */
export interface WidgetSpec {
  kind: string
  title?: string
  content?: string
  /** For tables; rows are keyed by column id or label. */
  tableSchema?: { columns: readonly TableColumn[]; rows?: readonly Record<string, unknown>[] }
  /** For pages: the document. */
  pageContent?: unknown
  /** For fields. */
  fieldDef?: { label?: string } & Record<string, unknown>
}
export interface PreparedContent {
  content: string
  title: string
  /** Only where the content asks for one. */
  width?: number
}

export async function prepareWidgetSpecContent(spec: WidgetSpec, deskId: string, fallback = ''): Promise<PreparedContent> {
  const { kind, tableSchema, pageContent, fieldDef } = spec
  const title = spec.title ?? ''
  if (kind === 'table' && tableSchema) return makeTable(tableSchema, title, deskId)
  if (kind === 'page' && pageContent) return { title, content: JSON.stringify(pageContent) }
  if (kind === 'field' && fieldDef) return { title: fieldDef.label || title, content: JSON.stringify({ def: fieldDef, value: null }) }
  return { title, content: spec.content || fallback }
}

async function makeTable(
  { columns, rows = [] }: NonNullable<WidgetSpec['tableSchema']>,
  title: string,
  taskId: string,
): Promise<PreparedContent> {
  const schema = { columns: columns.map(({ id, type, label, config }) => ({ id, type, label, config: config ?? {} })) }
  const { createTable, change } = useTableStore.getState()
  try {
    const table = await createTable({ taskId, title: title || 'Untitled', schema })
    const create = rows.map((row) => mapRowSpecToCells(schema.columns, row).cells).filter((cells) => Object.keys(cells).length)
    const missing = create.length
      ? await change(table.id, { create }).then(
          () => 0,
          () => create.length,
        )
      : 0
    if (missing)
      showNotice({ text: `${missing} ${missing === 1 ? 'row' : 'rows'} of “${table.title}” could not be added.`, icon: 'warning' })
    return { title, content: table.id, width: tableWidgetStartWidth(columns.length) }
  } catch {
    showNotice({ text: `The table “${title || 'Untitled'}” could not be made.`, icon: 'warning' })
    return { title, content: '' }
  }
}
