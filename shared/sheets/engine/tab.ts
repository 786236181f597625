// The values of one tab: cell texts read when first needed, results of formulas, and sums that ranges share.
import { MAX_COLUMNS, MAX_ROWS } from '../address.ts'
import type { Sheet } from '../body.ts'
import { readNumber, readWrittenAmount } from '../numbers.ts'
import { type Content, displayText, FormulaError, readSureDay, readTime } from '../values.ts'
import { type Area, Block } from './blocks.ts'
import { BLANK, Column, NUMBER, OTHER, PENDING, UNREAD } from './column.ts'
import { RangeIndex } from './rangeIndex.ts'
import type { RangeTotals } from './ranges.ts'
import { WAITING } from './run.ts'

const NOTHING: RangeTotals = {
  sum: 0,
  rest: 0,
  numbers: 0,
  least: Number.POSITIVE_INFINITY,
  greatest: Number.NEGATIVE_INFINITY,
  time: 0,
  times: 0,
  days: 0,
  error: undefined,
  filled: 0,
}

/** Ranges wider than this are kept once for the tab instead of once a column. */
const WIDE = 16

/** What a cell's own text means to formulas. Spaces around a word belong to it, as whoever joins texts expects. */
function readContent(text: string): Content {
  if (text === '') return null
  const number = readNumber(text)
  if (number !== undefined) return number
  if (text.length < 6 && /^(true|false)$/i.test(text)) return text.length === 4
  return text.trim() === '' ? null : text
}

export class Tab {
  readonly index: number
  sheet: Sheet
  height = 0
  width = 0
  readonly columns: (Column | undefined)[] = []
  readonly wide = new RangeIndex()
  hasWide = false
  /** Formulas that a reader found pending; the calculator empties it. */
  readonly #wanted: number[]
  /** Totals by where a range begins and how wide it is: the next longer range goes on from there. */
  readonly #totals = new Map<number, { to: number; totals: RangeTotals }>()
  #capacity = 0

  constructor(index: number, sheet: Sheet, wanted: number[]) {
    this.index = index
    this.sheet = sheet
    this.#wanted = wanted
    this.measure()
  }

  /** The extent may have changed with the sheet. */
  measure(): void {
    this.height = Math.min(this.sheet.rows.length, MAX_ROWS)
    this.width = Math.min(this.sheet.columns.length, MAX_COLUMNS)
    if (this.height <= this.#capacity) return
    this.#capacity = this.height + (this.height >> 2) + 32
    for (const column of this.columns) column?.grow(this.#capacity)
  }

  column(c: number): Column {
    let column = this.columns[c]
    if (!column) {
      column = new Column(this.#capacity)
      this.columns[c] = column
    }
    return column
  }

  /** The column, unless it lies beyond the last one that a sheet can have. */
  reachable(c: number): Column | undefined {
    return c < MAX_COLUMNS ? this.column(c) : undefined
  }

  read(r: number, c: number): Content {
    if (r >= this.height || c >= this.width) return null
    const column = this.columns[c] ?? this.column(c)
    switch (column.tags[r]) {
      case NUMBER:
        return column.numbers[r] ?? 0
      case BLANK:
        return null
      case OTHER:
        return column.others[r] ?? null
      case UNREAD:
        return this.#interpret(column, r, c)
    }
    this.#wanted.push(column.formulaAt(r))
    throw WAITING
  }

  /** What a cell held last, be it true or not. */
  peek(r: number, c: number): Content {
    const column = this.columns[c]
    const tag = column?.tags[r] ?? UNREAD
    if (!column || tag < PENDING) return this.read(r, c)
    if (tag === PENDING + NUMBER) return column.numbers[r] ?? 0
    return tag === PENDING + OTHER ? (column.others[r] ?? null) : null
  }

  #interpret(column: Column, r: number, c: number): Content {
    const content = readContent(this.sheet.rows[r]?.[c] ?? '')
    column.store(r, content)
    return content
  }

  isPending(r: number, c: number): boolean {
    return (this.columns[c]?.tags[r] ?? 0) >= PENDING
  }

  /** Makes sure that a range is computed before anyone looks into it. */
  range(area: Area): RangeBlock {
    const bottom = Math.min(area.r2, this.height - 1)
    const right = Math.min(area.c2, this.width - 1)
    let settled = true
    for (let c = area.c1; c <= right; c++)
      settled = (this.columns[c]?.settled(area.r1, bottom, (formula) => void this.#wanted.push(formula)) ?? true) && settled
    if (!settled) throw WAITING
    for (let c = area.c1; c <= right; c++) {
      const broken = this.columns[c]?.firstBroken(area.r1, bottom)
      if (broken) throw broken
    }
    return new RangeBlock(this, area, Math.max(0, bottom - area.r1 + 1), Math.max(0, right - area.c1 + 1))
  }

  totals(area: Area): RangeTotals {
    const { r1, c1, height, width } = this.range(area)
    const key = (r1 * MAX_COLUMNS + c1) * MAX_COLUMNS + width
    const end = r1 + height
    const known = this.#totals.get(key)
    if (known?.to === end) return known.totals
    const goesOn = known !== undefined && known.to < end
    const totals: RangeTotals = goesOn ? { ...known.totals } : { ...NOTHING }
    for (let r = goesOn ? known.to : r1; r < end; r++) for (let c = c1; c < c1 + width; c++) this.#add(totals, r, c)
    this.#totals.set(key, { to: end, totals })
    return totals
  }

  #add(totals: RangeTotals, r: number, c: number): void {
    const content = this.read(r, c)
    if (content === null) return
    totals.filled += 1
    if (content instanceof FormulaError) totals.error ??= content
    const number = typeof content === 'string' ? readWrittenAmount(content) : content
    if (typeof number === 'number') {
      const sum = totals.sum + number
      totals.rest += Math.abs(totals.sum) < Math.abs(number) ? number - sum + totals.sum : totals.sum - sum + number
      totals.sum = sum
      totals.numbers += 1
      if (number < totals.least) totals.least = number
      if (number > totals.greatest) totals.greatest = number
    } else if (typeof content === 'string') {
      const time = readTime(content)
      if (time !== undefined) {
        totals.time += time
        totals.times += 1
      } else if (readSureDay(content) !== undefined) totals.days += 1
    }
  }

  /** Whether a row is shown, by what it shows in each filtered column. */
  rowFilter(): ((r: number) => boolean) | undefined {
    const filters = Object.entries(this.sheet.filters ?? {}).filter(([, hidden]) => hidden.length)
    if (!filters.length) return undefined
    const listed = filters.map(([column, hidden]) => ({ c: Number(column), hidden: new Set(hidden) }))
    const shown = (r: number, c: number) => {
      const text = this.sheet.rows[r]?.[c] ?? ''
      return text.startsWith('=') ? displayText(this.read(r, c)) : text
    }
    return (r) => !listed.some(({ c, hidden }) => hidden.has(shown(r, c)))
  }

  /** To be called before values change. */
  forgetTotals(): void {
    this.#totals.clear()
  }

  watch(area: { r1: number; c1: number; r2: number; c2: number }, reader: number): void {
    if (area.r1 >= MAX_ROWS || area.c1 >= MAX_COLUMNS) return
    const rect = { ...area, r2: Math.min(area.r2, MAX_ROWS - 1), c2: Math.min(area.c2, MAX_COLUMNS - 1) }
    if (rect.c2 - rect.c1 >= WIDE) {
      this.hasWide = true
      this.wide.watch(rect, reader)
      return
    }
    const range = this.column(rect.c1).watchRanges().watch(rect, reader)
    if (!range) return
    for (let c = rect.c1 + 1; c <= rect.c2; c++) this.column(c).watchRanges().add(range)
  }
}

/** A range of cells, read where they are. It ends with the sheet; `area` tells how far it was meant to reach. */
export class RangeBlock extends Block {
  readonly height: number
  readonly width: number
  override readonly area: Area
  readonly #tab: Tab

  constructor(tab: Tab, area: Area, height: number, width: number) {
    super()
    this.#tab = tab
    this.area = area
    this.height = height
    this.width = width
  }

  get r1(): number {
    return this.area.r1
  }
  get c1(): number {
    return this.area.c1
  }

  at(r: number, c: number): Content {
    return this.#tab.read(this.area.r1 + r, this.area.c1 + c)
  }
}
