// Summaries of a block of cells: its first row names the columns, every other row is a record.
import { parseRange, type Rect } from '../../../../shared/sheets/address.ts'
import type { PivotSpec as StoredPivot } from '../../../../shared/sheets/body.ts'
import { readAmount } from '../../../../shared/sheets/numbers.ts'
import { numberText, readTime, timeText } from '../../../../shared/sheets/values.ts'

export const AGGREGATES = ['sum', 'count', 'average', 'min', 'max'] as const
export type PivotAggregate = (typeof AGGREGATES)[number]

/** Columns are counted from the first one of the block. */
export interface PivotSpec {
  id: string
  range: string
  rowField: number
  colField?: number
  valueField: number
  agg: PivotAggregate
  title?: string
  filters?: { field: number; exclude: string[] }[]
}

export interface PivotResult {
  rowFieldLabel: string
  colFieldLabel?: string
  valueFieldLabel: string
  agg: PivotAggregate
  /** The values are times of day or lengths of time, in days. */
  areTimes: boolean
  colKeys: string[]
  /** Null where no record was. */
  rows: { key: string; cells: (number | null)[]; total: number | null }[]
  grandTotal: number | null
  rowFieldValues: string[]
  colFieldValues: string[]
}

const isIndex = (value: unknown): value is number => typeof value === 'number' && Number.isInteger(value) && value >= 0

/** A stored pivot, however it came there. */
export function readPivot(stored: StoredPivot): PivotSpec {
  const { id, range, rowField, colField, valueField, agg, title, filters } = stored
  const slicers = (Array.isArray(filters) ? filters : []).flatMap((one: unknown) => {
    const { field, exclude } = (one ?? {}) as { field?: unknown; exclude?: unknown }
    return isIndex(field) && Array.isArray(exclude) ? [{ field, exclude: exclude.map(String) }] : []
  })
  return {
    id,
    range: typeof range === 'string' ? range : '',
    rowField: isIndex(rowField) ? rowField : 0,
    ...(isIndex(colField) && { colField }),
    valueField: isIndex(valueField) ? valueField : 0,
    agg: AGGREGATES.find((one) => one === agg) ?? 'sum',
    ...(title && { title }),
    ...(slicers.length && { filters: slicers }),
  }
}

class Tally {
  #sum = 0
  #count = 0
  #least = Number.POSITIVE_INFINITY
  #most = Number.NEGATIVE_INFINITY
  add(value: number): void {
    this.#sum += value
    this.#count += 1
    if (value < this.#least) this.#least = value
    if (value > this.#most) this.#most = value
  }
  result(agg: PivotAggregate): number | null {
    if (!this.#count) return null
    return { sum: this.#sum, count: this.#count, average: this.#sum / this.#count, min: this.#least, max: this.#most }[agg]
  }
}

const collator = new Intl.Collator(undefined, { numeric: true })
const sorted = (keys: Iterable<string>) => [...keys].sort((one, other) => collator.compare(one, other))

export function computePivot(read: (r: number, c: number) => string, spec: PivotSpec): PivotResult | null {
  const rect: Rect | undefined = parseRange(spec.range)
  if (!rect) return null
  const { r1, c1, r2 } = rect
  const { rowField, colField, valueField, agg } = spec
  const labelOf = (field: number) => read(r1, c1 + field) || `Col ${field + 1}`
  const excluded = (spec.filters ?? [])
    .filter(({ exclude }) => exclude.length)
    .map(({ field, exclude }) => ({ field, exclude: new Set(exclude) }))

  const groups = new Map<string, { total: Tally; cells: Map<string, Tally> }>()
  const [rowValues, colValues, colKeys] = [new Set<string>(), new Set<string>(), new Set<string>()]
  const grand = new Tally()
  // As formulas have it: beside amounts, times do not count. Zeros stand where a row of times is not filled in yet.
  let [hasTimes, hasAmounts] = [false, false]
  for (let r = r1 + 1; !hasAmounts && r <= r2; r++) {
    const text = read(r, c1 + valueField)
    hasAmounts = !!readAmount(text)
    hasTimes ||= readTime(text) !== undefined
  }
  const areTimes = hasTimes && !hasAmounts
  for (let r = r1 + 1; r <= r2; r++) {
    const rowKey = read(r, c1 + rowField)
    const colKey = colField === undefined ? '' : read(r, c1 + colField)
    // Before the tests, so that slicers go on offering what they exclude.
    rowValues.add(rowKey)
    if (colField !== undefined) colValues.add(colKey)
    if (excluded.some(({ field, exclude }) => exclude.has(read(r, c1 + field)))) continue
    const text = read(r, c1 + valueField)
    const number = (areTimes ? readTime(text) : undefined) ?? readAmount(text)
    if (number === undefined && agg !== 'count') continue
    const value = number ?? 0
    let group = groups.get(rowKey)
    if (!group) {
      group = { total: new Tally(), cells: new Map() }
      groups.set(rowKey, group)
    }
    let cell = group.cells.get(colKey)
    if (!cell) {
      cell = new Tally()
      group.cells.set(colKey, cell)
      colKeys.add(colKey)
    }
    cell.add(value)
    group.total.add(value)
    grand.add(value)
  }
  const columns = colField === undefined ? [''] : sorted(colKeys)
  return {
    rowFieldLabel: labelOf(rowField),
    ...(colField !== undefined && { colFieldLabel: labelOf(colField) }),
    valueFieldLabel: labelOf(valueField),
    agg,
    areTimes: areTimes && agg !== 'count',
    colKeys: columns,
    rows: sorted(groups.keys()).map((key) => {
      const group = groups.get(key)
      return { key, cells: columns.map((column) => group?.cells.get(column)?.result(agg) ?? null), total: group?.total.result(agg) ?? null }
    }),
    grandTotal: grand.result(agg),
    rowFieldValues: sorted(rowValues),
    colFieldValues: sorted(colValues),
  }
}

export function togglePivotExclusion(spec: PivotSpec, field: number, value: string): PivotSpec {
  const filters = spec.filters ?? []
  const own = filters.find((filter) => filter.field === field) ?? { field, exclude: [] }
  const exclude = own.exclude.includes(value) ? own.exclude.filter((one) => one !== value) : [...own.exclude, value]
  return { ...spec, filters: [...filters.filter((filter) => filter.field !== field), { field, exclude }] }
}

/** Amounts stand below each other with the same decimals; what has more than two is no amount. */
export function aggregateWriter({ rows, grandTotal, areTimes }: PivotResult): (value: number | null) => string {
  if (areTimes) return (value) => (value === null ? '' : timeText(value))
  const decimalsOf = (value: number | null) => (value === null ? 0 : (numberText(value).split('.')[1]?.length ?? 0))
  const most = Math.max(decimalsOf(grandTotal), ...rows.map(({ cells, total }) => Math.max(decimalsOf(total), ...cells.map(decimalsOf))))
  const areAmounts = most > 0 && most <= 2
  return (value) => (value === null ? '' : areAmounts ? value.toFixed(2) : numberText(value))
}
export const pivotTitle = ({ title }: Pick<PivotSpec, 'title'>, { agg, valueFieldLabel }: PivotResult): string =>
  title || `${agg} of ${valueFieldLabel}`
export const keyText = (key: string): string => key || '(blank)'
export const totalWord = (agg: PivotAggregate): string => (agg === 'count' ? 'Count' : 'Total')

const asMarkup = (text: string) => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)

/** The same table for the printer, which makes it as small as its paper asks; null when the range does not read. */
export function pivotPrintHtml(
  read: (r: number, c: number) => string,
  spec: PivotSpec,
): { label: string; html: string; w: number; h: number } | null {
  const result = computePivot(read, spec)
  if (!result) return null
  const aggregateText = aggregateWriter(result)
  const hasColumns = spec.colField !== undefined
  const count = hasColumns ? 2 + result.colKeys.length : 2
  const [w, h] = [120 + 90 * count, 26 * (result.rows.length + 2) + 4]
  const line = (tag: 'th' | 'td', cells: readonly string[], className = '') =>
    `<tr${className && ` class="${className}"`}>${cells.map((text) => `<${tag}>${asMarkup(text)}</${tag}>`).join('')}</tr>`
  const keys = hasColumns ? result.colKeys : []
  const body = result.rows.map(({ key, cells, total }) =>
    line('td', [keyText(key), ...(hasColumns ? cells.map(aggregateText) : []), aggregateText(total)]),
  )
  const style = `<style>.pv{border-collapse:collapse;font:10pt Arial,Helvetica,sans-serif}
.pv th,.pv td{padding:3px 6px;border-bottom:1px solid #ddd;text-align:left}.pv td:not(:first-child),.pv th:not(:first-child){text-align:right}
.pv td:last-child{font-weight:bold}.pv .sum td{border-top:2px solid #888;font-weight:bold}</style>`
  const head = line('th', [result.rowFieldLabel, ...keys.map(keyText), totalWord(result.agg)])
  const foot = line('td', ['Grand total', ...keys.map(() => ''), aggregateText(result.grandTotal)], 'sum')
  return {
    label: pivotTitle(spec, result),
    html: `${style}<table class="pv" style="width:${w}px">${head}${body.join('')}${foot}</table>`,
    w,
    h,
  }
}
