// A table shaped by steps. The steps never touch the cells they began with.
import { isObject } from '../../../../shared/records/common.ts'
import { testValueCondition, type ValueCondition } from '../../../../shared/sheets/rules.ts'
import { compareValues } from './sort.ts'

export interface QueryTable {
  columns: string[]
  rows: string[][]
}
/** Columns are counted in the table that the step receives. */
export type QueryStep =
  | { kind: 'filter'; col: number; op: ValueCondition['op']; value?: string; value2?: string }
  | { kind: 'sort'; col: number; dir: 'asc' | 'desc' }
  | { kind: 'removeColumns' | 'keepColumns'; cols: number[] }
  | { kind: 'rename'; col: number; name: string }
  | { kind: 'removeDuplicates' | 'promoteHeaders' }
  | { kind: 'keepTop' | 'skip'; n: number }
  | { kind: 'trim'; col: number }
  | { kind: 'changeCase'; col: number; to: 'upper' | 'lower' }
export interface Query {
  source: QueryTable
  steps: QueryStep[]
}

/** Rows are told apart cell by cell: joined texts would make "a,b" and "a" "b" the same. */
function withoutRepeats(rows: readonly string[][]): string[][] {
  const seen = new Set<string>()
  return rows.filter((row) => {
    const key = JSON.stringify(row)
    if (seen.has(key)) return false
    seen.add(key)
    return true
  })
}

export function applyQueryStep({ columns, rows }: QueryTable, step: QueryStep): QueryTable {
  const cell = (row: readonly string[], c: number) => row[c] ?? ''
  const pick = (kept: readonly number[]) => ({
    columns: kept.map((c) => columns[c] ?? ''),
    rows: rows.map((row) => kept.map((c) => cell(row, c))),
  })
  const change = (col: number, to: (text: string) => string) =>
    rows.map((row) => (col < row.length ? row.map((text, c) => (c === col ? to(text) : text)) : row))
  switch (step.kind) {
    case 'filter':
      return { columns, rows: rows.filter((row) => testValueCondition(cell(row, step.col), step)) }
    case 'sort': {
      const sign = step.dir === 'desc' ? -1 : 1
      return { columns, rows: rows.toSorted((one, other) => sign * compareValues(cell(one, step.col), cell(other, step.col))) }
    }
    case 'removeColumns':
      return pick(columns.map((_, c) => c).filter((c) => !step.cols.includes(c)))
    case 'keepColumns':
      return pick(step.cols.filter((c) => c >= 0 && c < columns.length))
    case 'rename':
      return step.col >= 0 && step.col < columns.length ? { columns: columns.with(step.col, step.name), rows } : { columns, rows }
    case 'removeDuplicates':
      return { columns, rows: withoutRepeats(rows) }
    case 'keepTop':
      return { columns, rows: rows.slice(0, Math.max(0, step.n)) }
    case 'skip':
      return { columns, rows: rows.slice(Math.max(0, step.n)) }
    case 'promoteHeaders': {
      const [first, ...rest] = rows
      return first ? { columns: first.map((text, c) => text || (columns[c] ?? '')), rows: rest } : { columns, rows }
    }
    case 'trim':
      return { columns, rows: change(step.col, (text) => text.trim()) }
    case 'changeCase':
      return { columns, rows: change(step.col, (text) => (step.to === 'upper' ? text.toUpperCase() : text.toLowerCase())) }
  }
}

export const applyQuery = (source: QueryTable, steps: readonly QueryStep[]): QueryTable => steps.reduce(applyQueryStep, source)

export const columnName = (columns: readonly string[], c: number): string => columns[c] || `Col ${c + 1}`

export function describeQueryStep(step: QueryStep, columns: readonly string[]): string {
  const name = (c: number) => columns[c] ?? `Col ${c + 1}`
  switch (step.kind) {
    case 'filter':
      return `Filter ${name(step.col)} ${step.op}${step.value ? ` ${step.value}` : ''}`
    case 'sort':
      return `Sort by ${name(step.col)} ${step.dir === 'desc' ? '↓' : '↑'}`
    case 'removeColumns':
      return `Remove ${step.cols.map(name).join(', ')}`
    case 'keepColumns':
      return `Keep ${step.cols.map(name).join(', ')}`
    case 'rename':
      return `Rename ${name(step.col)} → ${step.name}`
    case 'removeDuplicates':
      return 'Remove duplicate rows'
    case 'keepTop':
      return `Keep top ${step.n}`
    case 'skip':
      return `Skip first ${step.n}`
    case 'promoteHeaders':
      return 'Use first row as headers'
    case 'trim':
      return `Trim ${name(step.col)}`
    case 'changeCase':
      return `${step.to === 'upper' ? 'UPPERCASE' : 'lowercase'} ${name(step.col)}`
  }
}

const isText = (value: unknown): value is string => typeof value === 'string'
const FILTER_OPS: readonly ValueCondition['op'][] = ['eq', 'ne', 'contains', 'gt', 'lt', 'ge', 'le', 'between', 'empty', 'notEmpty']

/** Null for a step that another version, or nobody, knows. */
function readStep(stored: unknown): QueryStep | null {
  if (!isObject(stored)) return null
  const { kind } = stored
  const count = (value: unknown) => (Number.isFinite(value) ? Math.trunc(Number(value)) : 0)
  const col = count(stored.col)
  switch (kind) {
    case 'filter': {
      const op = FILTER_OPS.find((one) => one === stored.op)
      const { value, value2 } = stored
      return op ? { kind, col, op, ...(isText(value) && { value }), ...(isText(value2) && { value2 }) } : null
    }
    case 'sort':
      return { kind, col, dir: stored.dir === 'desc' ? 'desc' : 'asc' }
    case 'removeColumns':
    case 'keepColumns':
      return Array.isArray(stored.cols) ? { kind, cols: stored.cols.map(count) } : null
    case 'rename':
      return isText(stored.name) ? { kind, col, name: stored.name } : null
    case 'removeDuplicates':
    case 'promoteHeaders':
      return { kind }
    case 'keepTop':
    case 'skip':
      return { kind, n: count(stored.n) }
    case 'trim':
      return { kind, col }
    case 'changeCase':
      return { kind, col, to: stored.to === 'lower' ? 'lower' : 'upper' }
    default:
      return null
  }
}

/** The query stored with a tab; null when there is none that reads. */
export function readQuery(stored: unknown): Query | null {
  if (!isObject(stored) || !isObject(stored.source) || !Array.isArray(stored.steps)) return null
  const { columns, rows } = stored.source
  if (!Array.isArray(columns) || !Array.isArray(rows)) return null
  return {
    source: {
      columns: columns.filter(isText),
      rows: rows.filter(Array.isArray).map((row: unknown[]) => row.map((cell) => (isText(cell) ? cell : ''))),
    },
    steps: stored.steps.flatMap((step) => readStep(step) ?? []),
  }
}
