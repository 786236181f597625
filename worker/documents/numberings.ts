// Numbers of lists as office programs write them: in figures, letters or Roman numerals.

const ROMAN = Object.entries({ m: 1000, cm: 900, d: 500, cd: 400, c: 100, xc: 90, l: 50, xl: 40, x: 10, ix: 9, v: 5, iv: 4, i: 1 })
function romanOf(number: number): string {
  const [sign, value] = ROMAN.find(([, one]) => one <= number) ?? ['', 0]
  return value ? sign + romanOf(number - value) : ''
}

const MOST_COUNTED = 4000
/** `format`: as Word names it, "upperRoman". Empty where the file counts in a way of its own. */
export function writtenNumber(number: number, format: string): string {
  if (format === 'decimalZero') return String(number).padStart(2, '0')
  if (/^decimal/.test(format) || number < 1 || number > MOST_COUNTED) return String(number)
  // "z" is followed by "aa".
  const letters = String.fromCharCode(97 + ((number - 1) % 26)).repeat(Math.ceil(number / 26))
  const text = /roman$/i.test(format) ? romanOf(number) : /letter$/i.test(format) ? letters : ''
  return format.startsWith('upper') ? text.toUpperCase() : text
}
