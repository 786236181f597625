// Changes of a table's columns, each as one step to undo.

import { cellDate, valueOfDay } from '../../../../shared/cells/cellDates.ts'
import { cellDisplayText, readCellText, valueInWords } from '../../../../shared/cells/cellText.ts'
import { isReference } from '../../../../shared/cells/references.ts'
import { convertCellValue, readLeadingNumber, readNumber, readTick } from '../../../../shared/cellValues.ts'
import { defaultFieldConfig, emptyFieldValue } from '../../../../shared/fieldTypes.ts'
import { guessColumnType, hasTime, signsOf } from '../../../../shared/grids.ts'
import type { Cells, ColumnConfig, FieldType, SelectOption, Table, TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { regionOf, regionsOfRows } from '../../../../shared/sheets/region.ts'
import type { TableEdit } from '../../lib/stores/tables.ts'
import { labelOfType } from '../fields/fieldContent.ts'
import { newOption, newPartId } from '../fields/options.tsx'

type Known = Pick<Table, 'schema'>
const replaced = ({ schema }: Known, id: string, change: (column: TableColumn) => TableColumn): TableEdit => ({
  schema: { columns: schema.columns.map((column) => (column.id === id ? change(column) : column)) },
})

export function newColumn({ schema }: Known, type: FieldType): TableColumn {
  const names = new Set(schema.columns.map(({ label }) => label))
  const name = labelOfType(type)
  let label = name
  for (let count = 2; names.has(label); count++) label = `${name} ${count}`
  return { id: newPartId('c'), type, label, config: defaultFieldConfig(type) }
}

export const addColumn = ({ schema }: Known, column: TableColumn, at = schema.columns.length): TableEdit => ({
  schema: { columns: schema.columns.toSpliced(at, 0, column) },
})
export const renameColumn = (table: Known, id: string, label: string): TableEdit => replaced(table, id, (column) => ({ ...column, label }))
/** The cells stay behind, so that undoing it brings them back. */
export const removeColumn = ({ schema }: Known, id: string): TableEdit => ({
  schema: { columns: schema.columns.filter((column) => column.id !== id) },
})

export const addOption = (table: Known, id: string, option: SelectOption): TableEdit =>
  replaced(table, id, (column) => ({ ...column, config: { ...column.config, options: [...(column.config.options ?? []), option] } }))

const changedCells = (rows: readonly TableRow[], id: string, convert: (value: unknown) => unknown) =>
  rows.flatMap((row): { id: string; cells: Cells }[] => {
    const value = row.cells[id]
    if (value === undefined) return []
    const next = convert(value)
    return JSON.stringify(next) === JSON.stringify(value) ? [] : [{ id: row.id, cells: { [id]: next } }]
  })

/** Whether cells say more than their day, which a column without a time does not hold. */
export const hasTimes = (column: TableColumn, rows: readonly TableRow[]): boolean =>
  column.type === 'date' &&
  rows.some(({ cells }) => {
    const date = cellDate(column, cells[column.id])
    return date !== null && date.getHours() + date.getMinutes() > 0
  })

export function setColumnConfig(table: Known, rows: readonly TableRow[], id: string, config: ColumnConfig): TableEdit {
  const before = table.schema.columns.find((column) => column.id === id)
  const edit = replaced(table, id, (column) => ({ ...column, config }))
  if (before?.type !== 'date' || !before.config.withTime === !config.withTime) return edit
  // A day is held in another way with a time than without: it must not become the day before.
  const convert = (value: unknown) => {
    const date = cellDate(before, value)
    return date && valueOfDay({ config }, date)
  }
  return { ...edit, cells: changedCells(rows, id, convert) }
}

const isText = (type: FieldType) => type === 'text-short' || type === 'text-long'
const isChoice = (type: FieldType) => type === 'single-select' || type === 'multi-select'
const hasWords = (type: FieldType) => isText(type) || isChoice(type) || type === 'number' || type === 'date'

/** What the cells say becomes the options, beside those that the column has. */
function retypeAsChoice(table: Known, rows: readonly TableRow[], before: TableColumn, type: FieldType): TableEdit {
  const options = [...(before.config.options ?? [])]
  const ids = new Map(options.map(({ label, id }) => [label.trim(), id]))
  // Counted on, since of hundreds made at once two could be the same.
  const part = newPartId('o')
  const idOf = (label: string) => {
    const known = ids.get(label)
    if (known) return known
    const id = `${part}-${options.length}`
    options.push({ ...newOption(label, options.length), id })
    ids.set(label, id)
    return id
  }
  const cells = changedCells(rows, before.id, (value) => {
    const text = cellDisplayText(before, value).trim()
    if (!text) return emptyFieldValue(type)
    if (type === 'single-select') return idOf(text)
    const labels = isText(before.type) ? text.split(',').map((label) => label.trim()) : [text]
    return [...new Set(labels.filter(Boolean).map(idOf))]
  })
  return { ...replaced(table, before.id, (column) => ({ ...column, type, config: { options } })), cells }
}

export interface Retyping {
  edit: TableEdit
  /** What the cells said that the new type cannot hold, or only in part. */
  unread: string[]
}

/** What stands beside the figures stays beside them, and times stay with their days. */
function configFor(type: FieldType, texts: readonly string[]): ColumnConfig {
  if (type === 'number') return signsOf(texts) ?? {}
  return type === 'date' ? { withTime: texts.some(hasTime) } : defaultFieldConfig(type)
}

/** Texts become what they say, in the way of whoever wrote them. */
function retypeTexts(table: Known, rows: readonly TableRow[], id: string, type: FieldType): Retyping {
  const texts = rows.map(({ cells }) => String(cells[id] ?? '').trim()).filter(Boolean)
  const [region] = regionsOfRows(
    texts.map((text) => [text]),
    regionOf(),
  )
  const column = { id, type, label: '', config: configFor(type, texts) }
  // "kg" behind every figure is not lost: it stands in the column's settings.
  const isAlike = signsOf(texts) !== null
  const areWords = type === 'checkbox' && guessColumnType(texts) !== 'checkbox'
  // "x" is a tick as good as any. Of "paid" and "open" a tick would say nothing.
  const isSeveral = new Set(texts.filter((text) => readTick(text) === undefined).map((text) => text.toLowerCase())).size > 1
  const unread: string[] = []
  const cells = changedCells(rows, id, (value) => {
    const text = String(value ?? '').trim()
    if (areWords) {
      const tick = readTick(text)
      if (text && isSeveral && tick === undefined) unread.push(text)
      return tick ?? text !== ''
    }
    const read =
      type === 'number'
        ? { value: readLeadingNumber(text, region), isWhole: !LEADING_ZEROS.test(text) && (isAlike || readNumber(text, region) !== null) }
        : readCellText(column, text, region)
    if (text && (!read.isWhole || read.value === null)) unread.push(text)
    return read.value ?? emptyFieldValue(type)
  })
  return { edit: { ...replaced(table, id, (before) => ({ ...before, type, config: column.config })), cells }, unread }
}

/** The number of an invoice or a postcode, which as a number has no zeros in front. */
const LEADING_ZEROS = /^0\d+$/

const isRead = (type: FieldType) => type === 'number' || type === 'date' || type === 'checkbox'

/** Null when there is nothing to change. `named`: the cells with names in place of ids. */
export function retypeColumn(
  table: Known,
  rows: readonly TableRow[],
  id: string,
  type: FieldType,
  named = (cells: Cells) => cells,
): Retyping | null {
  const before = table.schema.columns.find((column) => column.id === id)
  if (!before || before.type === type) return null
  if (isChoice(type) && hasWords(before.type)) return { edit: retypeAsChoice(table, rows, before, type), unread: [] }
  if (isText(before.type) && isRead(type)) return retypeTexts(table, rows, id, type)
  // A text keeps what the cell has shown: the day and the time, or the names of the choices and of what it refers to.
  const isWritten = isText(type) && (before.type === 'date' || isChoice(before.type))
  const isNamed = isText(type) && isReference(before)
  const region = regionOf()
  const unread: string[] = []
  const convert = (value: unknown) => {
    if (isWritten) return cellDisplayText(before, value)
    const next = isNamed ? cellDisplayText(before, named({ [id]: value })[id]) : convertCellValue(before.type, type, value, region)
    const isBlank = (one: unknown) => one === null || one === '' || (Array.isArray(one) && !one.length)
    if (isBlank(next) && !isBlank(value) && value !== false) unread.push(valueInWords(before, value))
    return next
  }
  const cells = changedCells(rows, id, convert)
  return { edit: { ...replaced(table, id, (column) => ({ ...column, type, config: defaultFieldConfig(type) })), cells }, unread }
}
