// All formulas of a workbook in flat arrays: where each stands, its shape and operands, and who reads which cell.
import { parseFormula } from '../language/parse.ts'
import type { Column } from './column.ts'
import { compileShape, type Names, type Shape } from './compile.ts'
import { newScan, readShape } from './scan.ts'
import type { Tab } from './tab.ts'

/** A formula is one when its text, blanks in front aside, begins with "=". Returns the place after the sign, or 0. */
export function formulaStart(text: string): number {
  const first = text.charCodeAt(0)
  if (first === 61) return 1
  if (first > 32 && first < 128) return 0
  const trimmed = text.trimStart()
  return trimmed.charCodeAt(0) === 61 ? text.length - trimmed.length + 1 : 0
}

const grown = <Numbers extends Int32Array | Float64Array>(from: Numbers, into: Numbers): Numbers => {
  into.set(from)
  return into
}

export class Formulas {
  count = 0
  /** Formulas that were replaced: their numbers are not used again before everything is built anew. */
  dead = 0
  tabs = new Int32Array(1024)
  rows = new Int32Array(1024)
  columns = new Int32Array(1024)
  starts = new Int32Array(1024)
  /** Undefined for a replaced formula, null for one that does not parse. */
  readonly shapes: (Shape | null | undefined)[] = []
  operands = new Float64Array(4096)
  /** Quoted texts, which operands name by their place. */
  readonly texts: string[] = []
  #used = 0
  readonly #known = new Map<string, Shape | null>()
  readonly #names: Names
  readonly #scan = newScan()
  // Lists of readers, chained: a formula, and the next entry or 0.
  #readers = new Int32Array(4096)
  #next = new Int32Array(4096)
  #entries = 0

  constructor(names: Names) {
    this.#names = names
  }

  add(tabs: readonly Tab[], tab: number, r: number, c: number, text: string): number {
    const shape = this.#read(text, formulaStart(text))
    const formula = this.count++
    if (formula === this.rows.length) {
      const size = formula * 2
      this.tabs = grown(this.tabs, new Int32Array(size))
      this.rows = grown(this.rows, new Int32Array(size))
      this.columns = grown(this.columns, new Int32Array(size))
      this.starts = grown(this.starts, new Int32Array(size))
    }
    this.tabs[formula] = tab
    this.rows[formula] = r
    this.columns[formula] = c
    this.starts[formula] = this.#used
    this.shapes.push(shape)
    if (shape) {
      this.#keepOperands(shape)
      this.#watch(tabs, formula, tab, shape)
    }
    return formula
  }

  remove(formula: number): void {
    this.shapes[formula] = undefined
    this.dead += 1
  }

  /** Leaves the operands in the scan. */
  #read(text: string, start: number): Shape | null {
    const key = readShape(text, start, this.#scan)
    let shape = this.#known.get(key)
    if (shape === undefined) {
      const tree = parseFormula(text.slice(start))
      const read = tree ? compileShape(tree, this.#names) : null
      // Were scan and parser not to agree on what is an operand, two formulas would share the wrong cells.
      shape = read?.size === this.#scan.count ? read : null
      this.#known.set(key, shape)
    }
    return shape
  }

  #keepOperands(shape: Shape): void {
    const { operands, count, texts } = this.#scan
    while (this.#used + count > this.operands.length) this.operands = grown(this.operands, new Float64Array(this.operands.length * 2))
    const start = this.#used
    for (let k = 0; k < count; k++) this.operands[start + k] = operands[k] ?? 0
    this.#used += count
    if (texts.length) {
      for (const at of shape.texts) this.operands[start + at] = this.texts.push(texts[operands[at] ?? 0] ?? '') - 1
    }
    for (const { at } of shape.ranges) {
      this.#sort(start + at)
      this.#sort(start + at + 1)
    }
  }

  /** The corners of a range may be written in any order. */
  #sort(at: number): void {
    const [first = 0, second = 0] = [this.operands[at], this.operands[at + 2]]
    if (first <= second) return
    this.operands[at] = second
    this.operands[at + 2] = first
  }

  #watch(tabs: readonly Tab[], formula: number, own: number, shape: Shape): void {
    const start = this.starts[formula] ?? 0
    const { operands } = this
    for (const { at, tab } of shape.cells) {
      const column = tabs[tab ?? own]?.reachable(operands[start + at + 1] ?? 0)
      if (column) this.#addReader(column, operands[start + at] ?? 0, formula)
    }
    for (const { at, tab } of shape.ranges) {
      const from = start + at
      const area = { r1: operands[from] ?? 0, c1: operands[from + 1] ?? 0, r2: operands[from + 2] ?? 0, c2: operands[from + 3] ?? 0 }
      tabs[tab ?? own]?.watch(area, formula)
    }
    for (const { tab, area } of shape.fixed)
      tabs[tab ?? own]?.watch(area.kind === 'range' ? area : { r1: area.r, c1: area.c, r2: area.r, c2: area.c }, formula)
  }

  #addReader(column: Column, row: number, formula: number): void {
    const entry = ++this.#entries
    if (entry === this.#readers.length) {
      this.#readers = grown(this.#readers, new Int32Array(entry * 2))
      this.#next = grown(this.#next, new Int32Array(entry * 2))
    }
    this.#readers[entry] = formula
    this.#next[entry] = column.firstReader(row)
    column.setFirstReader(row, entry)
  }

  eachReader(first: number, visit: (formula: number) => void): void {
    for (let entry = first; entry; entry = this.#next[entry] ?? 0) visit(this.#readers[entry] ?? 0)
  }
}
