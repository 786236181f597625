// Keeps formulas pointing at the right cells: when they are copied, and when rows or columns move under them.
import { MAX_COLUMNS, MAX_ROWS, type Rect } from '../address.ts'
import type { NamedRanges, Sheet, SheetBody } from '../body.ts'
import { type FormulaNode, parseFormula, parseNamedReference, type RangeNode, type RefNode } from './parse.ts'
import { printFormula } from './print.ts'

/** Old index to new index; undefined when the row or column is gone. */
export interface IndexMap {
  (index: number): number | undefined
  /** They only change places: none is gone, none is new. */
  isMove?: true
  /** The first and the last of the lines of a range, where these are known one by one. */
  boundsOf?: (from: number, to: number) => readonly [number, number] | null
}
type MoveReference = (node: RefNode | RangeNode) => RefNode | RangeNode | undefined

const LOST: FormulaNode = { kind: 'err', code: '#REF!' }

function moveReferences(node: FormulaNode, move: MoveReference): FormulaNode {
  switch (node.kind) {
    case 'ref':
    case 'range':
      return move(node) ?? LOST
    case 'unary':
      return { ...node, operand: moveReferences(node.operand, move) }
    case 'infix':
      return { ...node, left: moveReferences(node.left, move), right: moveReferences(node.right, move) }
    case 'call':
      return { ...node, args: node.args.map((arg) => moveReferences(arg, move)) }
    default:
      return node
  }
}

function rewrite(text: string, move: MoveReference): string {
  const sign = /^\s*=/.exec(text)?.[0] ?? ''
  const tree = parseFormula(text.slice(sign.length))
  return tree ? sign + printFormula(moveReferences(tree, move)) : text
}

/** A formula copied so many rows down and columns right: what is not marked absolute moves along. */
export function shiftFormulaRefs(text: string, rows: number, columns: number): string {
  if (!rows && !columns) return text
  return rewrite(text, (node) => shiftReference(node, rows, columns))
}

function shiftReference(node: RefNode | RangeNode, rows: number, columns: number): RefNode | RangeNode | undefined {
  const down = (r: number, absolute: boolean) => (absolute ? r : r + rows)
  const right = (c: number, absolute: boolean) => (absolute ? c : c + columns)
  if (node.kind === 'ref') {
    const moved = { ...node, r: down(node.r, node.absR), c: right(node.c, node.absC) }
    return moved.r < 0 || moved.c < 0 ? undefined : moved
  }
  const moved = {
    ...node,
    r1: down(node.r1, node.absR1),
    c1: right(node.c1, node.absC1),
    r2: down(node.r2, node.absR2),
    c2: right(node.c2, node.absC2),
  }
  return Math.min(moved.r1, moved.c1, moved.r2, moved.c2) < 0 ? undefined : moved
}

/** The first and last row of each range of several rows that a formula reads, as totals do; with a column only those that lie across it. */
export function rangesOfRows(text: string, column?: number): (readonly [number, number])[] {
  const found: (readonly [number, number])[] = []
  if (text.includes(':') && text.trimStart().startsWith('='))
    rewrite(text, (node) => {
      const isAcross = node.kind === 'range' && (column === undefined || (node.c1 <= column && node.c2 >= column))
      if (isAcross && node.r1 !== node.r2) found.push([node.r1, node.r2])
      return node
    })
  return found
}

export function readsRow(text: string, r: number): boolean {
  let isRead = false
  rewrite(text, (node) => {
    isRead ||= node.kind === 'ref' && node.sheet === undefined && node.r === r
    return node
  })
  return isRead
}

/** Whether a formula names some of these rows for good, as "J$2:K$4" does, in one of the columns. */
export function pinsRows(text: string, { r0, r1 }: { r0: number; r1: number }, columns: readonly number[]): boolean {
  let isPinned = false
  if (text.includes('$') && text.trimStart().startsWith('='))
    rewrite(text, (node) => {
      const { r1: from, c1, r2: to, c2 } = node.kind === 'range' ? node : { r1: node.r, c1: node.c, r2: node.r, c2: node.c }
      const isFixed = node.kind === 'range' ? node.absR1 && node.absR2 : node.absR
      const isPart = from <= r1 && to >= r0 && !(from <= r0 && to >= r1)
      isPinned ||= isFixed && isPart && node.sheet === undefined && columns.some((c) => c >= c1 && c <= c2)
      return node
    })
  return isPinned
}

export const readsManyRows = (text: string): boolean => rangesOfRows(text).length > 0

/**
 * A formula whose row was sorted so many rows down among others. It goes on reading its own row and those beside it; cells outside the
 * sorted rows, and ranges over all of them, have not moved.
 */
export const moveSortedFormula = (text: string, distance: number, { r0, r1 }: { r0: number; r1: number }): string =>
  rewrite(text, (node) => {
    const [first, last] = node.kind === 'ref' ? [node.r, node.r] : [node.r1, node.r2]
    if (node.sheet !== undefined || last < r0 || first > r1 || (first <= r0 && last >= r1)) return node
    return shiftReference(node, distance, 0)
  })

/**
 * A total below or above rows that are about to be sorted. Where it leaves out empty cells at their ends, amounts may come to stand there, so
 * from now on it reads all of them.
 */
export function readAllSorted(text: string, { r0, r1 }: { r0: number; r1: number }, isEmpty: (r: number, c: number) => boolean): string {
  const areEmpty = (from: number, to: number, { c1, c2 }: RangeNode) => {
    for (let r = from; r <= to; r++) for (let c = Math.min(c1, c2); c <= Math.max(c1, c2); c++) if (!isEmpty(r, c)) return false
    return true
  }
  let hasGrown = false
  const grown = rewrite(text, (node) => {
    if (node.kind !== 'range' || node.sheet !== undefined || node.r2 < r0 || node.r1 > r1) return node
    const first = node.r1 > r0 && areEmpty(r0, node.r1 - 1, node) ? r0 : node.r1
    const last = node.r2 < r1 && areEmpty(node.r2 + 1, r1, node) ? r1 : node.r2
    hasGrown ||= first !== node.r1 || last !== node.r2
    return { ...node, r1: first, r2: last }
  })
  return hasGrown ? grown : text
}

/** The new place of a bound, or of the next index towards the other bound that is still there. */
function mapBound(from: number, to: number, map: IndexMap): number | undefined {
  const step = from <= to ? 1 : -1
  for (let index = from; index !== to + step; index += step) {
    const mapped = map(index)
    if (mapped !== undefined) return mapped
  }
  return undefined
}

/** Where lines that stood together do so again once all have changed places; null when they no longer do. */
export function movedTogether(from: number, to: number, map: IndexMap): readonly [number, number] | null {
  let [least, most] = [Number.POSITIVE_INFINITY, -1]
  for (let index = from; index <= to; index++) {
    const mapped = map(index) ?? index
    least = Math.min(least, mapped)
    most = Math.max(most, mapped)
  }
  return most - least === to - from ? [least, most] : null
}

/** A total goes on counting all its lines when the last of them is now the first. */
const mapBounds = (from: number, to: number, map: IndexMap): readonly [number | undefined, number | undefined] =>
  map.boundsOf?.(from, to) || (map.isMove && movedTogether(from, to, map)) || [mapBound(from, to, map), mapBound(to, from, map)]

function mapReference(node: RefNode | RangeNode, rows: IndexMap, columns: IndexMap): RefNode | RangeNode | undefined {
  if (node.kind === 'ref') {
    const [r, c] = [rows(node.r), columns(node.c)]
    return r === undefined || c === undefined ? undefined : { ...node, r, c }
  }
  // A whole column stays one, also with the rows that are put above its first.
  const isWholeColumn = node.r1 === 0 && node.r2 >= MAX_ROWS - 1
  const isWholeRow = node.c1 === 0 && node.c2 >= MAX_COLUMNS - 1
  const [r1, r2] = isWholeColumn ? [node.r1, node.r2] : mapBounds(node.r1, node.r2, rows)
  const [c1, c2] = isWholeRow ? [node.c1, node.c2] : mapBounds(node.c1, node.c2, columns)
  if (r1 === undefined || r2 === undefined || c1 === undefined || c2 === undefined) return undefined
  return { ...node, r1, c1, r2, c2 }
}

const sameName = (one: string | undefined, other: string | undefined) => one?.toLowerCase() === other?.toLowerCase()

/**
 * A formula of the tab whose rows or columns moved. With the tab's name, references that name it move too;
 * without, every reference with a sheet prefix stays.
 */
export const remapFormulaRefs = (text: string, rows: IndexMap, columns: IndexMap, tab?: string): string =>
  rewrite(text, (node) =>
    node.sheet === undefined || (tab !== undefined && sameName(node.sheet, tab)) ? mapReference(node, rows, columns) : node,
  )

/** A formula of another tab: only references that name the changed tab move. */
const remapForeignRefs = (text: string, rows: IndexMap, columns: IndexMap, tab: string): string =>
  mentions(text, tab) ? rewrite(text, (node) => (sameName(node.sheet, tab) ? mapReference(node, rows, columns) : node)) : text

const mentions = (text: string, tab: string) => text.includes('!') && text.toLowerCase().includes(tab.toLowerCase().replaceAll("'", "''"))

function rewriteFormulas(sheet: Sheet, change: (text: string, r: number, c: number) => string): Sheet {
  const rows = sheet.rows.map((row, r) => {
    let changed: string[] | undefined
    for (let c = 0; c < row.length; c++) {
      const text = row[c] ?? ''
      if (!text.trimStart().startsWith('=')) continue
      const after = change(text, r, c)
      if (after === text) continue
      changed ??= row.slice()
      changed[c] = after
    }
    return changed ?? row
  })
  return rows.some((row, r) => row !== sheet.rows[r]) ? { ...sheet, rows } : sheet
}

/** A name without a sheet means the sheet of the formula that uses it, so it is known only when there is one sheet. */
function remapNames(names: NamedRanges, rows: IndexMap, columns: IndexMap, tab: string, onlyTab: boolean): NamedRanges {
  const entries = Object.entries(names).map(([name, text]): [string, string] => {
    const node = parseNamedReference(text)
    if (!node || !(node.sheet === undefined ? onlyTab : sameName(node.sheet, tab))) return [name, text]
    const moved = mapReference(node, rows, columns)
    return [name, moved ? printFormula(moved) : '#REF!']
  })
  return Object.fromEntries(entries)
}

/**
 * All formulas and named ranges of a workbook after rows or columns of one tab moved.
 * The tab's own rows must already stand in their new places.
 */
export function remapWorkbookRefs(body: SheetBody, changed: number, rows: IndexMap, columns: IndexMap): SheetBody {
  const tab = body.sheets[changed]?.name ?? ''
  const sheets = body.sheets.map((sheet, index) =>
    rewriteFormulas(sheet, (text) =>
      index === changed ? remapFormulaRefs(text, rows, columns, tab) : remapForeignRefs(text, rows, columns, tab),
    ),
  )
  return body.names ? { ...body, sheets, names: remapNames(body.names, rows, columns, tab, sheets.length === 1) } : { ...body, sheets }
}

interface AddedLines {
  tab: number
  kind: 'row' | 'col'
  at: number
  many: number
}
/**
 * A line that was just put between a total and the last one it reads belongs to what it counts, and so it does wherever else exactly these
 * cells are read. `=B2/SUM(B2:B9)` in C2 is no total: a column that is put before it has nothing to do with B.
 */
export function readAddedLines(body: SheetBody, { tab, kind, at, many }: AddedLines): SheetBody {
  const sheet = body.sheets[tab]
  if (!sheet) return body
  const isOfTab = ({ sheet: name }: RangeNode, home: number) => (name === undefined ? home === tab : sameName(name, sheet.name))
  // "F$2:F2" is the first of those that grow from row to row, and none across columns.
  const endsHere = ({ r1, c1, r2, c2, absR1, absC1, absR2, absC2 }: RangeNode) =>
    kind === 'row'
      ? r2 === at - 1 && (r1 < r2 || (c1 === c2 && absC1 === absC2))
      : c2 === at - 1 && (c1 < c2 || (r1 === r2 && absR1 === absR2))
  const cellsOf = ({ r1, c1, r2, c2 }: RangeNode) => [r1, c1, r2, c2].join()
  const change = (text: string, home: number, to: (node: RangeNode) => RangeNode) =>
    text.includes(':') && (kind === 'col' || text.includes(String(at)))
      ? rewrite(text, (node) => (node.kind === 'range' && endsHere(node) && isOfTab(node, home) ? to(node) : node))
      : text
  const counted = new Set<string>()
  const besideIt = kind === 'row' ? (sheet.rows[at + many] ?? []) : sheet.rows.map((row) => row[at + many] ?? '')
  for (const text of besideIt)
    if (text.trimStart().startsWith('='))
      change(text, tab, (node) => {
        counted.add(cellsOf(node))
        return node
      })
  if (!counted.size) return body
  /** A balance beside the last amount, "=SUM(B$2:B9)" in row 9, ends with its own line. */
  const isBalance = (node: RangeNode, r: number, c: number) => (kind === 'row' ? r === at - 1 && !node.absR2 : c === at - 1 && !node.absC2)
  const linesOf = ({ r1, c1, r2, c2 }: RangeNode) => (kind === 'row' ? r2 - r1 : c2 - c1)
  const sheets = body.sheets.map((one, home) =>
    rewriteFormulas(one, (text, r, c) => {
      const stays = (node: RangeNode) => home === tab && isBalance(node, r, c)
      const lengths = new Set<number>()
      change(text, home, (node) => {
        if (counted.has(cellsOf(node)) && !stays(node)) lengths.add(linesOf(node))
        return node
      })
      if (!lengths.size) return text
      // SUMIFS and SUMPRODUCT read one range beside another: they grow together, or not at all.
      let isEven = true
      const grown = rewrite(text, (node) => {
        if (node.kind !== 'range' || !lengths.has(linesOf(node)) || stays(node)) return node
        isEven &&= endsHere(node) && isOfTab(node, home)
        return kind === 'row' ? { ...node, r2: node.r2 + many } : { ...node, c2: node.c2 + many }
      })
      return isEven ? grown : text
    }),
  )
  return { ...body, sheets }
}

export interface CellMove {
  from: Rect & { tab: number }
  to: { tab: number; r: number; c: number }
}

/** All formulas and named ranges after cells were taken to another place, where they must already stand: what names them follows. */
export function moveWorkbookRefs(body: SheetBody, { from, to }: CellMove): SheetBody {
  const [rows, columns] = [to.r - from.r1, to.c - from.c1]
  const hasMoved = (tab: number, r: number, c: number) =>
    tab === to.tab && r >= to.r && r <= from.r2 + rows && c >= to.c && c <= from.c2 + columns
  const names = body.sheets.map(({ name }) => name)
  /** `home` is where a reference without a tab pointed to, `now` where it stands. */
  const follow = (node: RefNode | RangeNode, home: number, now: number): RefNode | RangeNode => {
    const tab = node.sheet === undefined ? home : names.findIndex((name) => sameName(name, node.sheet))
    const corners = node.kind === 'ref' ? { r1: node.r, c1: node.c, r2: node.r, c2: node.c } : node
    const isTaken = tab === from.tab && corners.r1 >= from.r1 && corners.r2 <= from.r2 && corners.c1 >= from.c1 && corners.c2 <= from.c2
    const target = isTaken ? to.tab : tab
    const moved = isTaken
      ? (mapReference(
          node,
          (r) => r + rows,
          (c) => c + columns,
        ) ?? node)
      : node
    const { sheet, ...plain } = moved
    if (target === now && (sheet === undefined || isTaken)) return plain
    return sheet === undefined || isTaken ? { ...moved, sheet: names[target] ?? '' } : moved
  }
  const sheets = body.sheets.map((sheet, tab) =>
    rewriteFormulas(sheet, (text, r, c) => {
      const home = hasMoved(tab, r, c) ? from.tab : tab
      return home !== tab || tab === from.tab || text.includes('!') ? rewrite(text, (node) => follow(node, home, tab)) : text
    }),
  )
  if (!body.names) return { ...body, sheets }
  const named = Object.entries(body.names).map(([name, text]): [string, string] => {
    const node = parseNamedReference(text)
    if (!node || (node.sheet === undefined && sheets.length > 1)) return [name, text]
    return [name, printFormula(follow(node, from.tab, node.sheet === undefined ? from.tab : -1))]
  })
  return { ...body, sheets, names: Object.fromEntries(named) }
}

/** All formulas and named ranges after a tab got another name. */
export function renameInFormulas(body: SheetBody, from: string, to: string): SheetBody {
  const rename: MoveReference = (node) => (sameName(node.sheet, from) ? { ...node, sheet: to } : node)
  const sheets = body.sheets.map((sheet) => rewriteFormulas(sheet, (text) => (mentions(text, from) ? rewrite(text, rename) : text)))
  if (!body.names) return { ...body, sheets }
  const names = Object.entries(body.names).map(([name, text]): [string, string] => {
    const node = parseNamedReference(text)
    return [name, node && sameName(node.sheet, from) ? printFormula({ ...node, sheet: to }) : text]
  })
  return { ...body, sheets, names: Object.fromEntries(names) }
}
