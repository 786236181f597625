// Turns the tree of a formula into parts that compute, once for all formulas of the same shape.

import { type Arguments, DYNAMIC_ARRAY_FUNCTIONS, FUNCTIONS } from '../functions/index.ts'
import type { CallNode, FormulaNode, RangeNode, RefNode } from '../language/parse.ts'
import { errorOf } from '../values.ts'
import {
  AppliedOperand,
  BoundOperand,
  CallOperand,
  CellOperand,
  ConstantOperand,
  FixedOperand,
  LambdaOperand,
  LetOperand,
  NumberOperand,
  RangeOperand,
  type ReadPlace,
  TextOperand,
  WrongCount,
} from './operands.ts'
import { InfixOperand, SignOperand } from './operators.ts'
import type { Operand } from './run.ts'

export interface Names {
  /** The index of a tab, or -1. */
  tabIndex(name: string): number
  /** What a named range stands for. */
  reference(name: string): RefNode | RangeNode | undefined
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

/** What changes though no cell that they name does; SUBTOTAL with the filters. */
const VOLATILE = new Set(['NOW', 'TODAY', 'RAND', 'RANDBETWEEN', 'SUBTOTAL'])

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

export function compileShape(tree: FormulaNode, names: Names): Shape {
  const compiler = new Compiler(names)
  const root = compiler.compile(tree)
  const called = tree.kind === 'call' ? tree.name : ''
  const series = called === 'SPARKLINE' && root instanceof CallOperand ? root.args : undefined
  return { ...compiler.shape, root, series, spills: DYNAMIC_ARRAY_FUNCTIONS.has(called) }
}
