// Small tests that hold a cell's text against a rule: data validation, value conditions and the filter of a column.
import { inRect, parseRange } from './address.ts'
import type { ValidationRule } from './body.ts'
import { readAmount } from './numbers.ts'
import { readDay, readTime } from './values.ts'

export interface ValueCondition {
  op: 'empty' | 'notEmpty' | 'contains' | 'eq' | 'ne' | 'gt' | 'lt' | 'ge' | 'le' | 'between'
  value?: string
  value2?: string
}

const between = (value: number, one: number, other: number) => value >= Math.min(one, other) && value <= Math.max(one, other)

function holds(op: string, value: number, operand: number, second = operand): boolean {
  switch (op) {
    case 'gt':
      return value > operand
    case 'lt':
      return value < operand
    case 'ge':
      return value >= operand
    case 'le':
      return value <= operand
    case 'eq':
      return value === operand
    case 'between':
      return between(value, operand, second)
    default:
      return false
  }
}

export function isValidByRule(text: string, rule: ValidationRule['rule']): boolean {
  const trimmed = text.trim()
  if (rule.kind === 'textNotEmpty') return trimmed !== ''
  if (!trimmed) return true
  if (rule.kind === 'list') return rule.values.includes(text) || rule.values.includes(trimmed)
  if (rule.kind !== 'number') return false
  const value = readAmount(trimmed)
  return value !== undefined && holds(rule.op, value, rule.value, rule.value2)
}

/** The rule that governs a cell: of several, the one added last. */
export const validationRuleAt = (validations: readonly ValidationRule[] | undefined, r: number, c: number): ValidationRule | undefined =>
  validations?.findLast((validation) => {
    const rect = parseRange(validation.range)
    return rect !== undefined && inRect(rect, r, c)
  })

/** As amounts, times or days, whichever all of them are. */
function measure(texts: readonly string[]): number[] | undefined {
  for (const read of [readAmount, readTime, readDay]) {
    const measured = texts.flatMap((text) => read(text) ?? [])
    if (measured.length === texts.length) return measured
  }
  return undefined
}

export function testValueCondition(text: string | undefined, condition: ValueCondition): boolean {
  const trimmed = (text ?? '').trim()
  const operand = condition.value ?? ''
  switch (condition.op) {
    case 'empty':
      return trimmed === ''
    case 'notEmpty':
      return trimmed !== ''
    case 'contains':
      return operand !== '' && (text ?? '').toLowerCase().includes(operand.toLowerCase())
    case 'ne':
      return !testValueCondition(text, { ...condition, op: 'eq' })
  }
  const [value, first, second] = measure([trimmed, operand, ...(condition.op === 'between' ? [condition.value2 ?? ''] : [])]) ?? []
  if (value === undefined || first === undefined) return condition.op === 'eq' && trimmed === operand.trim()
  return holds(condition.op, value, first, second)
}

const collator = new Intl.Collator()

/** Each shown value once: blanks, then numbers, then texts. Numbers among texts by collation would be no order. */
export function distinctFilterValues(shown: Iterable<string | undefined>): string[] {
  const values = Array.from(new Set(Array.from(shown, (text) => text ?? '')), (text) => {
    const number = readAmount(text)
    return { text, number: number ?? 0, rank: text.trim() === '' ? 0 : number === undefined ? 2 : 1 }
  })
  values.sort((a, b) => a.rank - b.rank || a.number - b.number || collator.compare(a.text, b.text))
  return values.map((value) => value.text)
}
