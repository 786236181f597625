// Formulas of other programs name the columns of a table, as in "Sales[Price]" or "Sales[[#This Row],[Price]]". Here they read its cells.
import type { WorkBook } from '@e965/xlsx'
import { columnLetters, parseRange, type Rect, sheetPrefix } from '../../../shared/sheets/address.ts'
import { at, childOf, childrenOf, numberOf, type OfficeParts } from '../package.ts'

interface Table {
  tab: string
  place: Rect
  /** So many rows at its head and at its foot are none of its data. */
  head: number
  foot: number
  columns: readonly string[]
}

const BOOK = 'xl/workbook.xml'
const named = (text: string) => text.toLowerCase()

function tablesIn(parts: OfficeParts): ReadonlyMap<string, Table> {
  const targets = new Map(parts.relations(BOOK).map(({ id, target }) => [id, target]))
  const found = childrenOf(at(parts.root(BOOK), 'sheets')).flatMap(({ attribs }) => {
    const held = parts.relations(targets.get(attribs['r:id'] ?? '') ?? '').filter(({ target }) => /\/tables\/[^/]+\.xml$/i.test(target))
    return held.flatMap(({ target }): [string, Table][] => {
      const root = parts.root(target)
      const place = parseRange(root?.attribs.ref ?? '')
      if (!root || !place) return []
      const columns = childrenOf(childOf(root, 'tableColumns')).map((column) =>
        named((column.attribs.name ?? '').replace(/_x000a_/gi, '\n')),
      )
      const [head, foot] = [numberOf(root, 'headerRowCount') ?? 1, numberOf(root, 'totalsRowCount') ?? 0]
      return [[named(root.attribs.displayName ?? ''), { tab: attribs.name ?? '', place, head, foot, columns }]]
    })
  })
  return new Map(found)
}

/** What stands between the brackets, each name without its own. A sign with a meaning has a quote before it. */
const namesIn = (inside: string): string[] =>
  (inside.startsWith('[') ? [...inside.matchAll(/\[((?:[^[\]']|'.)*)\]/gs)].map(([, name = '']) => name) : [inside])
    .map((name) => named(name.trim()))
    .filter(Boolean)

/** Nothing where the table has no such part. */
function cellsOf({ place, head, foot, columns }: Table, inside: string, row: number): string | undefined {
  const names = namesIn(inside)
  const parts = new Set(names.filter((name) => name.startsWith('#')))
  const own = names.filter((name) => !name.startsWith('#')).map((name) => columns.indexOf(name.replace(/'(.)/gs, '$1')))
  if (own.includes(-1) || own.length > 2) return undefined
  const [c1, c2] = own.length ? [place.c1 + Math.min(...own), place.c1 + Math.max(...own)] : [place.c1, place.c2]
  const isAll = parts.has('#all')
  const r1 = isAll || parts.has('#headers') ? place.r1 : parts.has('#totals') && !parts.has('#data') ? place.r2 : place.r1 + head
  const r2 = isAll || parts.has('#totals') ? place.r2 : parts.has('#headers') && !parts.has('#data') ? place.r1 : place.r2 - foot
  const [first, last] = [columnLetters(c1), columnLetters(c2)]
  if (parts.has('#this row')) return c1 === c2 ? `${first}${row + 1}` : `${first}${row + 1}:${last}${row + 1}`
  const start = `$${first}$${r1 + 1}`
  return r1 === r2 && c1 === c2 ? start : `${start}:$${last}$${r2 + 1}`
}

export function readTableReferences(book: WorkBook, parts: OfficeParts): void {
  const tables = tablesIn(parts)
  if (!tables.size) return
  // Quoted words and tabs stay as they are. A table without brackets means its data.
  const reference =
    /"(?:[^"]|"")*"|'(?:[^']|'')*'|(?<![\p{L}\p{N}_.\]!$:])([\p{L}_][\p{L}\p{N}_.]*)(?:\[((?:[^[\]']|'.|\[(?:[^[\]']|'.)*\])*)\]|(?![\p{L}\p{N}_.[(!$:]))/gsu
  // Most formulas name none, and are passed over.
  const anyName = new RegExp([...tables.keys()].filter((name) => /^[\p{L}\p{N}_.]+$/u.test(name)).join('|'), 'iu')
  const inCells = (formula: string, tab = '', row = 0) => {
    if (!anyName.test(formula)) return formula
    return formula.replace(reference, (whole, name?: string, inside = '') => {
      const table = name && tables.get(named(name))
      const cells = table && cellsOf(table, inside, row)
      return cells ? `${table.tab === tab ? '' : sheetPrefix(table.tab)}${cells}` : whole
    })
  }
  for (const tab of book.SheetNames) {
    for (const [r, row] of (book.Sheets[tab]?.['!data'] ?? []).entries()) {
      for (const cell of row ?? []) if (cell?.f) cell.f = inCells(cell.f, tab, r)
    }
  }
  // A list to choose from often has its name for such a column.
  for (const place of book.Workbook?.Names ?? []) place.Ref &&= inCells(place.Ref)
}
