// Formulas as workbook files write them, from and to ours. Newer functions carry prefixes there, whole columns,
// percents and exponents have signs of their own, and a chain of powers is read from the left.
import { MAX_COLUMNS, MAX_ROWS } from '../address.ts'
import { plainNumber } from '../numbers.ts'
import { type FormulaNode, parseFormula } from './parse.ts'
import { printFormula } from './print.ts'

const OUR_NAMES: Readonly<Record<string, string>> = {
  'STDEV.S': 'STDEV',
  'STDEV.P': 'STDEVP',
  'VAR.S': 'VAR',
  'VAR.P': 'VARP',
  'PERCENTILE.INC': 'PERCENTILE',
  'QUARTILE.INC': 'QUARTILE',
  'RANK.EQ': 'RANK',
  'MODE.SNGL': 'MODE',
  'CEILING.MATH': 'CEILING',
  'FLOOR.MATH': 'FLOOR',
  REGEXTEST: 'REGEXMATCH',
  // Asks for one value out of several, which is what a cell shows anyway.
  SINGLE: '',
}
const PREFIXED = new Set(
  `CONCAT DAYS DROP FILTER HSTACK IFNA IFS LAMBDA LET MAKEARRAY MAP MAXIFS MINIFS REDUCE REGEXEXTRACT REGEXREPLACE REGEXTEST
  SCAN SEQUENCE SORT SWITCH TAKE TEXTAFTER TEXTBEFORE TEXTJOIN TEXTSPLIT TOCOL TOROW UNIQUE VSTACK XLOOKUP XMATCH XOR`.split(/\s+/),
)

// Groups: quoted text, whole columns, whole rows, number, name with its dots, and whatever else stands there.
const TOKEN =
  /("(?:[^"]|"")*")|((?:'(?:[^']|'')*'|[\p{L}_][\p{L}\w.]*)!)|(\$?[A-Za-z]{1,3}:\$?[A-Za-z]{1,3}(?![\w(.]))|(\$?\d+:\$?\d+)|((?:\d+\.?\d*|\.\d+)(?:[eE][-+]?\d+)?)|(\$?[\p{L}_][\w.$\p{L}]*)|(\s+)|([\s\S])/uy

interface Level {
  called: string
  argument: number
  /** Where this level's text begins, its function name included. */
  start: number
  /** Where the current power began, and whether it has an exponent already. */
  power: number
  raised: boolean
  /** Nothing written yet since "(" or ",". */
  blank: boolean
}

// What is not fixed by its own "$" moves along when the formula is copied.
const wholeColumns = (text: string) => {
  const [from, to] = text.split(':')
  return `${from}$1:${to}$${MAX_ROWS}`
}
const wholeRows = (text: string) => {
  const [from, to] = text.split(':')
  return `$A${from}:$XFD${to}`
}

/** What an argument that was left out stands for. */
function leftOut({ called, argument }: Level): string {
  if (called === 'XLOOKUP' && argument === 3) return '#N/A'
  return called === 'TEXTJOIN' && argument === 1 ? 'TRUE' : '0'
}

class Reader {
  readonly #out: string[] = []
  readonly #levels: Level[] = [{ called: '', argument: 0, start: 0, power: 0, raised: false, blank: false }]
  /** Where the operand that was closed last began, for a "%" after it. */
  #operand = 0

  #level(): Level {
    return this.#levels.at(-1) as Level
  }

  #write(text: string): void {
    this.#operand = this.#out.length
    this.#out.push(text)
    this.#level().blank = false
  }

  #wrap(from: number, after: string): void {
    this.#out[from] = `(${this.#out[from]}`
    this.#out.push(after)
  }

  #newOperand(): void {
    const level = this.#level()
    level.power = this.#out.length
    level.raised = false
  }

  sign(text: string): void {
    const level = this.#level()
    switch (text) {
      case '(': {
        const called =
          /^[A-Z][A-Z0-9.]*$/.test(this.#out.at(-1) ?? '') && this.#operand === this.#out.length - 1 ? (this.#out.at(-1) ?? '') : ''
        const start = called ? this.#out.length - 1 : this.#out.length
        this.#write(text)
        this.#levels.push({ called, argument: 0, start, power: this.#out.length, raised: false, blank: true })
        return
      }
      case ',':
        if (level.blank) this.#out.push(leftOut(level))
        this.#out.push(', ')
        level.argument += 1
        level.blank = true
        this.#newOperand()
        return
      case ')':
        if (level.blank && level.argument) this.#out.push(leftOut(level))
        if (this.#levels.length > 1) this.#levels.pop()
        this.#out.push(text)
        this.#operand = level.start
        this.#level().blank = false
        return
      case '%':
        this.#wrap(this.#operand, '/100)')
        return
      case '^':
        if (level.raised) this.#wrap(level.power, ')')
        this.#out.push(text)
        level.raised = true
        return
      case '@':
        return
    }
    this.#out.push(text)
    // After "^" a sign belongs to the exponent.
    if (!(/[-+]/.test(text) && this.#out.at(-2) === '^') && /[-+*/&=<>]/.test(text) && !level.blank) this.#newOperand()
  }

  number(text: string): void {
    this.#write(plainNumber(Number(text)))
  }

  name(text: string): void {
    const plain = text.replace(/^_xlfn\.(_xlws\.)?|^_xlpm\./i, '')
    const known = OUR_NAMES[plain.toUpperCase()]
    this.#write(known ?? plain)
  }

  text(text: string): void {
    this.#write(text)
  }

  result(): string {
    return this.#out.join('')
  }
}

/** The direction of SORT is 1 or -1 there and TRUE or FALSE here. */
function turnSorts(node: FormulaNode, direction: (node: FormulaNode) => FormulaNode): FormulaNode {
  switch (node.kind) {
    case 'unary':
      return { ...node, operand: turnSorts(node.operand, direction) }
    case 'infix':
      return { ...node, left: turnSorts(node.left, direction), right: turnSorts(node.right, direction) }
    case 'call': {
      const args = node.args.map((arg) => turnSorts(arg, direction))
      const [, , third] = args
      return { ...node, args: node.name === 'SORT' && third ? args.with(2, direction(third)) : args }
    }
    default:
      return node
  }
}

const fromDirection = (node: FormulaNode): FormulaNode => {
  if (node.kind === 'num') return { kind: 'bool', value: node.value > 0 }
  return node.kind === 'unary' && node.op === '-' && node.operand.kind === 'num' ? { kind: 'bool', value: false } : node
}
const toDirection = (node: FormulaNode): FormulaNode =>
  node.kind === 'bool' ? (node.value ? { kind: 'num', value: 1 } : { kind: 'unary', op: '-', operand: { kind: 'num', value: 1 } }) : node

/** A formula read from a workbook file, without its "=". What has no equal here stays as it is. */
export function formulaFromWorkbook(text: string): string {
  const reader = new Reader()
  let sheet = ''
  for (TOKEN.lastIndex = 0; TOKEN.lastIndex < text.length; ) {
    const at = TOKEN.lastIndex
    const match = TOKEN.exec(text)
    if (!match) break
    const [whole, quoted, prefix, columns, rows, number, name, space] = match
    if (prefix) {
      sheet = prefix
      continue
    }
    if (quoted) reader.text(quoted)
    else if (columns) reader.text(sheet + wholeColumns(columns))
    else if (rows) reader.text(sheet + wholeRows(rows))
    // An error such as #DIV/0! holds digits and signs that mean nothing there.
    else if (whole === '#') {
      const code = /^#(?:DIV\/0!|VALUE!|NAME\?|N\/A|NUM!|REF!)/.exec(text.slice(at))?.[0] ?? whole
      reader.text(sheet + code)
      TOKEN.lastIndex = at + code.length
    } else if (number) reader.number(number)
    else if (name) sheet ? reader.text(sheet + name) : reader.name(name)
    else if (!space) reader.sign(whole)
    sheet = ''
  }
  const ours = reader.result()
  const tree = parseFormula(ours)
  return tree ? printFormula(turnSorts(tree, fromDirection)) : text
}

const LONGEST_TEXT = 255
const LONGEST_FORMULA = 8192

/** The tree as files want it, or undefined when they have no way to say it. */
function forFiles(node: FormulaNode, bound: readonly string[]): FormulaNode | undefined {
  const all = (nodes: readonly FormulaNode[], names: readonly string[]) => {
    const written = nodes.map((child) => forFiles(child, names))
    return written.every((child) => child !== undefined) ? written : undefined
  }
  switch (node.kind) {
    case 'str':
      return node.value.length > LONGEST_TEXT ? undefined : node
    case 'err':
      return node.code === '#ERR' ? undefined : node
    case 'ref':
      return node.r < MAX_ROWS && node.c < MAX_COLUMNS ? node : undefined
    case 'range': {
      const within = { ...node, r2: Math.min(node.r2, MAX_ROWS - 1), c2: Math.min(node.c2, MAX_COLUMNS - 1) }
      return within.r1 <= within.r2 && within.c1 <= within.c2 ? within : undefined
    }
    case 'name':
      return bound.includes(node.name.toLowerCase()) ? { ...node, name: `_xlpm.${node.name}` } : node
    case 'unary': {
      const operand = forFiles(node.operand, bound)
      return operand && { ...node, operand }
    }
    case 'infix': {
      const [left, right] = [forFiles(node.left, bound), forFiles(node.right, bound)]
      return left && right && { ...node, left, right }
    }
    case 'call': {
      const bindings = node.name === 'LET' ? node.args.filter((_, k) => k % 2 === 0) : node.name === 'LAMBDA' ? node.args : []
      const names = bindings.slice(0, -1).flatMap((arg) => (arg.kind === 'name' ? [arg.name.toLowerCase()] : []))
      const args = all(node.args, [...bound, ...names])
      const name = node.name === 'REGEXMATCH' ? 'REGEXTEST' : node.name
      const prefix = PREFIXED.has(name) ? (name === 'SORT' || name === 'FILTER' ? '_xlfn._xlws.' : '_xlfn.') : ''
      return args && { ...node, name: prefix + name, args }
    }
    default:
      return node
  }
}

/** The text to write for a formula, without "="; none when a file with it would count as damaged. */
export function formulaForWorkbook(text: string): string | undefined {
  const tree = parseFormula(text.replace(/^\s*=/, ''))
  const written = tree && forFiles(turnSorts(tree, toDirection), [])
  const result = written && printFormula(written, true)
  return result && result.length <= LONGEST_FORMULA ? result : undefined
}
