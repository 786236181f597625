// Counting, averages, ranks and spread, with or without conditions.
import { ArrayBlock, type Block, buildBlock } from '../engine/blocks.ts'
import { BlockOperand, ConstantOperand } from '../engine/operands.ts'
import type { RangeTotals } from '../engine/ranges.ts'
import type { Run } from '../engine/run.ts'
import { readAmount } from '../numbers.ts'
import { type Content, FormulaError, fail, timeText, type Value } from '../values.ts'
import { Amounts, collectAmounts, isFigure, overAmounts } from './amounts.ts'
import { type Criterion, readCriterion } from './criteria.ts'
import {
  type Arguments,
  block,
  cellsOf,
  collectNumbers,
  content,
  count,
  define,
  defineArray,
  type FunctionTable,
  isMany,
  number,
  numberIn,
  type ValueCode,
} from './define.ts'
import { sum } from './math.ts'

/** What a condition looks at: the range, and the test. Blank cells past the sheet's end take part too. */
interface Condition extends Criterion {
  range: Block
}
/** The criterion at a place. A range is none: its failure must not be taken for an error that is looked for. */
function criterionAt(args: Arguments, run: Run, at: number): Criterion {
  const operand = args[at]
  return readCriterion(operand?.many ? operand.block(run).single() : content(args, run, at))
}

/** A function whose criterion may be a range: SUM then adds up what it gives for each cell of it. */
const perCriterion = (args: string, about: string, at: number, compute: ValueCode) =>
  defineArray(
    args,
    about,
    (given, run) => {
      const criteria = given[at]
      if (!criteria?.many) return new ArrayBlock([[compute(given, run)]])
      const cells = criteria.block(run)
      return buildBlock(cells.height, cells.width, (r, c) => compute(given.with(at, new ConstantOperand(cells.at(r, c) ?? 0)), run))
    },
    compute,
  )

const fullHeight = (range: Block) => (range.area ? range.area.r2 - range.area.r1 + 1 : range.height)
const fullWidth = (range: Block) => (range.area ? range.area.c2 - range.area.c1 + 1 : range.width)
const sameSize = (one: Block, other: Block) => fullHeight(one) === fullHeight(other) && fullWidth(one) === fullWidth(other)

function readConditions(args: Arguments, run: Run, from: number): Condition[] {
  if ((args.length - from) % 2) return fail('#N/A')
  const conditions: Condition[] = []
  for (let at = from; at < args.length; at += 2) conditions.push({ range: cellsOf(args, run, at), ...criterionAt(args, run, at + 1) })
  const first = conditions[0]
  return first && conditions.every(({ range }) => sameSize(range, first.range)) ? conditions : fail('#VALUE!')
}

const holdsAt = (conditions: readonly Condition[], r: number, c: number) => {
  for (const { range, test } of conditions) if (!test(range.at(r, c))) return false
  return true
}

/** Rows of a single column where a plain value stands, when its index can tell; only these need to be looked at. */
function candidates(conditions: readonly Condition[], run: Run): readonly number[] | undefined {
  for (const { range, key } of conditions) {
    const found = key !== undefined && range.area && range.width === 1 ? run.cells.findAll(range.area, key) : undefined
    if (found) return found
  }
  return undefined
}

function countMatches(conditions: readonly Condition[], run: Run): number {
  const places = candidates(conditions, run)
  if (places) return places.filter((place) => holdsAt(conditions, place, 0)).length
  const ranges = conditions.map(({ range }) => range)
  const height = Math.max(...ranges.map((range) => range.height))
  const width = Math.max(...ranges.map((range) => range.width))
  run.spend(height * width * conditions.length)
  let matches = 0
  for (let r = 0; r < height; r++) for (let c = 0; c < width; c++) if (holdsAt(conditions, r, c)) matches += 1
  const first = ranges[0]
  if (!first || !conditions.every(({ test }) => test(null))) return matches
  return matches + fullHeight(first) * fullWidth(first) - height * width
}

/** The amounts of `from` where all conditions hold at the same place. */
function amountsWhere(from: Block, conditions: readonly Condition[], run: Run): Amounts {
  const amounts = new Amounts()
  const visit = (r: number, c: number) => {
    if (holdsAt(conditions, r, c)) amounts.add(from.at(r, c))
  }
  const places = candidates(conditions, run)
  if (places) {
    run.spend(places.length)
    for (const place of places) visit(place, 0)
    return amounts
  }
  run.spend(from.height * from.width * conditions.length)
  for (let r = 0; r < from.height; r++) for (let c = 0; c < from.width; c++) visit(r, c)
  return amounts
}

/** SUMIF and AVERAGEIF: the range that is added up may be another than the one that is tested, and takes its size. */
function amountsIf(args: Arguments, run: Run): Amounts {
  const range = cellsOf(args, run, 0)
  const condition = { range, ...criterionAt(args, run, 1) }
  const area = args[2]?.area(run)
  if (!area) return amountsWhere(args[2] ? cellsOf(args, run, 2) : range, [condition], run)
  const sized = { ...area, r2: area.r1 + fullHeight(range) - 1, c2: area.c1 + fullWidth(range) - 1 }
  return amountsWhere(run.cells.range(sized), [condition], run)
}

function amountsIfs(args: Arguments, run: Run): Amounts {
  const from = cellsOf(args, run, 0)
  const conditions = readConditions(args, run, 1)
  return conditions[0] && sameSize(from, conditions[0].range) ? amountsWhere(from, conditions, run) : fail('#VALUE!')
}

const total = (numbers: readonly number[]) => {
  let result = 0
  for (const value of numbers) result += value
  return result
}
const average = (numbers: readonly number[]) => (numbers.length ? total(numbers) / numbers.length : fail('#DIV/0!'))
const least = (numbers: readonly number[]) => numbers.reduce((lowest, value) => Math.min(lowest, value), numbers[0] ?? 0)
const greatest = (numbers: readonly number[]) => numbers.reduce((highest, value) => Math.max(highest, value), numbers[0] ?? 0)

/** MIN, MAX, AVERAGE and COUNT of plain ranges come from the totals that SUM keeps. */
function plainTotals(args: Arguments, run: Run) {
  const [only, more] = args
  const area = only && !more ? only.area(run) : undefined
  const totals = area && run.cells.totals(area)
  if (totals?.error) throw totals.error
  return totals
}

const isFilledIn = ({ least, greatest }: RangeTotals) => least !== 0 || greatest !== 0
/** Whether zeros are all that stands beside the times. */
const areTimes = (totals: RangeTotals) => totals.times > 0 && !(totals.numbers && isFilledIn(totals))

function mean(args: Arguments, run: Run): Value {
  const totals = plainTotals(args, run)
  if (!totals || !(totals.numbers || totals.times)) return overAmounts(args, run, average)
  if (areTimes(totals)) return timeText(totals.time / (totals.times + totals.numbers))
  return totals.numbers ? (totals.sum + totals.rest) / totals.numbers : fail('#DIV/0!')
}

const extreme =
  (which: 'least' | 'greatest'): ValueCode =>
  (args, run) => {
    const totals = plainTotals(args, run)
    if (totals?.numbers && !areTimes(totals)) return totals[which]
    return overAmounts(args, run, which === 'least' ? least : greatest)
  }

function countWhere(range: Block, test: (element: Content) => boolean): number {
  let counted = 0
  range.each((element) => {
    if (test(element)) counted += 1
  })
  return counted
}

function countNumbers(args: Arguments, run: Run): number {
  let counted = 0
  for (const operand of args) {
    const area = operand.area(run)
    if (area) {
      const { numbers, times, days } = run.cells.totals(area)
      counted += numbers + times + days
    } else if (isMany(operand, run)) counted += countWhere(operand.block(run), isFigure)
    else {
      const given = operand.content(run)
      if (
        typeof given === 'string' ? readAmount(given) !== undefined || isFigure(given) : given !== null && !(given instanceof FormulaError)
      )
        counted += 1
    }
  }
  return counted
}

function countFilled(args: Arguments, run: Run): number {
  let counted = 0
  for (const operand of args) {
    const area = operand.area(run)
    if (area) counted += run.cells.totals(area).filled
    else if (isMany(operand, run)) counted += countWhere(operand.block(run), (element) => element !== null)
    else counted += 1
  }
  return counted
}

function countBlank(args: Arguments, run: Run): number {
  const range = block(args, run, 0)
  return fullHeight(range) * fullWidth(range) - countWhere(range, (element) => element !== null && element !== '')
}

const sorted = (numbers: number[]) => Float64Array.from(numbers).sort()

/** The value so far along the sorted numbers, between two of them if need be. */
function percentile(numbers: number[], share: number): number {
  if (!numbers.length || share < 0 || share > 1) return fail('#NUM!')
  const ascending = sorted(numbers)
  const place = share * (ascending.length - 1)
  const low = ascending[Math.floor(place)] ?? 0
  return low + ((ascending[Math.ceil(place)] ?? 0) - low) * (place - Math.floor(place))
}

function nth(args: Arguments, run: Run, fromTop: boolean): Value {
  const amounts = collectAmounts(args.slice(0, 1), run)
  const ascending = sorted(amounts.values())
  // A place between two whole ones is the next one.
  const place = Math.ceil(number(args, run, 1))
  return amounts.written(ascending[place < 1 ? -1 : fromTop ? ascending.length - place : place - 1] ?? fail('#NUM!'))
}

function mode(numbers: readonly number[]): number {
  const counts = new Map<number, number>()
  for (const value of numbers) counts.set(value, (counts.get(value) ?? 0) + 1)
  let [best, most] = [0, 1]
  for (const [value, times] of counts) if (times > most) [best, most] = [value, times]
  return most > 1 ? best : fail('#N/A')
}

/** Among all numbers, or among a sample of them. */
function variance(numbers: readonly number[], sample: boolean): number {
  const divisor = numbers.length - (sample ? 1 : 0)
  if (divisor < 1) return fail('#DIV/0!')
  const mean = average(numbers)
  return total(numbers.map((value) => (value - mean) ** 2)) / divisor
}

function correlation(args: Arguments, run: Run): number {
  const [one, other] = [block(args, run, 0), block(args, run, 1)]
  if (!sameSize(one, other)) return fail('#N/A')
  const pairs: [number, number][] = []
  one.each((element, r, c) => {
    const [x, y] = [numberIn(element), numberIn(other.at(r, c))]
    if (x !== undefined && y !== undefined) pairs.push([x, y])
  })
  const [meanX, meanY] = [average(pairs.map(([x]) => x)), average(pairs.map(([, y]) => y))]
  const spread = Math.sqrt(total(pairs.map(([x]) => (x - meanX) ** 2)) * total(pairs.map(([, y]) => (y - meanY) ** 2)))
  return spread ? total(pairs.map(([x, y]) => (x - meanX) * (y - meanY))) / spread : fail('#DIV/0!')
}

function rank(args: Arguments, run: Run): number {
  const [value] = collectAmounts(args.slice(0, 1), run).values()
  const numbers = collectAmounts(args.slice(1, 2), run).values()
  if (value === undefined) return fail('#VALUE!')
  if (!numbers.includes(value)) return fail('#N/A')
  const ascending = number(args, run, 2) !== 0
  return numbers.filter((other) => (ascending ? other < value : other > value)).length + 1
}

const ofNumbers = (about: string, compute: (numbers: number[]) => number) =>
  define('number1, [number2], …', about, (args, run) => compute(collectNumbers(args, run)))
const ofAmounts = (about: string, compute: (values: number[]) => number) =>
  define('number1, [number2], …', about, (args, run) => overAmounts(args, run, compute))
const over = (compute: (values: number[]) => number) => (amounts: Amounts) => amounts.written(compute(amounts.values()))
const ifs = (about: string, compute: (amounts: Amounts) => Value) =>
  perCriterion('values, range1, criterion1, …', about, 2, (args, run) => {
    const amounts = amountsIfs(args, run)
    return compute(amounts)
  })

const SUBTOTALS: readonly ValueCode[] = [
  mean,
  countNumbers,
  countFilled,
  extreme('greatest'),
  extreme('least'),
  (args, run) => collectNumbers(args, run).reduce((product, value) => product * value, 1),
  (args, run) => Math.sqrt(variance(collectNumbers(args, run), true)),
  (args, run) => Math.sqrt(variance(collectNumbers(args, run), false)),
  sum,
  (args, run) => variance(collectNumbers(args, run), true),
  (args, run) => variance(collectNumbers(args, run), false),
]

/** The arguments without the rows that a filter hides. */
const visible = (args: Arguments, run: Run): Arguments =>
  args.map((operand) => {
    const area = operand.area(run)
    const isShown = area && run.cells.rowFilter(area.tab)
    if (!isShown) return operand
    const range = operand.block(run)
    run.spend(range.height * range.width)
    return new BlockOperand(new ArrayBlock(range.rows().filter((_, r) => isShown(area.r1 + r))))
  })

export const statisticFunctions: FunctionTable = {
  COUNT: define('value1, [value2], …', 'Counts the numbers.', countNumbers),
  COUNTA: define('value1, [value2], …', 'Counts what is not blank.', countFilled),
  COUNTBLANK: define('range', 'Counts the blank cells.', countBlank),
  COUNTIF: perCriterion('range, criterion', 'Counts the cells that meet a criterion, such as ">5".', 1, (args, run) =>
    countMatches(readConditions(args, run, 0), run),
  ),
  COUNTIFS: perCriterion('range1, criterion1, …', 'Counts the rows that meet all criteria.', 1, (args, run) =>
    countMatches(readConditions(args, run, 0), run),
  ),
  SUMIF: perCriterion('range, criterion, [values]', 'Adds the values whose cell meets a criterion.', 1, (args, run) =>
    amountsIf(args, run).sum(),
  ),
  SUMIFS: ifs('Adds the values that meet all criteria.', (amounts) => amounts.sum()),
  AVERAGE: define('number1, [number2], …', 'The mean of numbers.', mean),
  AVERAGEIF: perCriterion('range, criterion, [values]', 'The mean of the values whose cell meets a criterion.', 1, (args, run) =>
    over(average)(amountsIf(args, run)),
  ),
  AVERAGEIFS: ifs('The mean of the values that meet all criteria.', over(average)),
  MIN: define('number1, [number2], …', 'The smallest number, or the earliest date.', extreme('least')),
  MAX: define('number1, [number2], …', 'The largest number, or the latest date.', extreme('greatest')),
  MINIFS: ifs('The smallest value that meets all criteria.', over(least)),
  MAXIFS: ifs('The largest value that meets all criteria.', over(greatest)),
  MEDIAN: ofAmounts('The number in the middle.', (numbers) => percentile(numbers, 0.5)),
  MODE: ofAmounts('The number that occurs most often.', mode),
  LARGE: define('range, place', 'The number at a place from the largest down.', (args, run) => nth(args, run, true)),
  SMALL: define('range, place', 'The number at a place from the smallest up.', (args, run) => nth(args, run, false)),
  RANK: define('number, range, [ascending]', 'The place of a number among others.', rank),
  PERCENTILE: define('range, share', 'The value below which a share of the numbers lies.', (args, run) =>
    overAmounts(args.slice(0, 1), run, (values) => percentile(values, number(args, run, 1))),
  ),
  QUARTILE: define('range, quarter', 'The value below which so many quarters of the numbers lie.', (args, run) =>
    overAmounts(args.slice(0, 1), run, (values) => percentile(values, count(args, run, 1) / 4)),
  ),
  STDEV: ofNumbers('The standard deviation of a sample.', (numbers) => Math.sqrt(variance(numbers, true))),
  STDEVP: ofNumbers('The standard deviation of all numbers.', (numbers) => Math.sqrt(variance(numbers, false))),
  VAR: ofNumbers('The variance of a sample.', (numbers) => variance(numbers, true)),
  VARP: ofNumbers('The variance of all numbers.', (numbers) => variance(numbers, false)),
  CORREL: define('range1, range2', 'How far two series go together, from -1 to 1.', correlation),
  SUBTOTAL: define(
    'function, range1, [range2], …',
    'One of 11 sums and counts of the rows that a filter shows: 9 adds, 1 is the mean.',
    (args, run) => {
      const compute = SUBTOTALS[(count(args, run, 0) % 100) - 1] ?? fail('#VALUE!')
      return compute(visible(args.slice(1), run), run)
    },
  ),
}
