// Criteria as people write them: ">5", "<>", "apple*", a number. They look for texts without regard to case.
import { lookupKey } from '../engine/lookup.ts'
import type { LookupKey } from '../engine/ranges.ts'
import { compareNumbers, readAmount, readWrittenAmount } from '../numbers.ts'
import {
  type Comparison,
  type Content,
  FormulaError,
  isErrorCode,
  isOrdered,
  looseOrder,
  readDay,
  readSureDay,
  readTime,
  toText,
} from '../values.ts'

/** "*" stands for any text, "?" for one character, "~" takes their meaning away. */
export const hasWildcards = (pattern: string): boolean => /[*?~]/.test(pattern)

const ANY = -1
const ONE = -2

function readPattern(pattern: string): number[] {
  const parts: number[] = []
  for (let k = 0; k < pattern.length; k++) {
    const letter = pattern[k]
    const next = pattern[k + 1]
    if (letter === '~' && next !== undefined) parts.push(pattern.charCodeAt(++k))
    else parts.push(letter === '*' ? ANY : letter === '?' ? ONE : pattern.charCodeAt(k))
  }
  return parts
}

/** Walks the text once; on a mismatch only the last "*" takes one more character, so that no pattern takes forever. */
function matches(parts: readonly number[], text: string, from: number): boolean {
  let at = from
  let part = 0
  let star = -1
  let resume = 0
  while (at < text.length) {
    const wanted = parts[part]
    if (wanted === ANY) {
      star = part++
      resume = at
    } else if (wanted === ONE || wanted === text.charCodeAt(at)) {
      part += 1
      at += 1
    } else if (star >= 0) {
      part = star + 1
      at = ++resume
    } else return false
  }
  while (parts[part] === ANY) part += 1
  return part === parts.length
}

export function wildcardTest(pattern: string): (text: string) => boolean {
  const parts = readPattern(pattern.toLowerCase())
  return (text) => matches(parts, text.toLowerCase(), 0)
}

/** Where a pattern first begins in a text, or -1. */
export function wildcardSearch(pattern: string, text: string, from: number): number {
  const lower = text.toLowerCase()
  if (!hasWildcards(pattern)) return lower.indexOf(pattern.toLowerCase(), from)
  const parts = [...readPattern(pattern.toLowerCase()), ANY]
  for (let at = from; at <= text.length; at++) if (matches(parts, lower, at)) return at
  return -1
}

const OPERATOR = /^(<=|>=|<>|<|>|=)/
type Test = (content: Content | undefined) => boolean
export interface Criterion {
  test: Test
  /** For a plain value: what an index of the column knows it by. */
  key?: LookupKey
}

function equals(operand: string): Test {
  const number = readAmount(operand)
  if (number !== undefined) return (found) => found === number || (typeof found === 'string' && readAmount(found) === number)
  if (isErrorCode(operand)) return (found) => found instanceof FormulaError && found.code === operand
  if (/^(true|false)$/i.test(operand)) return (found) => found === (operand.length === 4)
  for (const read of [readTime, readSureDay]) {
    const moment = read(operand)
    if (moment !== undefined) return (found) => typeof found === 'string' && (found === operand || read(found) === moment)
  }
  const test = hasWildcards(operand) ? wildcardTest(operand) : undefined
  const lower = operand.toLowerCase()
  return (found) => {
    if (typeof found !== 'string') return false
    return test ? test(found) : found.toLowerCase() === lower
  }
}

function isNumberThat(found: Content | undefined, test: (value: number) => boolean): boolean {
  const value = typeof found === 'string' ? (readWrittenAmount(found) ?? readTime(found)) : found
  return typeof value === 'number' && test(value)
}

function compares(operator: Comparison, operand: string): Test {
  if (operand === '') return () => false
  const number = readAmount(operand)
  // Against a number only numbers count, against a day only days, against a text only texts: "<5" finds no blank cell, ">5" no heading.
  for (const read of [readTime, readDay]) {
    const moment = number === undefined ? read(operand) : undefined
    if (moment === undefined) continue
    return (found) => {
      const other = typeof found === 'string' ? read(found) : undefined
      return other !== undefined && isOrdered(operator, compareNumbers(other, moment))
    }
  }
  return (found) =>
    number === undefined
      ? typeof found === 'string' && found !== '' && isOrdered(operator, looseOrder(found, operand))
      : isNumberThat(found, (value) => isOrdered(operator, compareNumbers(value, number)))
}

/** A plain value is looked up; truth values, errors and patterns are not. */
function equalTo(operand: string): Criterion {
  const test = equals(operand)
  const isPlain = !hasWildcards(operand) && !isErrorCode(operand) && !/^(true|false)$/i.test(operand)
  return isPlain ? { test, key: lookupKey(operand) } : { test }
}

const isBlank: Test = (found) => found === null || found === undefined

/** The test that a criterion stands for. */
export function readCriterion(criterion: Content): Criterion {
  if (criterion instanceof FormulaError) return { test: equals(criterion.code) }
  if (typeof criterion === 'number') return equalTo(String(criterion))
  const text = toText(criterion ?? 0)
  const operator = OPERATOR.exec(text)?.[0] as Comparison | undefined
  if (!operator) return text === '' ? { test: (found) => isBlank(found) || found === '' } : equalTo(text)
  const operand = text.slice(operator.length).trim()
  if (operator === '=') return operand === '' ? { test: isBlank } : equalTo(operand)
  if (operator !== '<>') return { test: compares(operator, operand) }
  const number = readAmount(operand)
  if (number !== undefined) return { test: (found) => !isNumberThat(found, (value) => value === number) }
  const same = operand === '' ? isBlank : equals(operand)
  return { test: (found) => !same(found) }
}
