// The formula language: from text to tree. A formula either parses whole or not at all.
import { parseCellRef } from '../address.ts'
import { readTokens, type Token } from './tokens.ts'

export type InfixOperator = '=' | '<>' | '<' | '>' | '<=' | '>=' | '&' | '+' | '-' | '*' | '/' | '^'
export interface RefNode {
  kind: 'ref'
  r: number
  c: number
  absR: boolean
  absC: boolean
  sheet?: string
}
/** A rectangle; each marker belongs to the corner that gave the bound. */
export interface RangeNode {
  kind: 'range'
  r1: number
  c1: number
  r2: number
  c2: number
  absR1: boolean
  absC1: boolean
  absR2: boolean
  absC2: boolean
  sheet?: string
}
export interface CallNode {
  kind: 'call'
  name: string
  args: FormulaNode[]
}
export type FormulaNode =
  | { kind: 'num'; value: number }
  | { kind: 'str'; value: string }
  | { kind: 'bool'; value: boolean }
  | { kind: 'err'; code: string }
  | RefNode
  | RangeNode
  | { kind: 'unary'; op: '+' | '-'; operand: FormulaNode }
  | { kind: 'infix'; op: InfixOperator; left: FormulaNode; right: FormulaNode }
  | CallNode
  | { kind: 'name'; name: string }

/** Looser operators have lower levels. */
export const LEVELS: Readonly<Record<InfixOperator, number>> = {
  '=': 1,
  '<>': 1,
  '<': 1,
  '>': 1,
  '<=': 1,
  '>=': 1,
  '&': 2,
  '+': 3,
  '-': 3,
  '*': 4,
  '/': 4,
  '^': 5,
}
const POWER = 5

// Trees are walked by recursion, so what nests deeper than this must fail here and not later.
const DEEPEST = 200
const TALLEST = 1500

class Unreadable {}
const UNREADABLE = new Unreadable()

class Parser {
  #tokens: Token[]
  #at = 0
  #depth = 0
  /** Around what is being read. */
  #calls = 0
  /** Of the tree read last. */
  #height = 0

  constructor(tokens: Token[]) {
    this.#tokens = tokens
  }

  whole(): FormulaNode {
    const node = this.#expression(1)
    if (this.#at < this.#tokens.length) throw UNREADABLE
    return node
  }

  #is(kind: Token['kind'], text: string, ahead = 0): boolean {
    const token = this.#tokens[this.#at + ahead]
    return token?.kind === kind && token.text === text
  }

  #grow(height: number): void {
    if (height >= TALLEST) throw UNREADABLE
    this.#height = height + 1
  }

  #expression(level: number): FormulaNode {
    if (level === POWER) return this.#power()
    let left = this.#expression(level + 1)
    for (;;) {
      const token = this.#tokens[this.#at]
      if (token?.kind !== 'operator' || LEVELS[token.text as InfixOperator] !== level) return left
      this.#at += 1
      const height = this.#height
      const right = this.#expression(level + 1)
      this.#grow(Math.max(height, this.#height))
      left = { kind: 'infix', op: token.text as InfixOperator, left, right }
    }
  }

  #deeper<Result>(read: () => Result): Result {
    if (++this.#depth > DEEPEST) throw UNREADABLE
    const result = read()
    this.#depth -= 1
    this.#grow(this.#height)
    return result
  }

  #power(): FormulaNode {
    const left = this.#signed()
    if (!this.#is('operator', '^')) return left
    this.#at += 1
    return { kind: 'infix', op: '^', left, right: this.#deeper(() => this.#power()) }
  }

  #signed(): FormulaNode {
    const token = this.#tokens[this.#at]
    if (token?.kind !== 'operator') return this.#primary()
    if (token.text !== '+' && token.text !== '-') throw UNREADABLE
    this.#at += 1
    return { kind: 'unary', op: token.text, operand: this.#deeper(() => this.#signed()) }
  }

  #primary(): FormulaNode {
    const range = this.#range()
    if (range) return range
    const token = this.#tokens[this.#at++]
    this.#height = 0
    switch (token?.kind) {
      case 'number':
        return { kind: 'num', value: Number(token.text) }
      case 'text':
        return { kind: 'str', value: token.text.slice(1, -1).replaceAll('""', '"') }
      case 'error':
        return { kind: 'err', code: token.text }
      case 'sheetRef':
      case 'identifier':
        return this.#identifier(token)
      case 'mark':
        if (token.text === '(') {
          const node = this.#deeper(() => this.#expression(1))
          if (!this.#is('mark', ')')) throw UNREADABLE
          this.#at += 1
          return node
        }
    }
    throw UNREADABLE
  }

  #identifier(token: Token): FormulaNode {
    if (token.kind === 'identifier') {
      if (this.#is('mark', '(')) return { kind: 'call', name: token.text.toUpperCase(), args: this.#deeper(() => this.#arguments()) }
      const upper = token.text.toUpperCase()
      if (upper === 'TRUE' || upper === 'FALSE') return { kind: 'bool', value: upper === 'TRUE' }
    }
    const ref = readReference(token)
    if (ref) return ref
    if (token.kind === 'sheetRef') throw UNREADABLE
    return { kind: 'name', name: token.text }
  }

  #arguments(): FormulaNode[] {
    const args: FormulaNode[] = []
    let height = 0
    this.#at += 1
    this.#calls += 1
    if (!this.#is('mark', ')')) {
      for (;;) {
        args.push(this.#expression(1))
        height = Math.max(height, this.#height)
        if (!this.#is('mark', ',')) break
        this.#at += 1
      }
    }
    if (!this.#is('mark', ')')) throw UNREADABLE
    this.#at += 1
    this.#calls -= 1
    this.#height = height
    return args
  }

  /** Two cells with a colon between them, which stand only in an argument. */
  #range(): RangeNode | undefined {
    if (!this.#calls || !this.#is('mark', ':', 1)) return undefined
    const from = readReference(this.#tokens[this.#at])
    const to = readReference(this.#tokens[this.#at + 2])
    if (!from || !to) return undefined
    this.#at += 3
    this.#height = 0
    return rangeBetween(from, to)
  }
}

function readReference(token: Token | undefined): RefNode | undefined {
  if (token?.kind !== 'identifier' && token?.kind !== 'sheetRef') return undefined
  const mark = token.kind === 'sheetRef' ? token.text.lastIndexOf('!') : -1
  const ref = parseCellRef(token.text.slice(mark + 1))
  if (!ref) return undefined
  return mark < 0 ? { kind: 'ref', ...ref } : { kind: 'ref', ...ref, sheet: unquoteSheet(token.text.slice(0, mark)) }
}

const unquoteSheet = (name: string) => (name.startsWith("'") ? name.slice(1, -1).replaceAll("''", "'") : name)

function rangeBetween(from: RefNode, to: RefNode): RangeNode {
  const [top, bottom] = from.r <= to.r ? [from, to] : [to, from]
  const [left, right] = from.c <= to.c ? [from, to] : [to, from]
  const range: RangeNode = {
    kind: 'range',
    r1: top.r,
    c1: left.c,
    r2: bottom.r,
    c2: right.c,
    absR1: top.absR,
    absC1: left.absC,
    absR2: bottom.absR,
    absC2: right.absC,
  }
  return from.sheet === undefined ? range : { ...range, sheet: from.sheet }
}

/** The tree of a formula without its leading "=", or undefined when it does not parse. */
export function parseFormula(text: string): FormulaNode | undefined {
  const tokens = readTokens(text)
  if (!tokens?.length) return undefined
  try {
    return new Parser(tokens).whole()
  } catch (fault) {
    if (fault === UNREADABLE) return undefined
    throw fault
  }
}

/** What a named range stands for: a cell or a rectangle, with or without a sheet. */
export function parseNamedReference(text: string): RefNode | RangeNode | undefined {
  const mark = text.lastIndexOf('!')
  const sheet = mark < 0 ? undefined : unquoteSheet(text.slice(0, mark).trim())
  const [first = '', second, more] = text.slice(mark + 1).split(':')
  const from = parseCellRef(first.trim())
  if (!from || more !== undefined) return undefined
  const start: RefNode = sheet === undefined ? { kind: 'ref', ...from } : { kind: 'ref', ...from, sheet }
  if (second === undefined) return start
  const to = parseCellRef(second.trim())
  if (!to) return undefined
  return { ...rangeBetween(start, { kind: 'ref', ...to }), absR1: false, absC1: false, absR2: false, absC2: false }
}

export function isFormulaSyntaxValid(text: string): boolean {
  return parseFormula(text.startsWith('=') ? text.slice(1) : text) !== undefined
}
