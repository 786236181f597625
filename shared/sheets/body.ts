// The body of a sheet document: a workbook of tabs, its records, and the one reader that every stored body passes.
import { newId } from '../newId.ts'
import { columnLetters } from './address.ts'

export type NumberFormat =
  | { kind: 'general' }
  | { kind: 'number'; decimals: number; thousands?: boolean }
  | { kind: 'percent'; decimals: number }
  | { kind: 'currency'; decimals: number; symbol: string }
  | { kind: 'date'; pattern: string }

export interface CellFormat {
  bold?: boolean
  italic?: boolean
  underline?: boolean
  color?: string
  bg?: string
  fontFamily?: string
  align?: 'left' | 'center' | 'right'
  numFmt?: NumberFormat
}

export interface ConditionalRule {
  id: string
  /** A1 text of one cell or one rectangle. */
  range: string
  kind?: 'colorScale' | 'dataBar' | 'iconSet' | 'compare'
  op: 'gt' | 'lt' | 'ge' | 'le' | 'eq' | 'ne' | 'between' | 'contains' | 'notEmpty'
  value?: string
  value2?: string
  bg?: string
  color?: string
  bold?: boolean
  minColor?: string
  midColor?: string
  maxColor?: string
  barColor?: string
  iconSet?: 'arrows' | 'traffic' | 'triangles'
}

export interface ValidationRule {
  id: string
  range: string
  rule:
    | { kind: 'list'; values: string[] }
    | { kind: 'number'; op: 'gt' | 'lt' | 'ge' | 'le' | 'eq' | 'between'; value: number; value2?: number }
    | { kind: 'textNotEmpty' }
  strict?: true
}

export interface Merge {
  r1: number
  c1: number
  r2: number
  c2: number
}
/** Rows or columns under one toggle; collapsed, all but the first are hidden. */
export interface OutlineGroup {
  start: number
  end: number
  collapsed: boolean
}
export interface PlacedWidget {
  id: string
  widgetId: string
  mode: 'cell' | 'float'
  r: number
  c: number
  x: number
  y: number
  w: number
  h: number
  embedDisplay?: unknown
}
/** Charts and pivots are told in full where they are made; here only what every reader of a sheet needs. */
export interface SheetChart {
  id: string
  type: string
  title?: string
  [field: string]: unknown
}
export interface PivotSpec {
  id: string
  title?: string
  [field: string]: unknown
}

export interface Sheet {
  id: string
  name: string
  columns: string[]
  rows: string[][]
  colWidths?: Record<number, number>
  rowHeights?: Record<number, number>
  merges?: Merge[]
  formats?: Record<string, CellFormat>
  /** For all cells of a column that have no format of their own. */
  columnFormats?: Record<number, CellFormat>
  freeze?: { rows: number; cols: number }
  rowGroups?: OutlineGroup[]
  colGroups?: OutlineGroup[]
  filters?: Record<number, string[]>
  condRules?: ConditionalRule[]
  validations?: ValidationRule[]
  charts?: SheetChart[]
  pivots?: PivotSpec[]
  widgets?: PlacedWidget[]
  printArea?: string
  repeatRows?: string
  showGridlines?: boolean
}

/** From a name to A1 text, with or without a sheet prefix. */
export type NamedRanges = Readonly<Record<string, string>>

export interface SheetBody {
  version: 2
  sheets: Sheet[]
  activeSheet: number
  names?: NamedRanges
}

/** A new tab. Two people may add one at once, so its id is like no other. */
export function createSheet(name: string, columnCount = 4, rowCount = 12): Sheet {
  return {
    id: `st-${newId()}`,
    name,
    columns: Array.from({ length: columnCount }, (_, c) => columnLetters(c)),
    rows: Array.from({ length: rowCount }, () => new Array<string>(columnCount).fill('')),
  }
}

type Fields = Readonly<Record<string, unknown>>
const isFields = (value: unknown): value is Fields => typeof value === 'object' && value !== null && !Array.isArray(value)

function readText(value: unknown): string {
  if (typeof value === 'string') return value
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  return typeof value === 'number' ? String(value) : ''
}
function readTexts(value: unknown): string[] {
  if (!Array.isArray(value)) return []
  const texts: unknown[] = value.slice()
  for (let k = 0; k < texts.length; k++) if (typeof texts[k] !== 'string') texts[k] = readText(texts[k])
  return texts as string[]
}
const readRows = (value: unknown): string[][] => (Array.isArray(value) ? Array.from(value, readTexts) : [])

/** For a tab stored without one: every window that reads the body finds the same. */
function idByPlace(index: number, others: readonly Sheet[]): string {
  let number = index + 1
  while (others.some(({ id }) => id === `st-${number}`)) number += 1
  return `st-${number}`
}

const LISTS = ['merges', 'rowGroups', 'colGroups', 'condRules', 'validations', 'charts', 'pivots', 'widgets']
const MAPS = ['colWidths', 'rowHeights', 'formats', 'columnFormats', 'filters', 'freeze']

function readSheet(raw: unknown, index: number, others: readonly Sheet[]): Sheet {
  const fields = isFields(raw) ? raw : {}
  const kept = Object.entries(fields).filter(
    ([field, value]) => !(LISTS.includes(field) && !Array.isArray(value)) && !(MAPS.includes(field) && !isFields(value)),
  )
  const id = readText(fields.id)
  return {
    ...Object.fromEntries(kept),
    id: id && !others.some((other) => other.id === id) ? id : idByPlace(index, others),
    name: readText(fields.name) || `Sheet ${index + 1}`,
    columns: readTexts(fields.columns),
    rows: readRows(fields.rows),
  }
}

/** Reads a stored body of either version. Every cell is a text afterwards; fields it does not know are carried along. */
export function normalizeSheetBody(raw: unknown): SheetBody {
  const body = isFields(raw) ? raw : {}
  if (body.version !== 2 || !Array.isArray(body.sheets)) {
    const columns = readTexts(body.columns)
    const sheet = { ...createSheet('Sheet 1', 3, 0), id: idByPlace(0, []), rows: readRows(body.rows) }
    return { version: 2, sheets: [columns.length ? { ...sheet, columns } : sheet], activeSheet: 0 }
  }
  const sheets: Sheet[] = []
  for (const sheet of body.sheets) sheets.push(readSheet(sheet, sheets.length, sheets))
  if (!sheets.length) sheets.push(createSheet('Sheet 1'))
  const active = typeof body.activeSheet === 'number' ? Math.trunc(body.activeSheet) || 0 : 0
  const names = isFields(body.names)
    ? Object.entries(body.names).filter((entry): entry is [string, string] => typeof entry[1] === 'string')
    : []
  return {
    version: 2,
    sheets,
    activeSheet: Math.min(Math.max(active, 0), sheets.length - 1),
    ...(isFields(body.names) ? { names: Object.fromEntries(names) } : {}),
  }
}
