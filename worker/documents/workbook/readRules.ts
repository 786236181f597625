// The rules of a workbook's tab.
import type { ConditionalRule, Sheet, ValidationRule } from '../../../shared/sheets/body.ts'
import { isNumeric } from '../../../shared/sheets/numbers.ts'
import type { Losses } from '../losses.ts'
import { childOf, childrenOf, numberOf, type OfficeParts, textOf, type Xml } from '../package.ts'
import { colorReader, type ReadColor } from './colors.ts'

type NumberOp = Extract<ValidationRule['rule'], { kind: 'number' }>['op']
const NUMBER_OPS: Readonly<Record<string, NumberOp>> = {
  greaterThan: 'gt',
  lessThan: 'lt',
  greaterThanOrEqual: 'ge',
  lessThanOrEqual: 'le',
  equal: 'eq',
  between: 'between',
}
const CELL_OPS: Readonly<Record<string, ConditionalRule['op']>> = { ...NUMBER_OPS, notEqual: 'ne' }

const all = (parent: Xml | undefined, name: string) => childrenOf(parent).filter((child) => child.name === name)
const rangesOf = (element: Xml) => (element.attribs.sqref ?? textOf(childOf(element, 'xm:sqref'))).trim().split(/\s+/).filter(Boolean)

export function readFreeze(tab: Xml | undefined): Sheet['freeze'] {
  const pane = childOf(childOf(childOf(tab, 'sheetViews'), 'sheetView'), 'pane')
  if (!pane || !/^frozen/.test(pane.attribs.state ?? '')) return undefined
  const [rows, cols] = [numberOf(pane, 'ySplit'), numberOf(pane, 'xSplit')].map((count) => Math.max(0, Math.trunc(count ?? 0)))
  return rows || cols ? { rows: rows ?? 0, cols: cols ?? 0 } : undefined
}

/** What the cells of a range hold: lists here have their values with them. */
type TextsIn = (reference: string) => string[]

function ruleOf(element: Xml, textsIn: TextsIn): ValidationRule['rule'] | null {
  const { type, operator } = element.attribs
  const [first = '', second = ''] = ['formula1', 'formula2'].map((name) => textOf(childOf(element, name, `x14:${name}`)).trim())
  if (type === 'list') {
    const values = /^"([\s\S]*)"$/.exec(first)?.[1]?.split(',') ?? textsIn(first)
    const kept = values.map((value) => value.trim()).filter(Boolean)
    return kept.length ? { kind: 'list', values: kept } : null
  }
  if (type === 'decimal' || type === 'whole') {
    if (!first || !Number.isFinite(Number(first))) return null
    // The file leaves the usual one out, which is "between".
    const op = operator ? (NUMBER_OPS[operator] ?? 'gt') : second ? 'between' : 'gt'
    return { kind: 'number', op, value: Number(first), ...(op === 'between' && second && { value2: Number(second) }) }
  }
  return type === 'textLength' && (!operator || operator === 'greaterThan') ? { kind: 'textNotEmpty' } : null
}

export function readValidations(tab: Xml | undefined, textsIn: TextsIn): ValidationRule[] {
  const found: ValidationRule[] = []
  // Those that read another tab stand apart.
  const later = childrenOf(childOf(tab, 'extLst')).flatMap((one) => all(childOf(one, 'x14:dataValidations'), 'x14:dataValidation'))
  for (const element of [...all(childOf(tab, 'dataValidations'), 'dataValidation'), ...later]) {
    const rule = ruleOf(element, textsIn)
    const strict = !/^(?:1|true)$/.test(element.attribs.allowBlank ?? '')
    if (!rule) continue
    for (const range of rangesOf(element)) found.push({ id: `imp-dv-${found.length}`, range, rule, ...(strict && { strict }) })
  }
  return found
}

type Style = Pick<ConditionalRule, 'bold' | 'color' | 'bg'>

export function readRuleStyles(parts: OfficeParts): Style[] {
  const colorOf = colorReader(parts)
  return all(childOf(parts.root('xl/styles.xml'), 'dxfs'), 'dxf').map((style) => {
    const font = childOf(style, 'font')
    const bold = childOf(font, 'b')
    const color = colorOf(childOf(font, 'color'))
    const bg = colorOf(childOf(childOf(childOf(style, 'fill'), 'patternFill'), 'bgColor'))
    return { ...(bold && !/^(?:0|false)$/.test(bold.attribs.val ?? '') && { bold: true }), ...(color && { color }), ...(bg && { bg }) }
  })
}

/** What is to be worked out first, such as "TODAY()", is no value that a rule here could hold. */
const isFixed = (formula: string | undefined) =>
  formula === undefined || /^"[\s\S]*"$/.test(formula) || isNumeric(formula) || /^(?:TRUE|FALSE)$/i.test(formula)

const plain = (formula: string | undefined) => /^"([\s\S]*)"$/.exec(formula ?? '')?.[1]?.replaceAll('""', '"') ?? formula

function conditionOf(element: Xml, style: Style, colorOf: ReadColor): Omit<ConditionalRule, 'id' | 'range'> | null {
  const { type, operator = '', text = '' } = element.attribs
  const [first, second] = all(element, 'formula').map((formula) => textOf(formula).trim())
  const colors = (name: string) => all(childOf(element, name), 'color').flatMap((color) => colorOf(color) ?? [])
  switch (type) {
    case 'cellIs': {
      const op = isFixed(first) && isFixed(second) ? CELL_OPS[operator] : undefined
      const [value, value2] = [plain(first), op === 'between' ? plain(second) : undefined]
      return op ? { kind: 'compare', op, ...(value !== undefined && { value }), ...(value2 !== undefined && { value2 }), ...style } : null
    }
    case 'containsText':
      return {
        kind: 'compare',
        op: 'contains',
        value: /SEARCH\(\s*"((?:[^"]|"")*)"/i.exec(first ?? '')?.[1]?.replaceAll('""', '"') ?? text,
        ...style,
      }
    case 'expression':
      return first?.includes('LEN(TRIM(') ? { kind: 'compare', op: 'notEmpty', ...style } : null
    case 'colorScale': {
      const [minColor, middle, third] = colors('colorScale')
      if (!minColor || !middle) return null
      return { kind: 'colorScale', op: 'gt', minColor, ...(third ? { midColor: middle, maxColor: third } : { maxColor: middle }) }
    }
    case 'dataBar': {
      const [barColor] = colors('dataBar')
      return { kind: 'dataBar', op: 'gt', ...(barColor && { barColor }) }
    }
    case 'iconSet': {
      // The file leaves the usual ones out.
      const name = childOf(element, 'iconSet')?.attribs.iconSet ?? '3TrafficLights1'
      return {
        kind: 'iconSet',
        op: 'gt',
        iconSet: name.includes('Traffic') ? 'traffic' : name.includes('Triangle') ? 'triangles' : 'arrows',
      }
    }
    default:
      return null
  }
}

export function readConditions(tab: Xml | undefined, styles: readonly Style[], colorOf: ReadColor, losses: Losses): ConditionalRule[] {
  const found: ConditionalRule[] = []
  for (const block of all(tab, 'conditionalFormatting')) {
    for (const element of all(block, 'cfRule')) {
      const rule = conditionOf(element, styles[Number(element.attribs.dxfId)] ?? {}, colorOf)
      const ranges = rangesOf(block)
      // The others measure all their cells together.
      const kept = !rule ? 0 : rule.kind === 'compare' ? ranges.length : 1
      if (kept < ranges.length) losses.add('conditional format')
      if (rule) for (const range of ranges.slice(0, kept)) found.push({ id: `imp-cf-${found.length}`, range, ...rule })
    }
  }
  return found
}
