// How wide the columns of a table are.
import { at, childOf, childrenOf, numberOf, type Xml } from '../package.ts'

/** Twips: the edges of a cell alone take more. Some programs write such columns and say the widths only at the cells and the table. */
const PLACEHOLDER = 100

const sumOf = (lengths: readonly number[]) => lengths.reduce((sum, length) => sum + length, 0)

/** Zero where nothing is said, and for a share of what is not known. */
function lengthOf(said: Xml | undefined, whole: number): number {
  const { 'w:w': length = '', 'w:type': type = 'dxa' } = said?.attribs ?? {}
  if (length.endsWith('%')) return (whole * Number.parseFloat(length)) / 100 || 0
  if (type === 'pct') return (whole * (Number(length) || 0)) / 5000
  return type === 'dxa' ? Number(length) || 0 : 0
}

function saidByCells(table: Xml, count: number, whole: number): number[] {
  const widths: number[] = Array(count).fill(0)
  for (const row of childrenOf(table).filter(({ name }) => name === 'w:tr')) {
    let column = numberOf(at(row, 'w:trPr', 'w:gridBefore'), 'w:val') ?? 0
    for (const cell of childrenOf(row).filter(({ name }) => name === 'w:tc')) {
      const span = numberOf(at(cell, 'w:tcPr', 'w:gridSpan'), 'w:val') ?? 1
      if (span === 1 && column < count) widths[column] ||= lengthOf(at(cell, 'w:tcPr', 'w:tcW'), whole)
      column += span
    }
  }
  return widths
}

/** Twips, as is the room between the margins of the page. All zero when the file leaves them open. */
export function columnsOf(table: Xml, room: number): number[] {
  const grid = childrenOf(childOf(table, 'w:tblGrid')).map((column) => numberOf(column, 'w:w') ?? 0)
  if (grid.some((width) => width > PLACEHOLDER)) return grid
  const isInside = /^w:(?:tc|txbxContent)$/.test((table.parent as Xml | null)?.name ?? '')
  const around = isInside ? 0 : room
  const whole = lengthOf(at(table, 'w:tblPr', 'w:tblW'), around)
  const said = saidByCells(table, grid.length, whole || around)
  const isSaid = !said.includes(0)
  const shares = isSaid ? said : grid.map(() => 1)
  const total = whole || (isSaid ? sumOf(said) : 0)
  return shares.map((share) => (share * total) / sumOf(shares))
}
