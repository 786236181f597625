// The formula language: from tree to its one canonical text.
import { formatCellRef, sheetPrefix } from '../address.ts'
import { plainNumber } from '../numbers.ts'
import { type FormulaNode, type InfixOperator, LEVELS, type RangeNode, type RefNode } from './parse.ts'

const prefix = (sheet: string | undefined) => (sheet === undefined ? '' : sheetPrefix(sheet))

const printReference = (node: RefNode | RangeNode): string =>
  node.kind === 'ref'
    ? prefix(node.sheet) + formatCellRef(node.r, node.c, node.absR, node.absC)
    : `${prefix(node.sheet)}${formatCellRef(node.r1, node.c1, node.absR1, node.absC1)}:${formatCellRef(node.r2, node.c2, node.absR2, node.absC2)}`

function printOperand(node: FormulaNode, op: InfixOperator, side: 'left' | 'right', everyPower: boolean): string {
  const text = printFormula(node, everyPower)
  if (node.kind !== 'infix') return text
  const [own, outer] = [LEVELS[node.op], LEVELS[op]]
  const ungrouped = op === '^' ? 'left' : 'right'
  return own < outer || (own === outer && (side === ungrouped || (everyPower && op === '^'))) ? `(${text})` : text
}

/**
 * Canonical text without the leading "=". Other programs group powers from the left: for them `everyPower` puts
 * parentheses on either side.
 */
export function printFormula(node: FormulaNode, everyPower = false): string {
  switch (node.kind) {
    case 'num':
      return plainNumber(node.value)
    case 'str':
      return `"${node.value.replaceAll('"', '""')}"`
    case 'bool':
      return node.value ? 'TRUE' : 'FALSE'
    case 'err':
      return node.code
    case 'ref':
    case 'range':
      return printReference(node)
    case 'unary':
      return (
        node.op + (node.operand.kind === 'infix' ? `(${printFormula(node.operand, everyPower)})` : printFormula(node.operand, everyPower))
      )
    case 'infix':
      return printOperand(node.left, node.op, 'left', everyPower) + node.op + printOperand(node.right, node.op, 'right', everyPower)
    case 'call':
      return `${node.name}(${node.args.map((arg) => printFormula(arg, everyPower)).join(', ')})`
    case 'name':
      return node.name
  }
}
