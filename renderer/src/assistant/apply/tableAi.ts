// Fills a table from free material: the model says which rows are new and which have changed. Rows are never removed.

import type { ProposedColumn } from '../../../../shared/assistant/types.ts'
import { readRow } from '../../../../shared/cellValues.ts'
import { cutText } from '../../../../shared/cutText.ts'
import { isFieldType } from '../../../../shared/fieldTypes.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { Cells, TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { api } from '../../lib/api/index.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { buildColumns, isWrittenSince } from './columns.ts'

export type TableAiResult = { ok: true; rows: number } | { ok: false; error: string }

const GONE: TableAiResult = { ok: false, error: 'Linked table not found.' }
const MOST_MATERIAL = 8000
const MOST_ROWS_TEXT = 20_000
const normal = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toLowerCase()

function listRows(columns: readonly TableColumn[], rows: readonly TableRow[]): string {
  if (!rows.length) return '(no rows yet)'
  const lines: string[] = []
  let length = 0
  for (const { cells } of rows) {
    const line = columns
      .map(({ id, label }) => `${label}: ${Array.isArray(cells[id]) ? cells[id].join(', ') : (cells[id] ?? '')}`)
      .join(' | ')
    length += line.length + 1
    if (length > MOST_ROWS_TEXT) return [...lines, `(+${rows.length - lines.length} more rows)`].join('\n')
    lines.push(line)
  }
  return lines.join('\n')
}

function requestText(
  columns: readonly TableColumn[],
  rows: readonly TableRow[],
  key: TableColumn | undefined,
  material: string,
  request?: string | null,
) {
  const rule = key
    ? `Return ONLY rows to add or update. To UPDATE an existing row, return it with the exact same "${key.label}" value and just the fields that change. Add a row only for a genuinely new item. Do NOT restate unchanged rows and never remove rows.`
    : 'Return rows to add or update; never remove rows.'
  return [
    'The table currently contains these rows:',
    listRows(columns, rows),
    '',
    `Request: ${request?.trim() || 'update this table from the material below.'}`,
    '',
    'Material to work from:',
    cutText(material, MOST_MATERIAL),
    '',
    rule,
  ].join('\n')
}

const readColumns = (value: unknown): ProposedColumn[] =>
  (Array.isArray(value) ? value : [])
    .filter(isObject)
    .flatMap(({ label, type, options }) =>
      typeof label === 'string' && label.trim() && isFieldType(type)
        ? [{ label, type, ...(Array.isArray(options) && { options: options.filter((option) => typeof option === 'string') }) }]
        : [],
    )

export async function applyTableAi(tableId: string | null, material: string, request?: string | null): Promise<TableAiResult> {
  if (!tableId) return { ok: false, error: 'No linked table.' }
  const store = useTableStore.getState()
  const read = async () => {
    const table = await store.ensureTableLoaded(tableId)
    if (!table) return null
    const rows = await store.ensureRowsLoaded(tableId)
    const { columns } = table.schema
    return { columns, rows, key: columns.find(({ type }) => type === 'text-short' || type === 'text-long') ?? columns[0] }
  }
  const asked = await read()
  if (!asked) return GONE
  const wanted = requestText(asked.columns, asked.rows, asked.key, material, request)
  const answer: unknown = await api.ai.suggestTableRows(tableId, wanted, 0)
  const given = isObject(answer) ? answer : {}
  if (given.ok !== true) return { ok: false, error: (typeof given.error === 'string' && given.error) || 'Table AI failed.' }
  const found = Array.isArray(given.rows) ? given.rows.filter(isObject) : []
  // Somebody may have changed its columns and rows while the answer was on its way.
  const now = await read()
  if (!now) return GONE
  const { columns, rows, key } = now
  if (!found.length) return rows.length ? { ok: true, rows: 0 } : { ok: false, error: 'No rows generated.' }

  const known = new Set(columns.map(({ label }) => normal(label)))
  const added = buildColumns(readColumns(given.columnsToAdd).filter(({ label }) => !known.has(normal(label))))
  const all = [...columns, ...added]
  const byKey = new Map(rows.filter((row) => key && normal(row.cells[key.id])).map((row) => [normal(row.cells[key?.id ?? '']), row]))
  const before = new Map(asked.rows.map((row) => [row.id, row.cells]))
  const cells: { id: string; cells: Cells }[] = []
  const create: Cells[] = []
  for (const spec of found) {
    const { cells: own } = readRow(all, isObject(spec.cells) ? spec.cells : spec)
    if (!Object.keys(own).length) continue
    const row = key && byKey.get(normal(own[key.id]))
    if (!row) {
      create.push(own)
      continue
    }
    const isFree = ([column]: [string, unknown]) => !isWrittenSince(column, before.get(row.id), row.cells)
    cells.push({ id: row.id, cells: Object.fromEntries(Object.entries(own).filter(isFree)) })
  }
  const schema = added.length ? { schema: { columns: all } } : {}
  if (cells.length || create.length || added.length) await store.change(tableId, { ...schema, cells, create }, 'Update the table with AI')
  return { ok: true, rows: cells.length + create.length }
}
