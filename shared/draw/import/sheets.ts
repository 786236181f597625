// The style sheets that an SVG file carries, and which of their rules hold for an element.
import type { SvgElement } from './tree.ts'

export interface Declaration {
  /** In lower case. */
  prop: string
  value: string
  important: boolean
}
interface AttributeTest {
  name: string
  op: '' | '=' | '~=' | '|=' | '^=' | '$=' | '*='
  value: string
}
interface Compound {
  type: string | undefined
  id: string | undefined
  classes: readonly string[]
  attrs: readonly AttributeTest[]
}
export interface CssSelector {
  /** The rightmost first. */
  parts: readonly Compound[]
  combinators: readonly ('descendant' | 'child')[]
  specificity: number
}
interface Rule {
  selector: CssSelector
  decls: readonly Declaration[]
  order: number
}
export interface SvgStyleSheets {
  rules: Rule[]
  /** By what their last part asks for first, so that an element need not be held against all of them. */
  byKey: Map<string, Rule[]>
  skippedSelectors: number
  imports: number
  atRules: number
  /** How often an element may still be held against a part of a selector: beyond it the file is made to take long. */
  steps: number
}
const MOST_RULES = 20_000
const MOST_STEPS = 20_000_000
export const emptySheets = (): SvgStyleSheets => ({
  rules: [],
  byKey: new Map(),
  skippedSelectors: 0,
  imports: 0,
  atRules: 0,
  steps: MOST_STEPS,
})

const withoutComments = (text: string): string => text.replace(/\/\*[\s\S]*?(?:\*\/|$)/g, ' ')

/** At the sign, where it stands outside quotes and brackets. */
function splitOutside(text: string, sign: string): string[] {
  const parts: string[] = []
  let from = 0
  let depth = 0
  let quote = ''
  for (let at = 0; at < text.length; at++) {
    const letter = text[at] as string
    if (quote) {
      if (letter === '\\') at++
      else if (letter === quote) quote = ''
    } else if (letter === '"' || letter === "'") quote = letter
    else if (letter === '(') depth++
    else if (letter === ')') depth = Math.max(0, depth - 1)
    else if (letter === sign && !depth) {
      parts.push(text.slice(from, at))
      from = at + 1
    }
  }
  return [...parts, text.slice(from)]
}

export function parseCssDeclarations(text: string): Declaration[] {
  return splitOutside(withoutComments(text), ';').flatMap((item) => {
    const colon = item.indexOf(':')
    const prop = item.slice(0, Math.max(0, colon)).trim().toLowerCase()
    const given = item.slice(colon + 1).trim()
    const value = given.replace(/!\s*important$/i, '').trim()
    return colon > 0 && /^-?[a-z][a-z\d-]*$/.test(prop) && value ? [{ prop, value, important: value !== given }] : []
  })
}

const NAME = String.raw`-?[A-Za-z_\u00A0-\uFFFF][\w\u00A0-\uFFFF-]*`
const TYPE = new RegExp(`^(?:(?:${NAME}|\\*)?\\|)?(${NAME}|\\*)`)
const ID = new RegExp(`^#(${NAME})`)
const CLASS = new RegExp(`^\\.(${NAME})`)
const ATTRIBUTE = new RegExp(`^\\[\\s*(${NAME})\\s*(?:([~|^$*]?=)\\s*(?:"([^"]*)"|'([^']*)'|(${NAME}))\\s*)?\\]`)

function parseCompound(token: string): Compound | undefined {
  let rest = token
  const take = (pattern: RegExp): RegExpExecArray | null => {
    const match = pattern.exec(rest)
    if (match) rest = rest.slice(match[0].length)
    return match
  }
  const type = take(TYPE)?.[1]
  let id: string | undefined
  const classes: string[] = []
  const attrs: AttributeTest[] = []
  while (rest) {
    const before = rest
    id = take(ID)?.[1] ?? id
    const name = take(CLASS)?.[1]
    if (name) classes.push(name)
    const test = take(ATTRIBUTE)
    if (test) {
      const [, own = '', op = '', double, single, plain] = test
      attrs.push({ name: own, op: op as AttributeTest['op'], value: double ?? single ?? plain ?? '' })
    }
    if (rest === before) return undefined
  }
  return { type: type === '*' ? undefined : type, id, classes, attrs }
}

const LONGEST_SELECTOR = 4000
/** Nothing for one that asks for siblings or for anything but what the file itself says. */
export function parseCssSelector(text: string): CssSelector | undefined {
  if (text.length > LONGEST_SELECTOR) return undefined
  const tokens = text.replaceAll('>', ' > ').match(/(?:\[[^\]]*\]|[^\s[])+/g) ?? []
  const parts: Compound[] = []
  const combinators: ('descendant' | 'child')[] = []
  let isChild = false
  for (const token of tokens.toReversed()) {
    if (token === '>') {
      if (isChild || !parts.length) return undefined
      isChild = true
      continue
    }
    const compound = parseCompound(token)
    if (!compound) return undefined
    if (parts.length) combinators.push(isChild ? 'child' : 'descendant')
    isChild = false
    parts.push(compound)
  }
  if (!parts.length || isChild) return undefined
  let specificity = 0
  for (const { attrs, classes, id, type } of parts)
    specificity += (id ? 1_000_000 : 0) + 1000 * (classes.length + attrs.length) + (type ? 1 : 0)
  return { parts, combinators, specificity }
}

/** Past the end of a block that may hold others. */
function endOfBlock(text: string, from: number): number {
  let depth = 0
  for (let at = from; at < text.length; at++) {
    if (text[at] === '{') depth++
    else if (text[at] === '}' && --depth === 0) return at + 1
  }
  return text.length
}

const keyOf = ({ parts }: CssSelector): string => {
  const [{ classes, id, type } = { classes: [], id: undefined, type: undefined }] = parts
  return id ? `#${id}` : classes[0] ? `.${classes[0]}` : (type ?? '*')
}

export function parseStyleSheet(sheets: SvgStyleSheets, given: string): void {
  const text = withoutComments(given.replaceAll('<![CDATA[', '').replaceAll(']]>', ''))
  let at = 0
  for (;;) {
    while (/\s/.test(text[at] ?? '')) at++
    if (at >= text.length) return
    if (text[at] === '@') {
      if (/^@import\b/i.test(text.slice(at, at + 8))) sheets.imports++
      else sheets.atRules++
      const semicolon = text.indexOf(';', at)
      const brace = text.indexOf('{', at)
      if (brace >= 0 && (semicolon < 0 || brace < semicolon)) at = endOfBlock(text, brace)
      else if (semicolon < 0) return
      else at = semicolon + 1
      continue
    }
    const open = text.indexOf('{', at)
    const close = text.indexOf('}', open)
    if (open < 0 || close < 0) return
    const decls = parseCssDeclarations(text.slice(open + 1, close))
    for (const one of splitOutside(text.slice(at, open), ',')) {
      const selector = sheets.rules.length < MOST_RULES ? parseCssSelector(one) : undefined
      if (!selector) {
        if (one.trim()) sheets.skippedSelectors++
        continue
      }
      const rule = { selector, decls, order: sheets.rules.length }
      sheets.rules.push(rule)
      const key = keyOf(selector)
      const list = sheets.byKey.get(key)
      if (list) list.push(rule)
      else sheets.byKey.set(key, [rule])
    }
    at = close + 1
  }
}

const wordsOf = (text: string | undefined): string[] => text?.split(/\s+/).filter(Boolean) ?? []
function holdsFor({ name, op, value }: AttributeTest, element: SvgElement): boolean {
  const own = element.get(name)
  if (own === undefined) return false
  switch (op) {
    case '':
      return true
    case '=':
      return own === value
    case '~=':
      return wordsOf(own).includes(value)
    case '|=':
      return own === value || own.startsWith(`${value}-`)
    case '^=':
      return value !== '' && own.startsWith(value)
    case '$=':
      return value !== '' && own.endsWith(value)
    case '*=':
      return value !== '' && own.includes(value)
  }
}
function matchesCompound({ attrs, classes, id, type }: Compound, element: SvgElement): boolean {
  if (type !== undefined && type !== element.name) return false
  if (id !== undefined && id !== element.get('id')) return false
  if (classes.length) {
    const own = wordsOf(element.get('class'))
    if (!classes.every((name) => own.includes(name))) return false
  }
  return attrs.every((test) => holdsFor(test, element))
}
/** Of one selector with many parts. */
const MOST_TRIES = 2000
function matches({ combinators, parts }: CssSelector, element: SvgElement, sheets: SvgStyleSheets): boolean {
  let left = Math.min(MOST_TRIES, sheets.steps)
  const from = (at: number, one: SvgElement): boolean => {
    sheets.steps--
    if (--left < 0 || !matchesCompound(parts[at] as Compound, one)) return false
    if (at + 1 === parts.length) return true
    if (combinators[at] === 'child') return one.parent !== null && from(at + 1, one.parent)
    for (let above = one.parent; above; above = above.parent) if (from(at + 1, above)) return true
    return false
  }
  return from(0, element)
}

interface Weighed extends Declaration {
  weight: number
  specificity: number
  order: number
}
/** The last one of a property holds. */
export function cascadeDeclarations(element: SvgElement, sheets: SvgStyleSheets): Map<string, string> {
  const { byKey } = sheets
  const found: Weighed[] = []
  if (byKey.size) {
    const id = element.get('id')
    const keys = ['*', element.name, ...(id ? [`#${id}`] : []), ...new Set(wordsOf(element.get('class')).map((name) => `.${name}`))]
    for (const key of keys)
      for (const { decls, order, selector } of byKey.get(key) ?? [])
        if (matches(selector, element, sheets))
          for (const one of decls) found.push({ ...one, weight: one.important ? 2 : 0, specificity: selector.specificity, order })
  }
  const own = element.get('style')
  if (own)
    for (const [order, one] of parseCssDeclarations(own).entries())
      found.push({ ...one, weight: one.important ? 3 : 1, specificity: 0, order })
  if (found.length > 1) found.sort((a, b) => a.weight - b.weight || a.specificity - b.specificity || a.order - b.order)
  return new Map(found.map(({ prop, value }) => [prop, value]))
}
