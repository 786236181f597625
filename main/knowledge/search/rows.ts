// Finds the rows of tables that may have a query. There are by far the most of them, so what they say is kept in memory, a text for each
// table: only tables that have the query are asked for the row itself.
import { setImmediate as nextTurn } from 'node:timers/promises'
import { readableCellValue } from '../../../shared/cellValues.ts'
import { takesText } from '../../../shared/fieldTypes.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { Cells, TableColumn } from '../../../shared/records/table.ts'
import { onDatabaseClose } from '../../db/database.ts'
import { onNotice } from '../../db/notices.ts'
import { sql, sqlValue } from '../../db/statements.ts'
import { getTable } from '../../db/tables.ts'
import { fold } from '../ranking/fold.ts'
import { mayContain } from './like.ts'
import { scoreFolded } from './text.ts'

const SLICE_MS = 8
/** Larger tables, and what would take more memory than this altogether, are looked through in the database each time. */
const MOST_ROWS_KEPT = 20_000
const MOST_LETTERS_KEPT = 64_000_000

const IS_PART_OF_DAY = /^\d*[-:][\d: -]*$/

/** Of each table, with a line for each row. */
let texts = new Map<string, string>()
let letters = 0
function forget(tableId: string): void {
  letters -= texts.get(tableId)?.length ?? 0
  texts.delete(tableId)
}
onNotice('tableRowsChanged', forget)
onNotice('tableChanged', forget)
onDatabaseClose(() => {
  texts = new Map()
  letters = 0
})

const CELLS = 'SELECT cells_json FROM zv_rows WHERE table_id = ? AND trashed_at IS NULL'
const IN_ORDER = 'ORDER BY sort_order, created_at, rowid'

const wordsOf = (value: unknown): string => {
  if (typeof value === 'string' || typeof value === 'number') return String(value)
  return typeof value === 'object' && value !== null ? Object.values(value).map(wordsOf).join(' ') : ''
}

/** Says a row as people read it: choices and days are stored by ids and numbers, what the row refers to by ids. */
function rowReader(tableId: string): (cells: string) => string {
  const columns = getTable(tableId)?.schema.columns ?? []
  const worded = columns.filter(takesText)
  return (stored) => {
    const cells = parseJson(stored)
    if (!isObject(cells)) return ''
    const values = columns.length ? worded.map((column) => readableCellValue(column, cells[column.id])) : Object.values(cells)
    return values.map(wordsOf).join(' ').replace(/\s+/g, ' ').trim()
  }
}

/** null: not kept. */
function textOf(tableId: string): string | null {
  const known = texts.get(tableId)
  if (known !== undefined) return known
  if (letters >= MOST_LETTERS_KEPT) return null
  const count = sqlValue<[string], number>('SELECT count(*) FROM zv_rows WHERE table_id = ?').get(tableId) ?? 0
  if (count > MOST_ROWS_KEPT) return null
  const text = fold(sqlValue<[string], string>(`${CELLS} ${IN_ORDER}`).all(tableId).map(rowReader(tableId)).join('\n'))
  texts.set(tableId, text)
  letters += text.length
  return text
}

/** Those of the tables that may have the query, in their order. */
export async function* tablesWith(tableIds: readonly string[], folded: string): AsyncGenerator<string> {
  const words = folded.split(' ')
  let turn = performance.now()
  for (const id of tableIds) {
    const text = textOf(id)
    if (text === null || words.every((word) => text.includes(word))) yield id
    if (performance.now() - turn < SLICE_MS) continue
    await nextTurn()
    turn = performance.now()
  }
}

/** Admits every row that may show the query: the words of its choices are stored as ids, and its days as numbers. */
function mayShow(columns: readonly TableColumn[], text: string, folded: string): { condition: string; args: string[] } {
  const stored = mayContain('cells_json', text, folded)
  const options = columns.flatMap(({ config }) => config.options ?? [])
  const chosen = options.filter(({ label }) => fold(label).includes(folded)).map(({ id }) => JSON.stringify(id))
  const days = IS_PART_OF_DAY.test(folded) ? columns.filter(({ id, type }) => type === 'date' && !id.includes('"')) : []
  const dayOf = ({ config }: TableColumn) =>
    `strftime(${config.withTime ? "'%Y-%m-%d %H:%M'" : "'%Y-%m-%d'"}, json_extract(cells_json, ?) / 1000, 'unixepoch'${config.withTime ? ", 'localtime'" : ''})`
  const conditions = [
    stored.condition,
    ...(chosen.length ? ['EXISTS (SELECT 1 FROM json_each(?) AS chosen WHERE instr(cells_json, chosen.value))'] : []),
    ...days.map((column) => `instr(${dayOf(column)}, ?)`),
  ]
  const args = [...stored.args, ...(chosen.length ? [JSON.stringify(chosen)] : []), ...days.flatMap(({ id }) => [`$."${id}"`, folded])]
  return { condition: `(${conditions.join(' OR ')})`, args }
}

/** What the first row of the table says that has the query, or else all its words. */
export function rowWith(tableId: string, text: string, folded: string): string | null {
  const read = rowReader(tableId)
  const has = (row: string) => scoreFolded('', row, folded) > 0
  const kept = textOf(tableId)
  if (kept !== null) {
    const place = kept.indexOf(folded)
    let row = 0
    if (place < 0) row = folded.includes(' ') ? kept.split('\n').findIndex(has) : -1
    else for (let end = kept.indexOf('\n'); end >= 0 && end < place; end = kept.indexOf('\n', end + 1)) row++
    if (row < 0) return null
    const cells = sqlValue<[string, number], string>(`${CELLS} ${IN_ORDER} LIMIT 1 OFFSET ?`).get(tableId, row)
    const said = read(cells ?? '')
    return has(fold(said)) ? said : null
  }
  const columns = getTable(tableId)?.schema.columns ?? []
  const typed = text.split(' ')
  const conditions = folded.split(' ').map((word, at) => mayShow(columns, typed[at] ?? word, word))
  const rows = sqlValue<string[], string>(`${CELLS} AND ${conditions.map(({ condition }) => condition).join(' AND ')}`)
  for (const cells of rows.iterate(tableId, ...conditions.flatMap(({ args }) => args))) {
    const said = read(cells)
    if (has(fold(said))) return said
  }
  return null
}

/** More rows with the same words, and these words tell nothing. */
const MOST_ALIKE = 20

/** Others have their turn meanwhile: the first time takes long. */
export async function readTables(tableIds: readonly string[]): Promise<void> {
  for await (const _ of tablesWith(tableIds, '\n\n'));
}

export interface FoundRow {
  id: string
  cells: Cells
}
/** The rows that have most of the words, without the first `from` rows of the table. Have many tables read before. */
export function rowsAbout(tableId: string, terms: readonly string[], from: number): FoundRow[] {
  const words = terms.map(fold)
  const kept = textOf(tableId)
  if (!kept || !words.some((word) => kept.includes(word))) return []
  let most = 1
  let places: number[] = []
  for (const [at, line] of kept.split('\n').entries()) {
    const count = at < from ? 0 : words.filter((word) => line.includes(word)).length
    if (count < most) continue
    if (count > most) places = []
    most = count
    places.push(at)
  }
  if (places.length > MOST_ALIKE) return []
  const row = sql<[string, number], { id: string; cells: string }>(
    `SELECT id, cells_json AS cells FROM zv_rows WHERE table_id = ? AND trashed_at IS NULL ${IN_ORDER} LIMIT 1 OFFSET ?`,
  )
  return places.flatMap((place) => {
    const found = row.get(tableId, place)
    const cells = parseJson(found?.cells)
    return found && isObject(cells) ? [{ id: found.id, cells }] : []
  })
}
