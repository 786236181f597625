// What a formula sees while it is computed: the cells, where it stands itself, the names bound around it, and its budget.
import { type Content, contentValue, FormulaError, fail, TOO_LONG, type Value } from '../values.ts'
import { type Area, ArrayBlock, type Block } from './blocks.ts'
import type { LookupKey, RangeTotals } from './ranges.ts'

/** Thrown when a cell is read that is not computed yet; the calculator computes it and begins again. */
export const WAITING = Symbol('waiting')

/** What LET and LAMBDA bind a name to. */
export type Held = Content | Block | Lambda

export interface Scope {
  readonly held: Held
  readonly outer: Scope | undefined
}

export interface Cells {
  read(tab: number, r: number, c: number): Content
  /** A range as it stands, cut at the sheet's extent. */
  range(area: Area): Block
  totals(area: Area): RangeTotals
  /** Undefined when the tab filters no rows. */
  rowFilter(tab: number): ((r: number) => boolean) | undefined
  /** The place of a value in one row or column of cells, counted from its start, or -1. */
  findExact(area: Area, wanted: Value, fromEnd: boolean): number
  /** All places of a value in one column; undefined where they must be searched. */
  findAll(area: Area, key: LookupKey): readonly number[] | undefined
  findNearest(area: Area, wanted: number, direction: 'down' | 'up'): number
}

/** About this many elementary steps, half a second of work, and a formula is stopped. */
const BUDGET = 15_000_000
/** Steps can be dearer than thought: from time to time the clock is asked too. */
const LONGEST = 2000
const BETWEEN_LOOKS = 500_000

export class Run {
  readonly cells: Cells
  readonly now: () => Date
  readonly random: () => number
  tab = 0
  r = 0
  c = 0
  operands: Float64Array = new Float64Array(0)
  /** Where the formula's own operands begin. */
  start = 0
  scope: Scope | undefined
  #steps = 0
  #nextLook = BETWEEN_LOOKS
  #since = 0

  constructor(cells: Cells, now: () => Date, random: () => number) {
    this.cells = cells
    this.now = now
    this.random = random
  }

  texts: readonly string[] = []

  begin(tab: number, r: number, c: number, operands: Float64Array, texts: readonly string[], start: number): void {
    this.tab = tab
    this.r = r
    this.c = c
    this.operands = operands
    this.texts = texts
    this.start = start
    this.scope = undefined
    this.#steps = 0
    this.#nextLook = BETWEEN_LOOKS
    this.#since = 0
  }

  /** Whoever loops over what the user chose pays for it here. */
  spend(steps: number): void {
    this.#steps += steps
    if (this.#steps > this.#nextLook) this.#look()
  }

  #look(): void {
    this.#nextLook = this.#steps + BETWEEN_LOOKS
    const now = performance.now()
    this.#since ||= now
    if (this.#steps > BUDGET || now - this.#since > LONGEST) throw TOO_LONG
  }
}

/** One part of a formula, ready to be computed. */
export abstract class Operand {
  /** One value; errors are raised, a blank cell is the empty text. */
  abstract value(run: Run): Value

  /** One value, with errors and blank cells as they are. */
  content(run: Run): Content {
    const scope = run.scope
    try {
      return this.value(run)
    } catch (fault) {
      if (!(fault instanceof FormulaError) || fault.final) throw fault
      run.scope = scope
      return fault
    }
  }

  /** All values; a single one is an array of one. */
  block(run: Run): Block {
    return new ArrayBlock([[this.value(run)]])
  }

  /** The cells it names, without reading them. */
  area(_run: Run): Area | undefined {
    return undefined
  }

  lambda(_run: Run): Lambda | undefined {
    return undefined
  }

  /** Whether it may give more than one value. */
  readonly many: boolean = false
}

export class Lambda {
  readonly #parameters: number
  readonly #body: Operand
  readonly #scope: Scope | undefined

  constructor(parameters: number, body: Operand, scope: Scope | undefined) {
    this.#parameters = parameters
    this.#body = body
    this.#scope = scope
  }

  /** A missing argument is the empty text. */
  #enter(run: Run, args: readonly Held[]): void {
    if (args.length > this.#parameters) fail('#VALUE!')
    run.spend(8)
    let scope = this.#scope
    for (let k = 0; k < this.#parameters; k++) scope = { held: args[k] ?? '', outer: scope }
    run.scope = scope
  }

  call(run: Run, args: readonly Held[]): Value {
    const outside = run.scope
    this.#enter(run, args)
    const value = this.#body.value(run)
    run.scope = outside
    return value
  }

  /** The same for an element of an array, which may be an error. */
  element(run: Run, args: readonly Held[]): Content {
    const outside = run.scope
    this.#enter(run, args)
    const content = this.#body.content(run)
    run.scope = outside
    return content
  }
}

export const heldValue = (held: Held): Value => {
  if (held instanceof Lambda) return fail('#VALUE!')
  return held !== null && typeof held === 'object' && 'single' in held ? held.single() : contentValue(held)
}
