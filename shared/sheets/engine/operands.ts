// The parts of a formula: constants, cells, ranges, names and calls.
import type { Arguments, SheetFunction } from '../functions/define.ts'
import type { RangeNode, RefNode } from '../language/parse.ts'
import { type Content, contentValue, FormulaError, fail, failWith, type Value } from '../values.ts'
import { type Area, ArrayBlock, Block } from './blocks.ts'
import { type Held, heldValue, Lambda, Operand, type Run, type Scope } from './run.ts'

/** Where a shape reads: places among the operands, and the tab, or undefined for the formula's own. */
export interface ReadPlace {
  at: number
  tab: number | undefined
}

export class ConstantOperand extends Operand {
  readonly #content: Content
  constructor(content: Content) {
    super()
    this.#content = content
  }
  value(): Value {
    return contentValue(this.#content)
  }
}

/** An array that a function made for another one. */
export class BlockOperand extends Operand {
  readonly #block: Block
  override readonly many = true
  constructor(block: Block) {
    super()
    this.#block = block
  }
  value(): Value {
    return this.#block.single()
  }
  override block(): Block {
    return this.#block
  }
}

export class NumberOperand extends Operand {
  readonly #at: number
  constructor(at: number) {
    super()
    this.#at = at
  }
  value(run: Run): Value {
    return run.operands[run.start + this.#at] ?? 0
  }
}

export class TextOperand extends Operand {
  readonly #at: number
  constructor(at: number) {
    super()
    this.#at = at
  }
  value(run: Run): Value {
    return run.texts[run.operands[run.start + this.#at] ?? 0] ?? ''
  }
}

export class CellOperand extends Operand {
  readonly #at: number
  readonly #tab: number | undefined
  constructor({ at, tab }: ReadPlace) {
    super()
    this.#at = at
    this.#tab = tab
  }
  override content(run: Run): Content {
    const at = run.start + this.#at
    const content = run.cells.read(this.#tab ?? run.tab, run.operands[at] ?? 0, run.operands[at + 1] ?? 0)
    if (content instanceof FormulaError && content.final) throw content
    return content
  }
  value(run: Run): Value {
    const content = this.content(run)
    return typeof content === 'number' ? content : contentValue(content)
  }
  override area(run: Run): Area {
    const [r, c] = [run.operands[run.start + this.#at] ?? 0, run.operands[run.start + this.#at + 1] ?? 0]
    return { tab: this.#tab ?? run.tab, r1: r, c1: c, r2: r, c2: c }
  }
  override block(run: Run): Block {
    return run.cells.range(this.area(run))
  }
}

export class RangeOperand extends Operand {
  readonly #at: number
  readonly #tab: number | undefined
  override readonly many = true
  constructor({ at, tab }: ReadPlace) {
    super()
    this.#at = at
    this.#tab = tab
  }
  value(run: Run): Value {
    return this.block(run).single()
  }
  override area(run: Run): Area {
    const at = run.start + this.#at
    const { operands } = run
    return {
      tab: this.#tab ?? run.tab,
      r1: operands[at] ?? 0,
      c1: operands[at + 1] ?? 0,
      r2: operands[at + 2] ?? 0,
      c2: operands[at + 3] ?? 0,
    }
  }
  override block(run: Run): Block {
    return run.cells.range(this.area(run))
  }
}

/** A named range. */
export class FixedOperand extends Operand {
  readonly #tab: number | undefined
  readonly #node: RefNode | RangeNode
  override readonly many: boolean
  constructor(tab: number | undefined, node: RefNode | RangeNode) {
    super()
    this.#tab = tab
    this.#node = node
    this.many = node.kind === 'range'
  }
  value(run: Run): Value {
    return this.block(run).single()
  }
  override area(run: Run): Area {
    const node = this.#node
    const tab = this.#tab ?? run.tab
    if (node.kind === 'ref') return { tab, r1: node.r, c1: node.c, r2: node.r, c2: node.c }
    return { tab, r1: node.r1, c1: node.c1, r2: node.r2, c2: node.c2 }
  }
  override block(run: Run): Block {
    return run.cells.range(this.area(run))
  }
}

/** A name bound by LET or LAMBDA, so many bindings further out. */
export class BoundOperand extends Operand {
  readonly #distance: number
  override readonly many = true
  constructor(distance: number) {
    super()
    this.#distance = distance
  }
  #held(run: Run): Held {
    let scope = run.scope
    for (let k = 0; k < this.#distance; k++) scope = scope?.outer
    return scope?.held ?? null
  }
  value(run: Run): Value {
    return heldValue(this.#held(run))
  }
  override block(run: Run): Block {
    const held = this.#held(run)
    return held instanceof Block ? held : new ArrayBlock([[heldValue(held)]])
  }
  override area(run: Run): Area | undefined {
    const held = this.#held(run)
    return held instanceof Block ? held.area : undefined
  }
  override lambda(run: Run): Lambda | undefined {
    const held = this.#held(run)
    return held instanceof Lambda ? held : undefined
  }
}

export class LambdaOperand extends Operand {
  readonly #parameters: number
  readonly #body: Operand
  constructor(parameters: number, body: Operand) {
    super()
    this.#parameters = parameters
    this.#body = body
  }
  value(): Value {
    return fail('#VALUE!')
  }
  override lambda(run: Run): Lambda {
    return new Lambda(this.#parameters, this.#body, run.scope)
  }
}

/** What a name or a parameter keeps of an operand: a lambda, an array, or one value, be it an error. */
function hold(operand: Operand, run: Run): Held {
  const lambda = operand.lambda(run)
  if (lambda) return lambda
  return operand.many ? operand.block(run) : operand.content(run)
}

export class LetOperand extends Operand {
  readonly #bound: readonly Operand[]
  readonly #body: Operand
  override readonly many = true
  constructor(bound: readonly Operand[], body: Operand) {
    super()
    this.#bound = bound
    this.#body = body
  }
  #within<Result>(run: Run, compute: (body: Operand) => Result): Result {
    const outside: Scope | undefined = run.scope
    for (const operand of this.#bound) run.scope = { held: hold(operand, run), outer: run.scope }
    const result = compute(this.#body)
    run.scope = outside
    return result
  }
  value(run: Run): Value {
    return this.#within(run, (body) => body.value(run))
  }
  override block(run: Run): Block {
    return this.#within(run, (body) => body.block(run))
  }
}

export class CallOperand extends Operand {
  readonly args: Arguments
  readonly #called: SheetFunction
  override readonly many: boolean
  constructor(called: SheetFunction, args: Arguments) {
    super()
    this.#called = called
    this.args = args
    this.many = called.array !== undefined
  }
  value(run: Run): Value {
    run.spend(4)
    const { value, array } = this.#called
    const result = value ? value(this.args, run) : array ? firstOf(array(this.args, run)) : fail('#NAME?')
    return typeof result === 'number' && !Number.isFinite(result) ? fail('#NUM!') : result
  }
  override block(run: Run): Block {
    const { array } = this.#called
    return array ? array(this.args, run) : super.block(run)
  }
}

const firstOf = (block: Block): Value => (block.height && block.width ? contentValue(block.at(0, 0)) : fail('#VALUE!'))

/** The call of a name that LET bound to a lambda. */
export class AppliedOperand extends Operand {
  readonly #lambda: Operand
  readonly #args: readonly Operand[]
  constructor(lambda: Operand, args: readonly Operand[]) {
    super()
    this.#lambda = lambda
    this.#args = args
  }
  value(run: Run): Value {
    const lambda = this.#lambda.lambda(run) ?? fail('#NAME?')
    return lambda.call(
      run,
      this.#args.map((arg) => hold(arg, run)),
    )
  }
}

export class WrongCount extends Operand {
  readonly #reason: string
  constructor(name: string, [least]: SheetFunction['takes']) {
    super()
    this.#reason =
      name === 'LET'
        ? 'LET takes pairs of a name and a value, and then a result.'
        : `${name} has ${least ? 'too few or too many' : 'too many'} arguments.`
  }
  value(): Value {
    return failWith(this.#reason)
  }
}
