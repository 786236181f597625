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
  const { digits, point } = shortestDigits(size)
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
