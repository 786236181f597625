// Tables in documents and on slides, where one has inserted, deleted or moved rows or columns while another wrote: all versions get the same
// ones first, as in sheets.
import { isObject } from '../records/common.ts'
import type { Sheet, SheetBody } from '../sheets/body.ts'
import { alignLines } from './alignLines.ts'

type Fields = Readonly<Record<string, unknown>>
type Three<Value> = readonly [base: Value, first: Value, second: Value]
type Grid<Cell> = readonly (readonly Cell[])[]

const isEven = (rows: Grid<unknown>) => rows.length > 0 && rows.every((row) => row.length > 0 && row.length === rows[0]?.length)

/** The cells travel with their places, as formats do. */
function alignCells<Cell>(grids: Three<Grid<Cell>>, textOf: (cell: Cell) => string): Three<Grid<Cell | undefined>> {
  const bodies = grids.map((cells): SheetBody => {
    const rows = cells.map((row) => row.map((cell) => (textOf(cell) ? `'${textOf(cell)}` : '')))
    const formats = Object.fromEntries(cells.flatMap((row, r) => row.map((cell, c) => [`${r},${c}`, { cell }])))
    const sheet = { id: 'table', name: '', columns: (rows[0] ?? []).map(() => ''), rows, formats }
    return { version: 2, activeSheet: 0, sheets: [sheet as unknown as Sheet] }
  }) as unknown as Three<SheetBody>
  return alignLines(bodies).map(({ sheets }) => {
    const formats = (sheets[0]?.formats ?? {}) as Record<string, { cell: Cell }>
    return (sheets[0]?.rows ?? []).map((row, r) => row.map((_, c) => formats[`${r},${c}`]?.cell))
  }) as unknown as Three<Grid<Cell | undefined>>
}

// ── in documents ─────────────────────────────────────────────────────────────
type Merge = (base: unknown, first: unknown, second: unknown) => unknown

/** Null for anything but a table without joined cells. */
function cellsOfNode(table: unknown): Grid<Fields> | null {
  if (!isObject(table) || table.type !== 'table' || !Array.isArray(table.content)) return null
  const rows = table.content.map((row) => (isObject(row) && Array.isArray(row.content) ? row.content : []))
  const isPlain = (cell: unknown) =>
    isObject(cell) && (!isObject(cell.attrs) || ((cell.attrs.colspan ?? 1) === 1 && (cell.attrs.rowspan ?? 1) === 1))
  return isEven(rows) && rows.every((row) => row.every(isPlain)) ? rows : null
}
const textIn = (node: unknown): string => {
  if (!isObject(node)) return ''
  if (typeof node.text === 'string') return node.text
  return Array.isArray(node.content) ? node.content.map(textIn).join(' ').trim() : ''
}
const blankLike = (cell: Fields | undefined): Fields => ({ type: cell?.type ?? 'tableCell', content: [{ type: 'paragraph' }] })

export function mergeTableNodes(nodes: Three<unknown>, merge: Merge): Fields | null {
  const grids = nodes.map(cellsOfNode)
  if (grids.includes(null)) return null
  const [base, first, second] = alignCells(grids as unknown as Three<Grid<Fields>>, textIn)
  const content = first.map((row, r) => {
    const known = [...row, ...(second[r] ?? [])].find((cell) => cell !== undefined)
    const cells = row.map((own, c) => {
      const [old, other] = [base[r]?.[c], second[r]?.[c]]
      if (!own || !other) return own ?? other ?? blankLike(known)
      // Both have begun the same cell: it has a paragraph of each.
      const haveBoth = !textIn(old) && textIn(own) && textIn(other) && textIn(own) !== textIn(other)
      if (haveBoth) return { ...own, content: [...(own.content as unknown[]), ...(other.content as unknown[])] }
      return merge(old ?? { ...own, content: blankLike(own).content }, own, other)
    })
    return { type: 'tableRow', content: cells }
  })
  const [old, own, other] = nodes.map((node) => ({ ...(node as Fields), content: null }))
  return { ...(merge(old, own, other) as Fields), content }
}

// ── on slides ────────────────────────────────────────────────────────────────
interface SlideCell {
  text: string
  fill: unknown
  look: unknown
}
function cellsOfElement(element: unknown): Grid<SlideCell> | null {
  if (!isObject(element) || !Array.isArray(element.cells) || element.merges !== undefined) return null
  const { cells, fills, looks } = element
  const isText = (row: unknown) => Array.isArray(row) && row.every((text) => typeof text === 'string')
  if (!cells.every(isText) || !isEven(cells)) return null
  const partOf = (part: unknown, r: number, c: number) => (isObject(part) ? part[`${r},${c}`] : undefined)
  return (cells as string[][]).map((row, r) => row.map((text, c) => ({ text, fill: partOf(fills, r, c), look: partOf(looks, r, c) })))
}

/** Null for anything but tables of slides without joined cells. */
export function alignTableElements(elements: Three<unknown>): Three<Fields> | null {
  const grids = elements.map(cellsOfElement)
  if (grids.includes(null)) return null
  const aligned = alignCells(grids as unknown as Three<Grid<SlideCell>>, ({ text }) => text)
  return aligned.map((rows, version) => {
    const parts = (part: 'fill' | 'look') =>
      rows.flatMap((row, r) => row.flatMap((cell, c) => (cell?.[part] === undefined ? [] : [[`${r},${c}`, cell[part]] as const])))
    const [fills, looks] = [parts('fill'), parts('look')]
    const { fills: _fills, looks: _looks, ...element } = elements[version] as Fields
    return {
      ...element,
      cells: rows.map((row) => row.map((cell) => cell?.text ?? '')),
      ...(fills.length && { fills: Object.fromEntries(fills) }),
      ...(looks.length && { looks: Object.fromEntries(looks) }),
    }
  }) as unknown as Three<Fields>
}
