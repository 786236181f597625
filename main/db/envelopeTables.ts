// Tables inside the file form of a work widget or document: those that it shows or measures, and those to which their records lead.

import { recordText } from '../../shared/cells/recordText.ts'
import { normalizeBody } from '../../shared/diagrams/body.ts'
import { diagramPageList } from '../../shared/diagrams/pages.ts'
import type { MapBinding } from '../../shared/diagrams/types.ts'
import { isFieldType } from '../../shared/fieldTypes.ts'
import { newId } from '../../shared/newId.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { Cells, FieldType, Table, TableColumn, TableRow } from '../../shared/records/table.ts'
import type { ExportedTable, NamedTable } from '../../shared/records/widgetFile.ts'
import { columnFromOthers } from '../../shared/sharing/columnsFromOthers.ts'
import { withOtherIds } from '../../shared/widgetContent/names.ts'
import { createRows, createTable, getTable, listRows } from './tables.ts'
import { createWidgetFile } from './widgetFiles.ts'

const MAX_COLUMNS = 2_000
const MAX_ROWS = 100_000
const MAX_TABLES = 200

const text = (value: unknown) => (typeof value === 'string' ? value : '')

/** Refuses names that would reach into an object's own workings. */
const isPlainKey = (key: unknown): key is string =>
  typeof key === 'string' && key !== '' && key.length <= 200 && !['__proto__', 'constructor', 'prototype'].includes(key)

export function readTable(value: unknown): ExportedTable | null {
  if (!isObject(value) || !Array.isArray(value.columns) || !Array.isArray(value.rows)) return null
  if (value.columns.length > MAX_COLUMNS || value.rows.length > MAX_ROWS) return null
  const columns: TableColumn[] = []
  for (const column of value.columns) {
    if (!isObject(column) || !isPlainKey(column.id)) return null
    const { id, type, label } = column
    const { config } = columnFromOthers(column)
    columns.push({ id, label: text(label), type: isFieldType(type) ? type : 'text-short', config: isObject(config) ? config : {} })
  }
  const ids = new Set(columns.map((column) => column.id))
  const rows = value.rows as unknown[]
  const fits = (row: unknown): row is Cells => isObject(row) && Object.keys(row).every((key) => ids.has(key))
  if (ids.size !== columns.length || !rows.every(fits)) return null
  const rowIds = Array.isArray(value.rowIds) && value.rowIds.length === rows.length ? value.rowIds.map(text) : undefined
  return { title: text(value.title), columns, rows, ...(rowIds && { rowIds }) }
}

export const readTables = (value: unknown): NamedTable[] =>
  (Array.isArray(value) ? value.slice(0, MAX_TABLES) : []).flatMap((one) => {
    const table = readTable(one)
    return table && isObject(one) ? [{ ...table, id: text(one.id), ...(one.isLinked === true && { isLinked: true }) }] : []
  })

export function exportTable(id: string, table: Table | null, title = ''): ExportedTable {
  const columns = table?.schema.columns ?? []
  // Cells of deleted columns stay in the rows; a file holds only what its columns show.
  return { title: table?.title ?? title, columns, rows: listRows(id).map(({ cells }) => cellsOf(columns, cells)) }
}
const cellsOf = (columns: readonly TableColumn[], cells: Cells): Cells =>
  Object.fromEntries(columns.flatMap(({ id }) => (id in cells ? [[id, cells[id]]] : [])))

/** What is seen of another table: some of its rows, each as one name, or some of its columns when a shape shows it. */
export interface LinkedRows {
  tableId: string
  rowIds: readonly string[]
  /** Null: the one by which rows are called anyway. */
  nameColumn?: string | null
  /** By their ids, or by their names in small letters. */
  columns?: ReadonlySet<string>
}

export const linksOfCells = (columns: readonly TableColumn[], rows: readonly Cells[]): LinkedRows[] =>
  columns.flatMap(({ id, type, config }) =>
    type === 'relation' && config.tableId
      ? [
          {
            tableId: config.tableId,
            rowIds: rows.flatMap((cells) => cells[id] ?? []).map(String),
            nameColumn: config.displayColumnId ?? null,
          },
        ]
      : [],
  )

/** A field of its own names records as the cells of a column do. */
export function linksOfField(kind: string, content: string): LinkedRows[] {
  const field = kind === 'field' ? parseJson(content) : null
  const def = isObject(field) && isObject(field.def) ? field.def : {}
  const column = { id: 'value', label: '', type: def.type as FieldType, config: isObject(def.config) ? def.config : {} }
  return isObject(field) ? linksOfCells([column], [{ value: field.value }]) : []
}

/** What a shape says of its row: the first column, and what its words, fields and colours are made of. */
const saidBy = ({ fields = [], rules = [], labelTemplate = '' }: MapBinding): ReadonlySet<string> =>
  new Set([
    ...fields,
    ...rules.map(({ columnId }) => columnId),
    ...Array.from(labelTemplate.matchAll(/\{([^{}]*)\}/g), ([, name = '']) => name.trim().toLowerCase()),
  ])
export const linksOfDiagram = (body: unknown): LinkedRows[] =>
  diagramPageList(normalizeBody(body)).flatMap(({ nodes }) =>
    nodes.flatMap(({ binding }) =>
      binding?.source.kind === 'table'
        ? [{ tableId: binding.source.tableId, rowIds: [binding.source.rowId ?? []].flat(), columns: saidBy(binding) }]
        : [],
    ),
  )

const NAME: TableColumn = { id: 'name', label: 'Name', type: 'text-short', config: {} }

/** A table is often sent to somebody who is not to have the other ones: these go as far as they are seen. */
export function packLinked(links: readonly LinkedRows[]): NamedTable[] {
  const tableIds = [...new Set(links.map(({ tableId }) => tableId))]
  return tableIds.slice(0, MAX_TABLES).flatMap((id): NamedTable[] => {
    const all = links.filter(({ tableId }) => tableId === id)
    const table = getTable(id)
    if (!table) return []
    const seen = new Set(all.flatMap(({ rowIds }) => rowIds))
    const rows = listRows(id).filter((row) => seen.has(row.id))
    const shapes = all.flatMap(({ columns }) => columns ?? [])
    const isSaid = ({ id, label }: TableColumn, at: number) =>
      at === 0 ||
      all.some(({ nameColumn }) => nameColumn === id) ||
      shapes.some((said) => said.has(id) || said.has(label.trim().toLowerCase()))
    const named = new Set(all.map(({ nameColumn }) => table.schema.columns.find((column) => column.id === nameColumn) ?? NAME))
    const columns = shapes.length
      ? table.schema.columns.filter(isSaid)
      : Array.from(named, ({ id, label }): TableColumn => ({ ...NAME, id, label }))
    const inWords = (row: TableRow) => Object.fromEntries(columns.map((column) => [column.id, recordText(table, row, column.id)]))
    return [
      {
        id,
        isLinked: true,
        title: table.title,
        columns,
        rows: rows.map((row) => (shapes.length ? cellsOf(columns, row.cells) : inWords(row))),
        rowIds: rows.map((row) => row.id),
      },
    ]
  })
}

/** `ids` learns the new ones. What a file only leads to is not brought in where it came from: there the table itself is meant. */
export function unpackTables(tables: readonly NamedTable[], parentId: string | null, ids: Map<string, string>): void {
  const coming = tables.filter(({ id, isLinked }) => !isLinked || !getTable(id))
  for (const { id, rowIds = [] } of coming) for (const one of [id, ...rowIds]) if (one) ids.set(one, newId())
  for (const table of coming) {
    const content = importTable(table, table.title, ids, ids.get(table.id))
    // Its rows are to be seen and changed as well.
    createWidgetFile({ kind: 'table', title: table.title, content, parentId })
  }
}

export const renamed = <Value>(value: Value, ids: ReadonlyMap<string, string>): Value =>
  ids.size ? JSON.parse(withOtherIds(JSON.stringify(value), ids)) : value

export function importTable(table: ExportedTable, title: string, ids: ReadonlyMap<string, string>, id = newId()): string {
  createTable({
    id,
    taskId: null,
    title: title || table.title || undefined,
    schema: { columns: renamed(table.columns, ids) },
  })
  createRows(
    id,
    table.rows.map((cells, at) => ({ id: ids.get(table.rowIds?.[at] ?? ''), cells: renamed(cells, ids) })),
  )
  return id
}
