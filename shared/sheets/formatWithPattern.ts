// Writes numbers and dates by a pattern, as TEXT does: "#,##0.00", "0%", "d mmm yyyy", "0.0;(0.0)".
import { fixedText, readNumber } from './numbers.ts'
import { fail, parseDateText, toText, type Value } from './values.ts'

export const MONTH_ABBREVIATIONS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'] as const
const MONTHS = 'January February March April May June July August September October November December'.split(' ')
const DAYS = 'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'.split(' ')

// Quoted text, an escaped character, a space as wide as a character, a fill, a colour or currency in brackets.
const LITERAL = /"([^"]*)"?|\\(.)|_.|\*.|\[([^\]]*)\]/y

interface Part {
  /** A placeholder, or "" for text that is written as it stands. */
  mark: string
  text: string
}

const bracketText = (inside: string) => (inside.startsWith('$') ? (inside.slice(1).split('-')[0] ?? '') : '')

/** Cuts a pattern into literal texts and the runs that `tokens` finds. */
function readParts(pattern: string, tokens: RegExp): Part[] {
  const parts: Part[] = []
  for (let at = 0; at < pattern.length; ) {
    LITERAL.lastIndex = tokens.lastIndex = at
    const literal = LITERAL.exec(pattern)
    const token = literal ? null : tokens.exec(pattern)
    if (literal) {
      const [whole, quoted, escaped, inside] = literal
      const text = quoted ?? escaped ?? (inside === undefined ? (whole.startsWith('_') ? ' ' : '') : bracketText(inside))
      parts.push({ mark: '', text })
    } else parts.push(token ? { mark: token[0], text: token[0] } : { mark: '', text: pattern[at] ?? '' })
    at += (literal ?? token)?.[0].length || 1
  }
  return parts
}

function sections(pattern: string): string[] {
  const found = ['']
  for (const { mark, text } of readSections(pattern)) {
    if (mark === ';') found.push('')
    else found[found.length - 1] += text
  }
  return found
}
/** Literals keep their quotes here, since each section is read again. */
function* readSections(pattern: string): Generator<Part> {
  for (let at = 0; at < pattern.length; ) {
    LITERAL.lastIndex = at
    const text = LITERAL.exec(pattern)?.[0] || (pattern[at] ?? '')
    yield { mark: text === ';' ? ';' : '', text }
    at += text.length
  }
}

const DATE_TOKEN = /y+|m+|d+|h+|s+|am\/pm|a\/p/iy
const NUMBER_TOKEN = /[0#?.,%]|e[+-]0+/iy

const two = (value: number) => String(value).padStart(2, '0')

function writeDate(time: number, parts: readonly Part[]): string {
  const date = new Date(time)
  const marks = parts.filter(({ mark }) => mark).map(({ mark }) => mark.toLowerCase())
  const halfDay = marks.some((mark) => mark.includes('/'))
  const hours = halfDay ? date.getUTCHours() % 12 || 12 : date.getUTCHours()
  let place = -1
  return parts
    .map(({ mark, text }) => {
      if (!mark) return text
      place += 1
      const token = mark.toLowerCase()
      const long = token.length
      switch (token[0]) {
        case 'y':
          return long > 2 ? String(date.getUTCFullYear()).padStart(4, '0') : two(date.getUTCFullYear() % 100)
        case 'd':
          if (long > 2) return (DAYS[date.getUTCDay()] ?? '').slice(0, long === 3 ? 3 : undefined)
          return long === 2 ? two(date.getUTCDate()) : String(date.getUTCDate())
        case 'h':
          return long > 1 ? two(hours) : String(hours)
        case 's':
          return long > 1 ? two(date.getUTCSeconds()) : String(date.getUTCSeconds())
        case 'm': {
          // Beside hours or seconds "m" stands for minutes.
          const minutes = long < 3 && (marks[place - 1]?.startsWith('h') || marks[place + 1]?.startsWith('s'))
          const value = minutes ? date.getUTCMinutes() : date.getUTCMonth() + 1
          if (long < 3) return long === 2 ? two(value) : String(value)
          return (MONTHS[date.getUTCMonth()] ?? '').slice(0, long === 3 ? 3 : long === 5 ? 1 : undefined)
        }
        default: {
          const half = date.getUTCHours() < 12 ? 'AM' : 'PM'
          return token === 'a/p' ? (half[0] ?? '') : half
        }
      }
    })
    .join('')
}

const isPlace = ({ mark }: Part) => mark === '0' || mark === '#' || mark === '?'

/** Digits from the right into the places; the first place takes all that are left. */
function fillWhole(parts: readonly Part[], digits: string, grouped: boolean): string {
  const first = parts.findIndex(isPlace)
  let left = digits === '0' ? '' : digits
  let result = ''
  let written = 0
  const write = (digit: string) => {
    result = digit + (grouped && written && written % 3 === 0 ? ',' : '') + result
    written += 1
  }
  for (let k = parts.length - 1; k >= 0; k--) {
    const part = parts[k]
    if (!part) continue
    if (!isPlace(part)) {
      if (part.mark !== ',') result = part.text + result
      continue
    }
    if (left) write(left.slice(-1))
    else if (part.mark === '0') write('0')
    else if (part.mark === '?') result = ` ${result}`
    left = left.slice(0, -1)
    if (k === first) for (; left; left = left.slice(0, -1)) write(left.slice(-1))
  }
  return result
}

/** Decimals from the left; zeros at the end stand only where the pattern has a "0". */
function fillDecimals(parts: readonly Part[], digits: string): string {
  const places = parts.filter(isPlace)
  let shown = places.length
  while (shown && places[shown - 1]?.mark === '#' && digits[shown - 1] === '0') shown -= 1
  let place = 0
  const write = (part: Part) => {
    if (!isPlace(part)) return part.mark === ',' ? '' : part.text
    place += 1
    return place <= shown ? (digits[place - 1] ?? '') : ''
  }
  return parts.map(write).join('')
}

const commasAtEnd = (parts: readonly Part[]) => parts.slice(parts.findLastIndex(isPlace) + 1).filter(({ mark }) => mark === ',').length

function writeNumber(value: number, parts: Part[], signed: boolean): string {
  const exponent = parts.find(({ mark }) => /^e/i.test(mark))
  const percents = parts.filter(({ mark }) => mark === '%').length
  const point = parts.findIndex(({ mark }) => mark === '.')
  const whole = point < 0 ? parts : parts.slice(0, point)
  const decimals = point < 0 ? [] : parts.slice(point + 1)
  const places = decimals.filter(isPlace).length
  // Commas after the last place divide by a thousand each; between places they group.
  const lastPlace = whole.findLastIndex(isPlace)
  const thousands = commasAtEnd(whole) + commasAtEnd(decimals)
  const grouped = whole.some(({ mark }, k) => mark === ',' && k < lastPlace)
  let size = Math.abs(value)
  let power = 0
  if (exponent && size) {
    const [mantissa, natural] = size.toExponential().split('e')
    // Rounding may carry 9.999 over to 1.00 of the next power.
    power = Number(size.toExponential(places).split('e')[1])
    size = Number(mantissa) / 10 ** (power - Number(natural))
  }
  const [digits = '0', rest = ''] = fixedText(size, places, exponent ? 0 : percents * 2 - thousands * 3).split('.')
  const written = exponent ? parts.map((part) => (part === exponent ? { mark: '', text: powerText(part.text, power) } : part)) : parts
  const before = fillWhole(written.slice(0, whole.length), digits, grouped)
  const after = point < 0 ? '' : `.${fillDecimals(written.slice(point + 1), rest)}`
  const isZero = !/[1-9]/.test(digits + rest)
  return (signed && value < 0 && !isZero ? '-' : '') + before + after
}

function powerText(mark: string, power: number): string {
  const sign = power < 0 ? '-' : mark[1] === '+' ? '+' : ''
  return `${mark[0]}${sign}${String(Math.abs(power)).padStart(mark.length - 2, '0')}`
}

const plainPattern = (pattern: string) => pattern.replace(/"[^"]*"?|\\.|_.|\*.|\[[^\]]*\]/g, '')

export function formatWithPattern(value: Value, pattern: string): string {
  const trimmed = pattern.trim()
  const plain = plainPattern(trimmed)
  const hasPlaces = /[0#]/.test(plain)
  if (/[ymdhs]/i.test(plain)) {
    if (hasPlaces) return fail('#VALUE!')
    const time = typeof value === 'boolean' ? undefined : parseDateText(String(value))
    if (time !== undefined) return writeDate(time, readParts(trimmed, DATE_TOKEN))
  }
  const number = typeof value === 'string' ? readNumber(value) : value
  if (!hasPlaces || typeof number !== 'number') return toText(value)
  const [positive = '', negative, zero] = sections(trimmed)
  const section = number < 0 && negative !== undefined ? negative : number === 0 && zero !== undefined ? zero : positive
  return writeNumber(number, readParts(section, NUMBER_TOKEN), section === positive)
}
