// Rules for what cells may hold and how they look, as workbooks have them.
import type { ConditionalFormattingRule, DataValidation } from 'exceljs'
import { columnLetters, sheetPrefix } from '../../../shared/sheets/address.ts'
import type { ConditionalRule, ValidationRule } from '../../../shared/sheets/body.ts'
import { readWrittenAmount } from '../../../shared/sheets/numbers.ts'
import { xmlText } from '../ooxml.ts'
import { contentOf, hexToArgb, serialOf } from './values.ts'

const NUMBER_OPS = {
  gt: 'greaterThan',
  lt: 'lessThan',
  ge: 'greaterThanOrEqual',
  le: 'lessThanOrEqual',
  eq: 'equal',
  between: 'between',
} as const
const CELL_OPS: Readonly<Record<string, string>> = { ...NUMBER_OPS, ne: 'notEqual' }

/** Other programs call a file damaged whose rules hold more letters. */
const MOST_LISTED = 255

/** Values that a rule cannot hold itself stand in columns of a tab that nobody sees. */
export class Choices {
  readonly columns: string[][] = []
  readonly #tab: string

  constructor(tab: string) {
    this.#tab = tab
  }

  formulaFor(values: readonly string[]): string {
    const texts = values.map(xmlText)
    const joined = texts.join(',')
    if (joined.length <= MOST_LISTED && !texts.some((text) => /[",]/.test(text))) return `"${joined}"`
    const letters = columnLetters(this.columns.push(texts) - 1)
    return `${sheetPrefix(this.#tab)}$${letters}$1:$${letters}$${texts.length}`
  }
}

export function validationModel({ rule, strict }: ValidationRule, choices: Choices): DataValidation | null {
  // Without the message other programs take any entry.
  const answer = { allowBlank: !strict, ...(strict && { showErrorMessage: true }) }
  if (rule.kind === 'list') return rule.values.length ? { type: 'list', formulae: [choices.formulaFor(rule.values)], ...answer } : null
  if (rule.kind === 'number') {
    const { op, value, value2 } = rule
    const formulae = op === 'between' && value2 !== undefined ? [value, value2] : [value]
    return { type: 'decimal', operator: NUMBER_OPS[op] ?? 'greaterThan', formulae, ...answer }
  }
  return rule.kind === 'textNotEmpty' ? { type: 'textLength', operator: 'greaterThan', formulae: [0], ...answer, allowBlank: false } : null
}

const valueFormula = (value: string | undefined): string => {
  if (value === undefined) return '0'
  const content = contentOf(value)
  if (content && 'date' in content) return String(serialOf(content.date))
  if (content && 'number' in content) return String(content.number)
  const amount = readWrittenAmount(value)
  if (amount !== undefined) return String(amount)
  return `"${xmlText(value).replaceAll('"', '""')}"`
}

function styleOf({ bg, color, bold }: ConditionalRule) {
  const [ground, ink] = [hexToArgb(bg), hexToArgb(color)]
  return {
    ...(ground && { fill: { type: 'pattern' as const, pattern: 'solid' as const, bgColor: { argb: ground } } }),
    ...((bold || ink) && { font: { ...(bold && { bold }), ...(ink && { color: { argb: ink } }) } }),
  }
}

const SETS = { traffic: '3TrafficLights', triangles: '3Triangles', arrows: '3Arrows' } as const

/** Nothing for a rule that has no equal there. */
export function condRuleModel(rule: ConditionalRule, priority: number): ConditionalFormattingRule | null {
  const { kind = 'compare', op, value, value2, range } = rule
  if (kind === 'colorScale') {
    const colors = [rule.minColor, rule.midColor, rule.maxColor].flatMap((color) => hexToArgb(color) ?? [])
    if (colors.length < 2) return null
    const middle = colors.length > 2 ? [{ type: 'percentile' as const, value: 50 }] : []
    return {
      type: 'colorScale',
      priority,
      cfvo: [{ type: 'min' }, ...middle, { type: 'max' }],
      color: colors.map((argb) => ({ argb })),
    }
  }
  if (kind === 'dataBar') {
    const color = { argb: hexToArgb(rule.barColor) ?? 'FF638EC6' }
    return { type: 'dataBar', priority, cfvo: [{ type: 'min' }, { type: 'max' }], color } as unknown as ConditionalFormattingRule
  }
  if (kind === 'iconSet') {
    const cfvo = [0, 33, 67].map((at) => ({ type: 'percent' as const, value: at }))
    return {
      type: 'iconSet',
      priority,
      iconSet: SETS[rule.iconSet ?? 'arrows'] ?? SETS.arrows,
      cfvo,
    } as unknown as ConditionalFormattingRule
  }
  const style = styleOf(rule)
  const [corner] = range.split(':')
  if (op === 'notEmpty') return { type: 'expression', priority, formulae: [`LEN(TRIM(${corner}))>0`], style }
  if (op === 'contains') return { type: 'containsText', operator: 'containsText', text: xmlText(value ?? ''), priority, style }
  const operator = Object.hasOwn(CELL_OPS, op) ? CELL_OPS[op] : undefined
  if (!operator) return null
  const formulae = op === 'between' && value2 !== undefined ? [valueFormula(value), valueFormula(value2)] : [valueFormula(value)]
  return { type: 'cellIs', operator, priority, formulae, style } as unknown as ConditionalFormattingRule
}
