// Arithmetic, rounding and trigonometry.

import type { Run } from '../engine/run.ts'
import { compareNumbers, roundDecimals } from '../numbers.ts'
import { fail, readTime, timeText, toNumber, type Value } from '../values.ts'
import { type Arguments, block, collectNumbers, count, define, type FunctionTable, number, numberFrom, numberIn } from './define.ts'

const ofNumber = (about: string, compute: (value: number) => number, args = 'number') =>
  define(args, about, (given, run) => compute(number(given, run, 0)))

/** Cells that hold nothing but times add up to one; zeros stand where a row is not filled in yet. */
export function sum(args: Arguments, run: Run): Value {
  let [total, time, given, times] = [0, 0, 0, 0]
  let hasNumbers = false
  for (const operand of args) {
    const area = operand.area(run)
    if (area) {
      // Ranges keep their sums, so that a longer one goes on from the shorter.
      const totals = run.cells.totals(area)
      if (totals.error) throw totals.error
      total += totals.sum + totals.rest
      hasNumbers ||= totals.numbers > 0 && (totals.least !== 0 || totals.greatest !== 0)
      time += totals.time
      times += totals.times
    } else if (operand.many) {
      const read = operand.block(run)
      run.spend(read.height * read.width)
      read.each((element) => {
        const value = numberIn(element)
        const length = value === undefined && typeof element === 'string' ? readTime(element) : undefined
        total += value ?? 0
        time += length ?? 0
        if (value) hasNumbers = true
        if (length !== undefined) times += 1
      })
    } else {
      const value = operand.value(run)
      const length = typeof value === 'string' ? readTime(value) : undefined
      if (length === undefined) {
        const number = toNumber(value)
        total += number
        if (number) hasNumbers = true
      } else {
        given += length
        times += 1
      }
    }
  }
  return times && !hasNumbers ? timeText(time + given) : total + given
}

const within = (value: number, holds: boolean) => (holds ? value : fail('#NUM!'))

/** Multiples are compared as they are written, or 1.3 would not be near 1.4 = 7 × 0.2. */
const toMultiple = (value: number, step: number, round: (quotient: number) => number) => {
  const quotient = Number((value / step).toPrecision(14))
  return Number((round(quotient) * step).toPrecision(15))
}

/** What a computation leaves behind the 15th digit makes no other whole number: 4.35 × 100 is 435. */
const wholeBy = (round: (value: number) => number) => (value: number) => {
  const nearest = Math.round(value)
  return compareNumbers(value, nearest) === 0 ? nearest : round(value)
}
const floor = wholeBy(Math.floor)

function modulo(value: number, divisor: number): number {
  if (!divisor) return fail('#DIV/0!')
  const quotient = value / divisor
  const areWhole = Number.isInteger(value) && Number.isInteger(divisor)
  if (!areWhole && compareNumbers(quotient, Math.round(quotient)) === 0) return 0
  return value - divisor * Math.floor(quotient)
}

/** Of a time it gives a time: 8:37 to the next quarter of an hour is 8:45. */
const ofTime = (compute: (value: number, args: Arguments, run: Run) => number) => (args: Arguments, run: Run) => {
  const given = args[0]?.content(run) ?? null
  const result = compute(numberFrom(given), args, run)
  return typeof given === 'string' && readTime(given) !== undefined ? timeText(result) : result
}

const roundAway = (value: number) => (value < 0 ? -Math.ceil(-value) : Math.ceil(value))

function cut(value: number, digits: number, round: (value: number) => number): number {
  const shifted = Number(`${Math.abs(value).toExponential().split('e')[0]}e${Number(value.toExponential().split('e')[1]) + digits}`)
  const size = Number(`${BigInt(wholeBy(round)(shifted))}e${-digits}`)
  return value < 0 ? -size || 0 : size
}
const digitsWithin = (digits: number) => Math.max(-300, Math.min(100, digits))
/** Far more digits than a number has change nothing. */
const rounded = (value: number, digits: number, round: (value: number) => number) =>
  digits > 20 || Math.abs(value) * 10 ** Math.max(digits, 0) > 1e16 ? value : cut(value, digits, round)

/** Whole numbers, also from texts that are numbers; blank cells are passed over. */
function wholeNumbers(args: Arguments, run: Run): number[] {
  const whole: number[] = []
  for (const [at] of args.entries())
    block(args, run, at).each((element) => {
      if (element === null) return
      const value = typeof element === 'boolean' ? fail('#VALUE!') : Math.floor(numberFrom(element))
      whole.push(value < 0 || value > Number.MAX_SAFE_INTEGER ? fail('#NUM!') : value)
    })
  return whole
}

function gcd(a: number, b: number): number {
  let [one, other] = [a, b]
  while (other) [one, other] = [other, one % other]
  return one
}

function factorial(value: number): number {
  if (value < 0 || value >= 171) return fail('#NUM!')
  let product = 1
  for (let k = 2; k <= Math.trunc(value); k++) product *= k
  return product
}

function sumProduct(args: Arguments, run: Run): number {
  const blocks = args.map((_, at) => block(args, run, at))
  const [first, ...others] = blocks
  if (!first || others.some((other) => other.height !== first.height || other.width !== first.width)) return fail('#VALUE!')
  let total = 0
  first.each((_, r, c) => {
    let product = 1
    for (const factor of blocks) {
      const element = factor.at(r, c)
      product *= numberIn(element) ?? (typeof element === 'string' ? readTime(element) : undefined) ?? 0
    }
    total += product
  })
  return total
}

/** TAN and its like lose all digits out there. */
const angle = (value: number) => within(value, Math.abs(value) < 2 ** 27)

function randomBetween(args: Arguments, run: Run): Value {
  const [low, high] = [Math.ceil(number(args, run, 0)), Math.floor(number(args, run, 1))]
  return low > high ? fail('#NUM!') : low + Math.floor(run.random() * (high - low + 1))
}

export const mathFunctions: FunctionTable = {
  SUM: define('number1, [number2], …', 'Adds numbers.', sum),
  PRODUCT: define('number1, [number2], …', 'Multiplies numbers.', (args, run) => {
    const numbers = collectNumbers(args, run)
    return numbers.length ? numbers.reduce((product, value) => product * value, 1) : 0
  }),
  SUMPRODUCT: define('array1, [array2], …', 'Multiplies arrays element by element and adds the products.', sumProduct),
  SUMSQ: define('number1, [number2], …', 'Adds the squares of numbers.', (args, run) =>
    collectNumbers(args, run).reduce((total, value) => total + value * value, 0),
  ),
  ABS: define('number', 'A number without its sign.', ofTime(Math.abs)),
  SIGN: ofNumber('1, 0 or -1, by the sign of a number.', Math.sign),
  INT: ofNumber('Rounds down to a whole number.', floor),
  TRUNC: define('number, [digits]', 'Cuts off decimals.', (args, run) =>
    rounded(number(args, run, 0), digitsWithin(count(args, run, 1)), Math.floor),
  ),
  ROUND: define('number, [digits]', 'Rounds to so many decimals.', (args, run) =>
    roundDecimals(number(args, run, 0), digitsWithin(count(args, run, 1))),
  ),
  ROUNDUP: define('number, [digits]', 'Rounds away from zero.', (args, run) =>
    rounded(number(args, run, 0), digitsWithin(count(args, run, 1)), Math.ceil),
  ),
  ROUNDDOWN: define('number, [digits]', 'Rounds towards zero.', (args, run) =>
    rounded(number(args, run, 0), digitsWithin(count(args, run, 1)), Math.floor),
  ),
  MROUND: define(
    'number, multiple',
    'Rounds to the nearest multiple.',
    ofTime((value, args, run) => {
      const step = number(args, run, 1)
      if (!step || !value) return 0
      return value * step < 0 ? fail('#NUM!') : toMultiple(value, step, Math.round)
    }),
  ),
  CEILING: define(
    'number, [multiple]',
    'Rounds up to a multiple.',
    ofTime((value, args, run) => {
      const step = number(args, run, 1, 1)
      if (!step || !value) return 0
      return value > 0 && step < 0 ? fail('#NUM!') : toMultiple(value, step, Math.ceil) || 0
    }),
  ),
  FLOOR: define(
    'number, [multiple]',
    'Rounds down to a multiple.',
    ofTime((value, args, run) => {
      const step = number(args, run, 1, 1)
      if (!value) return 0
      if (!step) return fail('#DIV/0!')
      return value > 0 && step < 0 ? fail('#NUM!') : toMultiple(value, step, Math.floor) || 0
    }),
  ),
  EVEN: ofNumber('Rounds away from zero to an even number.', (value) => roundAway(value / 2) * 2 || 0),
  ODD: ofNumber('Rounds away from zero to an odd number.', (value) => {
    const size = Math.ceil((Math.abs(value) - 1) / 2) * 2 + 1
    return value < 0 ? -Math.max(size, 1) : Math.max(size, 1)
  }),
  MOD: define(
    'number, divisor',
    'The rest of a division, with the sign of the divisor.',
    ofTime((value, args, run) => modulo(value, number(args, run, 1))),
  ),
  QUOTIENT: define('number, divisor', 'The whole part of a division.', (args, run) => {
    const [value, divisor] = [number(args, run, 0), number(args, run, 1)]
    return divisor ? wholeBy(Math.trunc)(value / divisor) || 0 : fail('#DIV/0!')
  }),
  GCD: define('number1, [number2], …', 'The greatest common divisor.', (args, run) => wholeNumbers(args, run).reduce(gcd, 0)),
  LCM: define('number1, [number2], …', 'The least common multiple.', (args, run) => {
    const [first = 0, ...others] = wholeNumbers(args, run)
    const result = others.reduce((multiple, value) => (multiple && value ? (multiple / gcd(multiple, value)) * value : 0), first)
    return within(result, result <= Number.MAX_SAFE_INTEGER)
  }),
  POWER: define('number, exponent', 'A number raised to a power.', (args, run) => {
    const [value, exponent] = [number(args, run, 0), number(args, run, 1)]
    return value === 0 && exponent < 0 ? fail('#DIV/0!') : value ** exponent
  }),
  SQRT: ofNumber('The square root.', (value) => within(Math.sqrt(value), value >= 0)),
  EXP: ofNumber('e raised to a power.', Math.exp),
  LN: ofNumber('The natural logarithm.', (value) => within(Math.log(value), value > 0)),
  LOG: define('number, [base]', 'The logarithm to a base, 10 when left out.', (args, run) => {
    const [value, base] = [number(args, run, 0), number(args, run, 1, 10)]
    if (value <= 0 || base <= 0) return fail('#NUM!')
    if (base === 1) return fail('#DIV/0!')
    if (base === 10) return Math.log10(value)
    return base === 2 ? Math.log2(value) : Math.log(value) / Math.log(base)
  }),
  LOG10: ofNumber('The logarithm to the base 10.', (value) => within(Math.log10(value), value > 0)),
  FACT: ofNumber('The product of all whole numbers up to this one.', factorial),
  PI: define('', 'The number π.', () => Math.PI),
  SIN: ofNumber('The sine of an angle in radians.', (value) => Math.sin(angle(value)), 'angle'),
  COS: ofNumber('The cosine of an angle in radians.', (value) => Math.cos(angle(value)), 'angle'),
  TAN: ofNumber('The tangent of an angle in radians.', (value) => Math.tan(angle(value)), 'angle'),
  ASIN: ofNumber('The angle with this sine.', (value) => within(Math.asin(value), Math.abs(value) <= 1)),
  ACOS: ofNumber('The angle with this cosine.', (value) => within(Math.acos(value), Math.abs(value) <= 1)),
  ATAN: ofNumber('The angle with this tangent.', Math.atan),
  ATAN2: define('x, y', 'The angle of a point seen from the origin.', (args, run) => {
    const [x, y] = [number(args, run, 0), number(args, run, 1)]
    return x || y ? Math.atan2(y, x) : fail('#DIV/0!')
  }),
  DEGREES: ofNumber('Turns radians into degrees.', (value) => (value * 180) / Math.PI, 'angle'),
  RADIANS: ofNumber('Turns degrees into radians.', (value) => (value * Math.PI) / 180, 'angle'),
  RAND: define('', 'A random number from 0 up to 1.', (_, run) => run.random()),
  RANDBETWEEN: define('lowest, highest', 'A random whole number between two.', randomBetween),
}
