// Numbers as text, both ways: what counts as a number, rounding as people do it, and decimals without an exponent.

/** The number that a whole text is, or undefined. Blank texts and what is too large are none. */
export function readNumber(text: string): number | undefined {
  const first = text.charCodeAt(0)
  // Most texts begin with a letter: spare them the slow way.
  if (first > 64 || text === '') return first > 127 && text.trim() !== text ? readNumber(text.trim()) : undefined
  const value = Number(text)
  if (value === 0 && text.trim() === '') return undefined
  return Number.isFinite(value) ? value : undefined
}

export const isNumeric = (text: string): boolean => readNumber(text) !== undefined

export const SIGN = '(?:[A-Z]{0,2}\\p{Sc}|(?:AUD|BRL|CAD|CHF|CZK|DKK|EUR|GBP|INR|JPY|NOK|NZD|PLN|SEK|USD|ZAR)(?![A-Z]))'
const DIGITS = "[\\d.,'’ \\u00a0\\u202f]*\\d"
const AMOUNT = new RegExp(`^(\\()?([-+])?(?:${SIGN}\\s*)?([-+])?(${DIGITS})\\s*(%)?(?:${SIGN})?(\\))?$`, 'u')

/** How digits are written, and the mark before their decimals. One comma before three digits parts thousands. */
const FORMS: readonly (readonly [form: RegExp, decimalMark: string])[] = [
  [/^\d*\.?\d+$/, '.'],
  [/^(?:0|\d{4,}),\d+$|^\d+,(?:\d{1,2}|\d{4,})$/, ','],
  // "030 123 456" is a telephone number.
  [/^(?!0)\d{1,3}([, '’\u00a0\u202f])\d{3}(?:\1\d{3})*(?:\.\d+)?$/, '.'],
  [/^\d{1,3}([. '’\u00a0\u202f])\d{3}(?:\1\d{3})*,\d+$/, ','],
  [/^\d{1,3}\.\d{3}\.\d{3}$/, ''],
]

function readDigits(digits: string): number | undefined {
  const mark = FORMS.find(([form]) => form.test(digits))?.[1]
  if (mark === undefined) return undefined
  const [whole = '', decimals = ''] = mark ? digits.split(mark) : [digits]
  return Number(`${whole.replace(/\D/g, '')}.${decimals}`)
}

/** "1.250,00-", as banks write what goes out. */
const MINUS_BEHIND = /^([^-]*[.,]\d\d) ?-(?=\D*$)/
/** "12,-" and "12.–", as prices are written that have no cents. */
const DASH_FOR_CENTS = /(\d[.,])(?:--?|[–—])(?=\D*$)/
const LONGEST_AMOUNT = 40
/** "+34 612 345 678". */
const TELEPHONE = /^\+\d[\d \u00a0\u202f]{9,}$/
const isLetter = (code: number) => (code | 32) > 96 && (code | 32) < 123
const isCapital = (code: number) => code > 64 && code < 91
/** Most texts are words, and every sum and lookup asks them: "EUR 5" and "R$5" are known by their first two letters. */
function isWord(text: string): boolean {
  const second = text.charCodeAt(1)
  return isLetter(text.charCodeAt(0)) && !isCapital(second) && second !== 36 && second < 128
}

/** What people write for a number where no plain one stands: "1,200", "$45.20", "12,50", "8%", "(50)". Undefined for all else. */
export function readWrittenAmount(text: string): number | undefined {
  if (text.length < 2 || isWord(text) || text.length > LONGEST_AMOUNT || readNumber(text) !== undefined) return undefined
  const match = AMOUNT.exec(
    text
      .trim()
      .replace('\u2212', '-')
      .replace(DASH_FOR_CENTS, (_, whole: string) => `${whole}00`)
      .replace(MINUS_BEHIND, '-$1'),
  )
  if (!match || TELEPHONE.test(text.trim())) return undefined
  const [, opened, before, within, digits = '', percent, closed] = match
  const size = readDigits(digits)
  if (size === undefined || !opened !== !closed || (before && within)) return undefined
  const value = percent ? Number((size / 100).toPrecision(15)) : size
  return opened || before === '-' || within === '-' ? -value : value
}

/** The number that a whole text stands for, plain or as people write amounts. */
export const readAmount = (text: string): number | undefined => readNumber(text) ?? readWrittenAmount(text)

/** Numbers whose first 15 digits are the same count as equal: 0.1 + 0.2 is 0.3. */
export function compareNumbers(one: number, other: number): number {
  const difference = one - other
  if (Math.abs(difference) > Math.abs(one) * 1e-14 || (Number.isInteger(one) && Number.isInteger(other))) return difference
  return Number(one.toPrecision(15)) - Number(other.toPrecision(15))
}

/** The shortest digits that read back as the number, and where the point stands before or among them. */
function shortestDigits(size: number): { digits: string; point: number } {
  const [mantissa = '0', exponent = '0'] = size.toExponential().split('e')
  return { digits: mantissa.replace('.', ''), point: Number(exponent) + 1 }
}

/** The size of a number times 10^decimals as a whole number in digits; halves go away from zero. */
function scaledDigits(size: number, decimals: number): string {
  const scaled = size * 10 ** decimals
  const whole = Math.floor(scaled)
  // Only what is nearly a half needs the digits themselves.
  if (scaled < 1e9 && Math.abs(scaled - whole - 0.5) > 1e-6) return String(scaled - whole > 0.5 ? whole + 1 : whole)
  const exact = shortestDigits(size)
  // What a computation leaves behind the 15th digit would turn a half into less than one.
  const isNoisy = exact.digits.length > 15 && exact.point + decimals < 15
  const { digits, point } = isNoisy ? shortestDigits(Number(size.toPrecision(15))) : exact
  const keep = point + decimals
  if (keep < 0 || size === 0) return '0'
  const kept = digits.slice(0, keep).padEnd(keep, '0') || '0'
  return keep < digits.length && digits.charCodeAt(keep) >= 53 ? String(BigInt(kept) + 1n) : kept
}

/** Rounds to so many decimals (negative: tens, hundreds), halves away from zero, as the number is written: 1.005 is 1.01. */
export function roundDecimals(value: number, decimals: number): number {
  if (!Number.isFinite(value) || (decimals >= 0 && Number.isInteger(value))) return value
  const size = Number(`${scaledDigits(Math.abs(value), decimals)}e${-decimals}`)
  return value < 0 ? -size || 0 : size
}

/** The size of a number times 10^power with fixed decimals, never with an exponent or a sign. */
export function fixedText(value: number, decimals: number, power = 0): string {
  const digits = scaledDigits(Math.abs(value), decimals + power).padStart(decimals + 1, '0')
  return decimals ? `${digits.slice(0, -decimals)}.${digits.slice(-decimals)}` : digits
}

/** A number in full decimals, since the formula language knows no exponents. */
export function plainNumber(value: number): string {
  const text = String(value)
  if (!text.includes('e')) return text
  const { digits, point } = shortestDigits(Math.abs(value))
  const sign = value < 0 ? '-' : ''
  return point > 0 ? sign + digits.padEnd(point, '0') : `${sign}0.${'0'.repeat(-point)}${digits}`
}

/** Puts a comma between every three digits of the whole part. */
export function groupThousands(text: string): string {
  const end = text.indexOf('.') < 0 ? text.length : text.indexOf('.')
  let grouped = text.slice(end)
  for (let at = end; at > 0; at -= 3) grouped = `${text.slice(Math.max(0, at - 3), at)}${at < end ? ',' : ''}${grouped}`
  return grouped
}
