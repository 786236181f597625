// What each cell of a tab shows: its text under the number format, and everything that formats and rules paint. The grid and the
// printer both read it here, so that paper looks like the screen.
import { findTextMatches, type SearchOptions } from '../../../../shared/findText.ts'
import { formatCellValue } from '../../../../shared/interchange/cells/formatCellValue.ts'
import { inRect, parseRange, type Rect } from '../../../../shared/sheets/address.ts'
import type { CellFormat, ConditionalRule, NumberFormat, Sheet, ValidationRule } from '../../../../shared/sheets/body.ts'
import type { Calculator } from '../../../../shared/sheets/engine/calculator.ts'
import { formatAt } from '../../../../shared/sheets/formats.ts'
import type { Sparkline } from '../../../../shared/sheets/functions/sparkline.ts'
import { readAmount } from '../../../../shared/sheets/numbers.ts'
import { isValidByRule, testValueCondition } from '../../../../shared/sheets/rules.ts'
import { readDay, readTime } from '../../../../shared/sheets/values.ts'
import { rowsAboveRecords } from '../tools/headings.ts'
import { colorScaleColor, dataBarFraction, HIGH_COLOUR, iconForValue } from './colours.ts'

export interface CellLook {
  /** As it is shown. */
  text: string
  /** Before the number format. */
  display: string
  format: CellFormat | undefined
  align: 'left' | 'center' | 'right'
  isNumber: boolean
  color: string | undefined
  bg: string | undefined
  bar?: { fraction: number; color: string }
  icon?: { char: string; color: string }
  sparkline?: Sparkline
  /** Why there is an error, as a sentence. */
  reason?: string
  /** Holds what is searched for. */
  found?: boolean
  /** The text breaks the rule of the cell. */
  invalid?: boolean
  /** The values that can be chosen. */
  choices?: readonly string[]
}

export interface CellSearch {
  query: string
  options: SearchOptions
}

const ERRORS: ReadonlySet<string> = new Set(['#ERR', '#DIV/0!', '#N/A', '#VALUE!', '#NAME?', '#NUM!', '#REF!', '#SPILL!'])
export const ERROR_COLOUR = '#ef4444'
const SPILL_COLOUR = '#7c6cf0'

interface PlacedRule {
  rule: ConditionalRule
  rect: Rect
}
interface Extremes {
  /** What colours and bars go by: amounts, else times, else days. Days above amounts are headings. */
  measure: (text: string) => number | undefined
  smallest: number
  largest: number
}

const place = <T extends { range: string }>(rules: readonly T[] | undefined): { rule: T; rect: Rect }[] =>
  (rules ?? []).flatMap((rule) => {
    const rect = parseRange(rule.range)
    return rect ? [{ rule, rect }] : []
  })

/** Valid until the tab or its results change. */
export class Painter {
  readonly sheet: Sheet
  readonly #calculator: Calculator
  readonly #tab: number
  readonly #compare: PlacedRule[]
  readonly #scales: PlacedRule[]
  readonly #validations: { rule: ValidationRule; rect: Rect }[]
  readonly #firstRecords = new Map<number, number>()
  readonly #extremes = new Map<ConditionalRule, Extremes | null>()
  readonly #search: CellSearch | null

  constructor(calculator: Calculator, tab: number, sheet: Sheet, search: CellSearch | null = null) {
    this.#search = search
    this.#calculator = calculator
    this.#tab = tab
    this.sheet = sheet
    const rules = place(sheet.condRules)
    const isCompare = ({ rule }: PlacedRule) => (rule.kind ?? 'compare') === 'compare'
    this.#compare = rules.filter(isCompare)
    this.#scales = rules.filter((rule) => !isCompare(rule))
    this.#validations = place(sheet.validations)
  }

  display(r: number, c: number): string {
    return this.#calculator.peekText(this.#tab, r, c)
  }

  /** The cell's own format with the rules that hold laid over it; of several, the later wins field by field. */
  formatOf(r: number, c: number, display: string): CellFormat | undefined {
    let format = formatAt(this.sheet, r, c)
    for (const { rule, rect } of this.#compare) {
      if (!inRect(rect, r, c) || !testValueCondition(display, rule)) continue
      const { bg, color, bold } = rule
      format = { ...format, ...(bg && { bg }), ...(color && { color }), ...(bold && { bold }) }
    }
    return format
  }

  #extremesOf({ rule, rect }: PlacedRule): Extremes | null {
    const known = this.#extremes.get(rule)
    if (known !== undefined) return known
    const amounts = this.#extremesBy(readAmount, rect)
    // Zeros alone stand where a row of times is not filled in yet.
    const found =
      amounts?.smallest || amounts?.largest ? amounts : (this.#extremesBy(readTime, rect) ?? amounts ?? this.#extremesBy(readDay, rect))
    this.#extremes.set(rule, found)
    return found
  }
  #extremesBy(measure: Extremes['measure'], rect: Rect): Extremes | null {
    let [smallest, largest] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
    const [bottom, right] = [Math.min(rect.r2, this.sheet.rows.length - 1), Math.min(rect.c2, this.sheet.columns.length - 1)]
    for (let r = rect.r1; r <= bottom; r++) {
      for (let c = rect.c1; c <= right; c++) {
        const display = this.display(r, c)
        const value = display === '' ? undefined : measure(display)
        if (value === undefined) continue
        if (value < smallest) smallest = value
        if (value > largest) largest = value
      }
    }
    return largest < smallest ? null : { measure, smallest, largest }
  }

  /** Nothing is seen there, so that a neighbour's text may run over it. */
  isEmpty(r: number, c: number): boolean {
    return this.display(r, c) === '' && !this.formatOf(r, c, '')?.bg && !this.#validations.some(({ rect }) => inRect(rect, r, c))
  }

  look(r: number, c: number): CellLook {
    const display = this.display(r, c)
    const own = this.sheet.rows[r]?.[c] ?? ''
    const format = this.formatOf(r, c, display)
    const number = display === '' ? undefined : readAmount(display)
    const isSpilled = display !== '' && own.trim() === ''
    const look: CellLook = {
      text: format?.numFmt ? this.#formatted(r, c, own, display, number, format.numFmt) : display,
      display,
      format,
      align: format?.align ?? (number === undefined ? 'left' : 'right'),
      isNumber: number !== undefined,
      color: ERRORS.has(display) ? ERROR_COLOUR : isSpilled ? SPILL_COLOUR : format?.color,
      bg: format?.bg,
    }
    if (ERRORS.has(display)) {
      const reason = this.#calculator.explain(this.#tab, r, c)
      if (reason) look.reason = reason
    }
    if (display !== '') this.#paintScales(look, r, c, display)
    if (this.#validations.length) this.#judge(look, r, c, display)
    if (this.#search && own && findTextMatches(own, this.#search.query, this.#search.options).length) look.found = true
    if (own.charCodeAt(0) === 61 && /sparkline/i.test(own)) {
      const sparkline = this.#calculator.sparkline(this.#tab, r, c)
      if (sparkline) look.sparkline = sparkline
    }
    return look
  }

  #formatted(r: number, c: number, own: string, display: string, number: number | undefined, numFmt: NumberFormat): string {
    if (number === undefined || numFmt.kind === 'date') return formatCellValue(display, numFmt)
    const result = own.startsWith('=') ? this.#calculator.peekNumber(this.#tab, r, c) : undefined
    return formatCellValue(result || number, numFmt)
  }

  #paintScales(look: CellLook, r: number, c: number, display: string): void {
    for (const placed of this.#scales) {
      if (!inRect(placed.rect, r, c)) continue
      const extremes = this.#extremesOf(placed)
      const value = extremes?.measure(display)
      if (!extremes || value === undefined) continue
      const { smallest, largest } = extremes
      const { rule } = placed
      if (rule.kind === 'colorScale') look.bg = colorScaleColor(rule, value, smallest, largest)
      else if (rule.kind === 'dataBar')
        look.bar = { fraction: dataBarFraction(value, smallest, largest), color: rule.barColor ?? HIGH_COLOUR }
      else look.icon = iconForValue(rule, value, smallest, largest)
    }
  }

  /** Rules for whole columns do not mean their headings. */
  #firstRecord(c: number): number {
    const known = this.#firstRecords.get(c)
    if (known !== undefined) return known
    const first = rowsAboveRecords(this.sheet, c, (r, column) => this.display(r, column))
    this.#firstRecords.set(c, first)
    return first
  }

  #judge(look: CellLook, r: number, c: number, display: string): void {
    const rule = this.#validations.findLast(({ rect }) => inRect(rect, r, c))?.rule.rule
    if (!rule) return
    if (!isValidByRule(display, rule) && r >= this.#firstRecord(c)) look.invalid = true
    if (rule.kind === 'list') look.choices = rule.values
  }
}
