// Works out what was typed into the calculator. Nothing is ever run as code.
import { readNumber, writeNumber } from '../../../../shared/cellValues.ts'
import { plainNumber } from '../../../../shared/sheets/numbers.ts'
import { type Region, regionOf } from '../../../../shared/sheets/region.ts'

const DEEPEST = 200

const SIGNS: Readonly<Record<string, string>> = { '×': '*', '÷': '/', '−': '-' }

/** With the signs that the keys show, and "1,5", "1,200" or "1.200" as the region means them. */
export const plainExpression = (text: string, region: Region): string =>
  text
    .replace(/[×÷−]/g, (sign) => SIGNS[sign] ?? sign)
    .replace(/\d[\d.,]*\d/g, (amount) => {
      const value = /^\d+$/.test(amount) ? null : readNumber(amount, region)
      return value === null ? amount : plainNumber(value)
    })
    // ",5" and "5,"
    .replace(/(?<!\d),(?=\d)|(?<=\d),(?!\d)/g, '.')

export function evaluateCalcExpression(text: string): number | null {
  let at = 0
  let depth = 0
  const skip = () => {
    while (/\s/.test(text[at] ?? '')) at++
  }
  /** The next sign if it is one of these. */
  const take = (signs: string): string | null => {
    skip()
    const sign = text[at]
    if (!sign || !signs.includes(sign)) return null
    at++
    return sign
  }
  function chain(signs: string, next: () => number, apply: (sign: string, left: number, right: number) => number): number {
    let value = next()
    for (let sign = take(signs); sign; sign = take(signs)) value = apply(sign, value, next())
    return value
  }
  const expression = (): number => chain('+-', term, (sign, left, right) => (sign === '+' ? left + right : left - right))
  const term = (): number =>
    chain('*/%', signed, (sign, left, right) => (sign === '*' ? left * right : sign === '/' ? left / right : left % right))
  function signed(): number {
    let factor = 1
    for (let sign = take('+-'); sign; sign = take('+-')) if (sign === '-') factor = -factor
    return factor * operand()
  }
  function operand(): number {
    if (take('(')) {
      if (++depth > DEEPEST) return Number.NaN
      const value = expression()
      depth--
      return take(')') ? value : Number.NaN
    }
    // Very large and very small results are written with an exponent, and "=" leaves them here to go on with.
    const number = /^(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?/.exec(text.slice(at))?.[0]
    if (!number) return Number.NaN
    at += number.length
    return Number(number)
  }
  const value = expression()
  skip()
  return at === text.length && Number.isFinite(value) ? value : null
}

/** At most twelve digits, so that 0.1 + 0.2 is 0.3. */
export function formatCalcResult(value: number | null, region?: Region): string {
  return value === null ? 'err' : writeNumber(Number(value.toPrecision(12)), region)
}

/** What was typed, worked out and written as the region writes it. A copied "12*4=" asks the same as "12*4". */
export const resultOf = (text: string, region = regionOf()): string =>
  formatCalcResult(evaluateCalcExpression(plainExpression(text.replace(/=\s*$/, ''), region)), region)
