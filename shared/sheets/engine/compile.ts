// Turns the tree of a formula into parts that compute, once for all formulas of the same shape.

import { type Arguments, DYNAMIC_ARRAY_FUNCTIONS, FUNCTIONS, type SheetFunction } from '../functions/index.ts'
import type { CallNode, FormulaNode, RangeNode, RefNode } from '../language/parse.ts'
import { type Content, contentValue, errorOf, FormulaError, fail, failWith, type Value } from '../values.ts'
import { type Area, ArrayBlock, Block } from './blocks.ts'
import { InfixOperand, SignOperand } from './operators.ts'
import { type Held, heldValue, Lambda, Operand, type Run, type Scope } from './run.ts'

export interface Names {
  /** The index of a tab, or -1. */
  tabIndex(name: string): number
  /** What a named range stands for. */
  reference(name: string): RefNode | RangeNode | undefined
}

/** Where a shape reads: places among the operands, and the tab, or undefined for the formula's own. */
export interface ReadPlace {
  at: number
  tab: number | undefined
}

export interface Shape {
  root: Operand
  /** How many operands each formula of this shape has. */
  size: number
  cells: ReadPlace[]
  ranges: ReadPlace[]
  /** Places of quoted texts. */
  texts: number[]
  /** Named ranges, the same for every formula. */
  fixed: { tab: number | undefined; area: RefNode | RangeNode }[]
  /** Its value changes by itself. */
  volatile: boolean
  /** The arguments of a formula that is one SPARKLINE call. */
  series: Arguments | undefined
  /** One call of an array function, which may fill the cells around. */
  spills: boolean
}

class ConstantOperand extends Operand {
  readonly #content: Content
  constructor(content: Content) {
    super()
    this.#content = content
  }
  value(): Value {
    return contentValue(this.#content)
  }
}

class NumberOperand extends Operand {
  readonly #at: number
  constructor(at: number) {
    super()
    this.#at = at
  }
  value(run: Run): Value {
    return run.operands[run.start + this.#at] ?? 0
  }
}

class TextOperand extends Operand {
  readonly #at: number
  constructor(at: number) {
    super()
    this.#at = at
  }
  value(run: Run): Value {
    return run.texts[run.operands[run.start + this.#at] ?? 0] ?? ''
  }
}

class CellOperand extends Operand {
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

class RangeOperand extends Operand {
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
class FixedOperand extends Operand {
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
class BoundOperand extends Operand {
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

class LambdaOperand extends Operand {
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

class LetOperand extends Operand {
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

class CallOperand extends Operand {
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
class AppliedOperand extends Operand {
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

const VOLATILE = new Set(['NOW', 'TODAY', 'RAND', 'RANDBETWEEN'])

/** Walks a tree in the order of its text, so that the operands of the shape get their places. */
class Compiler {
  readonly shape: Omit<Shape, 'root' | 'series' | 'spills'> = { size: 0, cells: [], ranges: [], texts: [], fixed: [], volatile: false }
  readonly #names: Names
  #bound: string[] = []

  constructor(names: Names) {
    this.#names = names
  }

  compile(node: FormulaNode): Operand {
    switch (node.kind) {
      case 'num':
        this.shape.size += 1
        return new NumberOperand(this.shape.size - 1)
      case 'str':
        this.shape.texts.push(this.shape.size)
        this.shape.size += 1
        return new TextOperand(this.shape.size - 1)
      case 'bool':
        return new ConstantOperand(node.value)
      case 'err':
        return new ConstantOperand(errorOf(node.code))
      case 'ref':
      case 'range':
        return this.#reference(node)
      case 'unary':
        return new SignOperand(node.op, this.compile(node.operand))
      case 'infix':
        return new InfixOperand(node.op, this.compile(node.left), this.compile(node.right))
      case 'call':
        return this.#call(node)
      case 'name':
        return this.#name(node.name)
    }
  }

  #reference(node: RefNode | RangeNode): Operand {
    const place = { at: this.shape.size, tab: node.sheet === undefined ? undefined : this.#names.tabIndex(node.sheet) }
    this.shape.size += node.kind === 'ref' ? 2 : 4
    if (place.tab === -1) return new ConstantOperand(errorOf('#REF!'))
    if (node.kind === 'ref') {
      this.shape.cells.push(place)
      return new CellOperand(place)
    }
    this.shape.ranges.push(place)
    return new RangeOperand(place)
  }

  #name(name: string): Operand {
    const at = this.#bound.lastIndexOf(name.toLowerCase())
    if (at >= 0) return new BoundOperand(this.#bound.length - 1 - at)
    const area = this.#names.reference(name)
    if (!area) return new ConstantOperand(errorOf('#NAME?'))
    const tab = area.sheet === undefined ? undefined : this.#names.tabIndex(area.sheet)
    if (tab === -1) return new ConstantOperand(errorOf('#REF!'))
    this.shape.fixed.push({ tab, area })
    return new FixedOperand(tab, area)
  }

  #call(node: CallNode): Operand {
    if (node.name === 'LET') return this.#let(node)
    if (node.name === 'LAMBDA') return this.#lambda(node)
    if (VOLATILE.has(node.name)) this.shape.volatile = true
    const called = FUNCTIONS.get(node.name)
    const bound = called ? undefined : this.#name(node.name)
    const args = node.args.map((arg) => this.compile(arg))
    if (!called) return bound instanceof BoundOperand ? new AppliedOperand(bound, args) : new ConstantOperand(errorOf('#NAME?'))
    const [least, most] = called.takes
    return args.length < least || args.length > most ? new WrongCount(node.name, called.takes) : new CallOperand(called, args)
  }

  #let({ args }: CallNode): Operand {
    const outside = this.#bound.length
    const bound: Operand[] = []
    let readable = args.length % 2 === 1
    for (let k = 0; k + 1 < args.length; k += 2) {
      const [name, value] = [args[k], args[k + 1]]
      if (name?.kind === 'name') readable &&= true
      else readable = false
      if (name && name.kind !== 'name') this.compile(name)
      if (value) bound.push(this.compile(value))
      this.#bound.push(name?.kind === 'name' ? name.name.toLowerCase() : '')
    }
    const body = args.at(-1)
    const result = body && args.length % 2 === 1 ? this.compile(body) : undefined
    this.#bound.length = outside
    return readable && result ? new LetOperand(bound, result) : new WrongCount('LET', [1, 1])
  }

  #lambda({ args }: CallNode): Operand {
    const outside = this.#bound.length
    const body = args.at(-1)
    const parameters = args.slice(0, -1)
    for (const parameter of parameters) {
      if (parameter.kind === 'name') this.#bound.push(parameter.name.toLowerCase())
      else this.compile(parameter)
    }
    const result = body ? this.compile(body) : new ConstantOperand(0)
    this.#bound.length = outside
    return parameters.every((parameter) => parameter.kind === 'name')
      ? new LambdaOperand(parameters.length, result)
      : new ConstantOperand(errorOf('#VALUE!'))
  }
}

class WrongCount extends Operand {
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

export function compileShape(tree: FormulaNode, names: Names): Shape {
  const compiler = new Compiler(names)
  const root = compiler.compile(tree)
  const called = tree.kind === 'call' ? tree.name : ''
  const series = called === 'SPARKLINE' && root instanceof CallOperand ? root.args : undefined
  return { ...compiler.shape, root, series, spills: DYNAMIC_ARRAY_FUNCTIONS.has(called) }
}
