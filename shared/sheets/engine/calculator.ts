// Keeps the results of a workbook. A change marks what hangs on it and computes that once, in order, from lists instead
// of by recursion, so that a chain of any length works.
import { readSeries, type Sparkline } from '../functions/sparkline.ts'
import { parseNamedReference, type RangeNode, type RefNode } from '../language/parse.ts'
import { CIRCLE, type Content, displayText, errorOf, FormulaError, UNREADABLE, type Value } from '../values.ts'
import { type Area, ArrayBlock, type Block } from './blocks.ts'
import { type ChangedCell, findChanges, type Workbook } from './changes.ts'
import { PENDING, UNREAD } from './column.ts'
import { Formulas, formulaStart } from './formulas.ts'
import { findAll, findExact, findNearest } from './lookup.ts'
import type { LookupKey, RangeTotals } from './ranges.ts'
import { type Cells, Run, WAITING } from './run.ts'
import { Spills } from './spills.ts'
import { Tab } from './tab.ts'

export interface CalculatorOptions {
  now?: () => Date
  random?: () => number
}

export class Calculator implements Cells {
  #workbook: Workbook
  #tabs: Tab[] = []
  #formulas!: Formulas
  /** Formulas to compute, in reading order; before `#next` all is done. */
  #todo = new Int32Array(0)
  #next = 0
  #marked: number[] = []
  readonly #wanted: number[] = []
  readonly #run: Run
  #volatile = new Set<number>()
  /** For each tab its array formulas with the blocks they gave. */
  #arrays: Map<number, Block | undefined>[] = []
  #spills: (Spills | undefined)[] = []
  /** Tabs whose array formulas are not all computed. */
  readonly #unsettled = new Set<number>()
  /** Formulas whose precedents were looked up already, while they wait for them. */
  #opened = new Uint8Array(0)

  #reported = false

  constructor(workbook: Workbook, options: CalculatorOptions = {}) {
    this.#workbook = workbook
    this.#run = new Run(this, options.now ?? (() => new Date()), options.random ?? Math.random)
    this.#build()
  }

  get workbook(): Workbook {
    return this.#workbook
  }

  #tabIndex(name: string): number {
    const { sheets } = this.#workbook
    const exact = sheets.findIndex((sheet) => sheet.name === name)
    return exact >= 0 ? exact : sheets.findIndex((sheet) => sheet.name.toLowerCase() === name.toLowerCase())
  }

  #build(): void {
    const { sheets, names = {} } = this.#workbook
    const references = new Map<string, RefNode | RangeNode | undefined>()
    for (const [name, text] of Object.entries(names)) references.set(name.toLowerCase(), parseNamedReference(text))
    this.#formulas = new Formulas({
      tabIndex: (name) => this.#tabIndex(name),
      reference: (name) => references.get(name.toLowerCase()),
    })
    this.#tabs = sheets.map((sheet, index) => new Tab(index, sheet, this.#wanted))
    this.#arrays = sheets.map(() => new Map())
    this.#spills = []
    this.#volatile = new Set()
    this.#marked = []
    this.#todo = new Int32Array(0)
    this.#next = 0
    for (const tab of this.#tabs) {
      const { rows } = tab.sheet
      for (let r = 0; r < tab.height; r++) {
        const row = rows[r] ?? []
        const width = Math.min(row.length, tab.width)
        for (let c = 0; c < width; c++) {
          const text = row[c]
          if (text && formulaStart(text)) this.#addFormula(tab, r, c, text)
        }
      }
    }
    this.#schedule()
  }

  #addFormula(tab: Tab, r: number, c: number, text: string): void {
    const formula = this.#formulas.add(this.#tabs, tab.index, r, c, text)
    const shape = this.#formulas.shapes[formula]
    tab.column(c).setFormula(r, formula)
    if (shape?.volatile) this.#volatile.add(formula)
    if (shape?.spills) this.#arrays[tab.index]?.set(formula, undefined)
    this.#mark(formula)
  }

  /** Takes over a changed workbook. Rows that are the same array are not looked at. */
  update(workbook: Workbook): void {
    const before = this.#workbook
    if (workbook === before) return
    this.#workbook = workbook
    const cells = this.#formulas.dead > 1000 + this.#formulas.count / 2 ? undefined : findChanges(before, workbook)
    if (!cells) {
      this.#build()
      return
    }
    let hasOtherFilters = false
    for (const tab of this.#tabs) {
      const sheet = workbook.sheets[tab.index] ?? tab.sheet
      if (sheet.rows !== tab.sheet.rows) this.#spills[tab.index] = undefined
      hasOtherFilters ||= sheet.filters !== tab.sheet.filters
      tab.sheet = sheet
      tab.measure()
    }
    if (!cells.length) {
      if (hasOtherFilters) this.refresh()
      return
    }
    for (const tab of this.#tabs) tab.forgetTotals()
    for (const cell of cells) this.#replace(cell)
    for (const { tab, r, c } of cells) this.#markReaders(this.#tabs[tab], r, c)
    this.#propagate()
  }

  /** Computes anew what changes by itself, as TODAY does at midnight. */
  refresh(): void {
    if (!this.#volatile.size) return
    for (const tab of this.#tabs) tab.forgetTotals()
    this.#propagate()
  }

  #replace({ tab: index, r, c }: ChangedCell): void {
    const tab = this.#tabs[index]
    if (!tab) return
    const text = tab.sheet.rows[r]?.[c] ?? ''
    const column = tab.column(c)
    const old = column.formulaAt(r)
    column.forget(r)
    if (old >= 0) {
      if ((column.tags[r] ?? 0) >= PENDING) column.pending -= 1
      column.setFormula(r, -1)
      this.#formulas.remove(old)
      this.#volatile.delete(old)
      this.#arrays[tab.index]?.delete(old)
    }
    column.tags[r] = UNREAD
    column.version += 1
    if (formulaStart(text)) this.#addFormula(tab, r, c, text)
  }

  #mark(formula: number): void {
    const { shapes, tabs, rows, columns } = this.#formulas
    if (shapes[formula] === undefined) return
    const column = this.#tabs[tabs[formula] ?? 0]?.columns[columns[formula] ?? 0]
    const row = rows[formula] ?? 0
    const tag = column?.tags[row] ?? PENDING
    if (!column || tag >= PENDING) return
    column.forget(row)
    column.tags[row] = tag + PENDING
    column.pending += 1
    column.settledTo = -1
    column.settledFrom = 0
    this.#marked.push(formula)
    if (shapes[formula]?.spills) this.#unsettled.add(tabs[formula] ?? 0)
  }

  #markReaders(tab: Tab | undefined, r: number, c: number): void {
    if (!tab) return
    const column = tab.columns[c]
    const first = column?.firstReader(r)
    if (first) this.#formulas.eachReader(first, (formula) => this.#mark(formula))
    column?.ranges?.at(r, (range) => {
      for (const reader of range.readers) this.#mark(reader)
    })
    if (tab.hasWide)
      tab.wide.at(r, (range) => {
        if (c >= range.c1 && c <= range.c2) for (const reader of range.readers) this.#mark(reader)
      })
  }

  #propagate(): void {
    for (const formula of this.#volatile) this.#mark(formula)
    const { tabs, rows, columns } = this.#formulas
    for (let k = 0; k < this.#marked.length; k++) {
      const formula = this.#marked[k] ?? 0
      this.#markReaders(this.#tabs[tabs[formula] ?? 0], rows[formula] ?? 0, columns[formula] ?? 0)
    }
    this.#schedule()
  }

  #schedule(): void {
    const left = this.#todo.subarray(this.#next)
    const todo = new Int32Array(left.length + this.#marked.length)
    todo.set(left)
    todo.set(this.#marked, left.length)
    // Reading order: running sums then go on from the one above.
    this.#todo = todo.sort()
    this.#next = 0
    this.#marked = []
    if (this.#opened.length < this.#formulas.count) this.#opened = new Uint8Array(this.#formulas.rows.length)
  }

  /** Works through what is left for so many milliseconds; true when nothing is. */
  compute(forMilliseconds = Number.POSITIVE_INFINITY): boolean {
    const end = performance.now() + forMilliseconds
    while (this.#next < this.#todo.length) {
      this.#settle(this.#todo[this.#next++] ?? 0)
      if ((this.#next & 31) === 0 && performance.now() > end) break
    }
    return this.#next >= this.#todo.length
  }

  #isPending(formula: number): boolean {
    if (this.#formulas.shapes[formula] === undefined) return false
    const tab = this.#tabs[this.#formulas.tabs[formula] ?? 0]
    return tab?.isPending(this.#formulas.rows[formula] ?? 0, this.#formulas.columns[formula] ?? 0) ?? false
  }

  /** Computes a formula after everything that it names. Loops on paper are left to `#evaluate`. */
  #settle(wanted: number): void {
    if (!this.#isPending(wanted)) return
    const waiting = [wanted]
    while (waiting.length) {
      const formula = waiting.at(-1) ?? 0
      if (this.#isPending(formula)) {
        if (!this.#opened[formula]) {
          this.#opened[formula] = 1
          const before = waiting.length
          this.#pushNeeded(formula, waiting)
          if (waiting.length > before) continue
        }
        this.#evaluate(formula)
      }
      this.#opened[formula] = 0
      waiting.pop()
    }
  }

  #pushNeeded(formula: number, waiting: number[]): void {
    const { shapes, starts, operands, tabs } = this.#formulas
    const shape = shapes[formula]
    if (!shape) return
    const own = tabs[formula] ?? 0
    const start = starts[formula] ?? 0
    const push = (needed: number) => {
      if (!this.#opened[needed]) waiting.push(needed)
    }
    for (const { at, tab } of shape.cells) {
      const column = this.#tabs[tab ?? own]?.columns[operands[start + at + 1] ?? 0]
      if (!column?.pending) continue
      const row = operands[start + at] ?? 0
      if ((column.tags[row] ?? 0) >= PENDING) push(column.formulaAt(row))
    }
    for (const { at, tab } of shape.ranges) {
      const from = start + at
      const columns = this.#tabs[tab ?? own]?.columns ?? []
      const right = Math.min(operands[from + 3] ?? 0, columns.length - 1)
      for (let c = operands[from + 1] ?? 0; c <= right; c++) columns[c]?.settled(operands[from] ?? 0, operands[from + 2] ?? 0, push)
    }
  }

  /**
   * Computes a formula, and whatever it turns out to read that is not computed yet. A cell that is read while it is
   * being computed itself closes a circle.
   */
  #evaluate(first: number): void {
    let path: number[] | undefined
    const begun = new Set<number>()
    for (let formula = first; ; ) {
      const result = this.#attempt(formula)
      if (result !== WAITING) this.#store(formula, result)
      else {
        begun.add(formula)
        path ??= [first]
        if (this.#wanted.some((wanted) => begun.has(wanted))) this.#store(formula, CIRCLE)
        else for (const wanted of this.#wanted) path.push(wanted)
        this.#wanted.length = 0
      }
      if (!path) return
      while (path.length && !this.#isPending(path.at(-1) ?? 0)) begun.delete(path.pop() ?? 0)
      if (!path.length) return
      formula = path.at(-1) ?? 0
    }
  }

  #begin(formula: number): Run {
    const { tabs, rows, columns, starts, operands, texts } = this.#formulas
    this.#run.begin(tabs[formula] ?? 0, rows[formula] ?? 0, columns[formula] ?? 0, operands, texts, starts[formula] ?? 0)
    return this.#run
  }

  #attempt(formula: number): Content | typeof WAITING {
    const shape = this.#formulas.shapes[formula]
    if (!shape) return UNREADABLE
    const run = this.#begin(formula)
    const { tab } = run
    try {
      const value = shape.spills ? this.#spill(formula, tab, shape.root.block(run)) : shape.root.value(run)
      if (value === undefined) return shape.root.value(run)
      return typeof value === 'number' && !Number.isFinite(value) ? errorOf('#NUM!') : value
    } catch (fault) {
      if (fault === WAITING) return WAITING
      if (fault instanceof FormulaError) return fault
      // A RangeError is a tree or a text beyond what the machine holds; anything else is a fault of ours.
      if (!(fault instanceof RangeError) && !this.#reported) console.error('[sheets] A function failed.', fault)
      this.#reported ||= !(fault instanceof RangeError)
      return errorOf('#ERR')
    }
  }

  /** Keeps an array for the cells around; the cell itself has the first element. */
  #spill(formula: number, tab: number, block: Block): Content | undefined {
    const fills = block.height > 1 || block.width > 1
    this.#arrays[tab]?.set(formula, fills ? (block.area ? new ArrayBlock(block.rows()) : block) : undefined)
    return block.height && block.width ? (block.at(0, 0) ?? null) : undefined
  }

  #store(formula: number, content: Content): void {
    const { tabs, rows, columns, shapes } = this.#formulas
    const index = tabs[formula] ?? 0
    const column = this.#tabs[index]?.column(columns[formula] ?? 0)
    if (!column) return
    const row = rows[formula] ?? 0
    column.pending -= 1
    column.version += 1
    // A formula is never a blank cell, even when it shows nothing.
    column.store(row, content ?? '')
    if (!shapes[formula]?.spills) return
    this.#spills[index] = undefined
    if (content instanceof FormulaError) this.#arrays[index]?.set(formula, undefined)
  }

  read(tab: number, r: number, c: number): Content {
    return this.#tabs[tab]?.read(r, c) ?? null
  }

  range(area: Area): Block {
    return (this.#tabs[area.tab] ?? this.#missing()).range(area)
  }

  totals(area: Area): RangeTotals {
    return (this.#tabs[area.tab] ?? this.#missing()).totals(area)
  }

  rowFilter(tab: number): ((r: number) => boolean) | undefined {
    return this.#tabs[tab]?.rowFilter()
  }

  findExact(area: Area, wanted: Value, fromEnd: boolean): number {
    return findExact(this.#tabs[area.tab] ?? this.#missing(), area, wanted, fromEnd)
  }

  findAll(area: Area, key: LookupKey): readonly number[] | undefined {
    return findAll(this.#tabs[area.tab] ?? this.#missing(), area, key)
  }

  findNearest(area: Area, wanted: number, direction: 'down' | 'up'): number {
    return findNearest(this.#tabs[area.tab] ?? this.#missing(), area, wanted, direction)
  }

  #missing(): never {
    throw errorOf('#REF!')
  }

  /** The value of a cell as formulas see it, computed now if need be. */
  value(tab: number, r: number, c: number): Content {
    const found = this.#tabs[tab]
    if (!found) return null
    if (found.isPending(r, c)) this.#settle(found.columns[c]?.formulaAt(r) ?? 0)
    return found.read(r, c)
  }

  #spillsOf(tab: number): Spills | undefined {
    const arrays = this.#arrays[tab]
    const sheet = this.#tabs[tab]?.sheet
    if (!arrays?.size || !sheet) return undefined
    if (this.#unsettled.delete(tab)) for (const formula of arrays.keys()) this.#settle(formula)
    const { rows, columns } = this.#formulas
    this.#spills[tab] ??= new Spills(
      sheet,
      Array.from(arrays).flatMap(([formula, block]) => (block ? [{ r: rows[formula] ?? 0, c: columns[formula] ?? 0, block }] : [])),
    )
    return this.#spills[tab]
  }

  /** What a cell shows before its number format. */
  text(tab: number, r: number, c: number): string {
    return this.#spillsOf(tab)?.text(r, c) ?? this.#ownText(tab, r, c, () => this.value(tab, r, c))
  }

  #ownText(tab: number, r: number, c: number, content: () => Content): string {
    const text = this.#tabs[tab]?.sheet.rows[r]?.[c] ?? ''
    return text.startsWith('=') ? displayText(content()) : text
  }

  /** What a cell showed last, without computing anything: for drawing while `compute` works in slices. */
  peekText(tab: number, r: number, c: number): string {
    return this.#spills[tab]?.text(r, c) ?? this.#ownText(tab, r, c, () => this.#tabs[tab]?.peek(r, c) ?? null)
  }

  /** The number that a formula gave last, with all digits that count: its text has 6 decimals. */
  peekNumber(tab: number, r: number, c: number): number | undefined {
    const content = this.#tabs[tab]?.peek(r, c)
    return typeof content === 'number' ? Number(content.toPrecision(15)) : undefined
  }

  isPending(tab: number, r: number, c: number): boolean {
    return this.#tabs[tab]?.isPending(r, c) ?? false
  }

  /** What the spilled results cover, by cell key, anchors included. */
  spills(tab: number): Map<string, string> {
    return this.#spillsOf(tab)?.toMap() ?? new Map()
  }

  /** What a cell draws in place of its text, when its formula is a SPARKLINE. */
  sparkline(tab: number, r: number, c: number): Sparkline | undefined {
    const formula = this.#tabs[tab]?.columns[c]?.formulaAt(r) ?? -1
    const series = this.#formulas.shapes[formula]?.series
    if (!series) return undefined
    this.#settle(formula)
    this.#begin(formula)
    try {
      return readSeries(series, this.#run)
    } catch {
      this.#wanted.length = 0
      return undefined
    }
  }

  /** Why a cell shows an error, as a sentence; undefined when it shows none. */
  explain(tab: number, r: number, c: number): string | undefined {
    if (this.#spillsOf(tab)?.text(r, c) === '#SPILL!') return 'The result needs more room: some of the cells it would fill are not empty.'
    const content = this.value(tab, r, c)
    return content instanceof FormulaError ? content.reason : undefined
  }
}
