// Finding values in rows and columns, and where cells stand.
import { type Area, ArrayBlock, type Block } from '../engine/blocks.ts'
import { lookupKey } from '../engine/lookup.ts'
import type { Operand, Run } from '../engine/run.ts'
import { type Content, contentValue, FormulaError, fail, looseOrder, type Value } from '../values.ts'
import { hasWildcards, wildcardTest } from './criteria.ts'
import { type Arguments, cellsOf, content, count, define, defineArray, type FunctionTable, isMany, truth } from './define.ts'
import { compileRegex } from './regex.ts'

/**
 * The place of the largest value up to the target ("down"), or of the smallest from it on ("up"), or -1. A number is
 * held only against numbers and a text against texts, so that headers are never found.
 */
export function approximateMatchIndex(values: readonly Content[], target: Value, direction: 'down' | 'up'): number {
  const sign = direction === 'down' ? 1 : -1
  let found = -1
  let best: Value = target
  values.forEach((value, place) => {
    if (value === null || value === '' || typeof value !== typeof target) return
    const known = value as Value
    if (looseOrder(known, target) * sign > 0 || (found >= 0 && looseOrder(known, best) * sign < 0)) return
    found = place
    best = known
  })
  return found
}

const inLine = (cells: Block) => (cells.height === 1 || cells.width === 1 ? cells.flat() : fail('#N/A'))

function searchLine(line: readonly Content[], test: (element: Content) => boolean, fromEnd: boolean): number {
  return fromEnd ? line.findLastIndex(test) : line.findIndex(test)
}

type Match = 'exact' | 'down' | 'up' | 'wildcards' | 'regex'

/** The place of a value in one row or column, or -1. */
function findPlace(wanted: Content, cells: Block, match: Match, run: Run, fromEnd = false): number {
  if (wanted instanceof FormulaError) throw wanted
  if (wanted === null) return -1
  if (match !== 'exact' || !cells.area) run.spend(cells.height * cells.width)
  if (match === 'regex' || (match === 'wildcards' && typeof wanted === 'string' && hasWildcards(wanted))) {
    if (typeof wanted !== 'string') return -1
    const pattern = match === 'regex' ? compileRegex(wanted) : undefined
    const test = pattern ? (text: string) => pattern.test(text) : wildcardTest(wanted)
    return searchLine(inLine(cells), (element) => typeof element === 'string' && test(element), fromEnd)
  }
  if (cells.height !== 1 && cells.width !== 1) return fail('#N/A')
  const exact = findExact(wanted, cells, run, fromEnd)
  if (exact >= 0 || match === 'exact' || match === 'wildcards') return exact
  if (cells.area && typeof wanted === 'number') return run.cells.findNearest(cells.area, wanted, match)
  return approximateMatchIndex(inLine(cells), wanted, match)
}

function findExact(wanted: Value, cells: Block, run: Run, fromEnd: boolean): number {
  if (cells.area) return run.cells.findExact(cells.area, wanted, fromEnd)
  const key = lookupKey(wanted)
  return searchLine(
    cells.flat(),
    (element) => element !== null && !(element instanceof FormulaError) && lookupKey(element) === key,
    fromEnd,
  )
}

const XMATCHES: Readonly<Record<number, Match>> = { 0: 'exact', [-1]: 'down', 1: 'up', 2: 'wildcards', 3: 'regex' }

function xmatch(args: Arguments, run: Run, modes: number): number {
  const match = XMATCHES[count(args, run, modes)] ?? fail('#VALUE!')
  return findPlace(content(args, run, 0), cellsOf(args, run, 1), match, run, count(args, run, modes + 1, 1) < 0)
}

function xlookup(args: Arguments, run: Run): Block {
  const place = xmatch(args, run, 4)
  if (place < 0) return args[3] ? args[3].block(run) : fail('#N/A')
  const [searched, results] = [cellsOf(args, run, 1), cellsOf(args, run, 2)]
  const isRow = searched.height === 1 && searched.width > 1
  if (isRow) return new ArrayBlock(Array.from({ length: results.height }, (_, r) => [results.at(r, place) ?? null]))
  return new ArrayBlock([place < results.height ? results.row(place) : [null]])
}

/** MATCH: 1 looks for the largest value up to the wanted one, -1 for the smallest from it on, 0 for the same. */
function match(args: Arguments, run: Run): number {
  const type = count(args, run, 2, 1)
  const place = findPlace(content(args, run, 0), cellsOf(args, run, 1), type === 0 ? 'wildcards' : type > 0 ? 'down' : 'up', run, type > 0)
  return place < 0 ? fail('#N/A') : place + 1
}

const column = (table: Block, c: number): Content[] => Array.from({ length: table.height }, (_, r) => table.at(r, c) ?? null)

/** One line of a table, as a range where the table is one. */
function line(table: Block, run: Run, isColumn: boolean): Block {
  const { area } = table
  if (!area) return new ArrayBlock(isColumn ? column(table, 0).map((element) => [element]) : [table.row(0)])
  return run.cells.range(isColumn ? { ...area, c2: area.c1 } : { ...area, r2: area.r1 })
}

function tableLookup(isColumn: boolean): (args: Arguments, run: Run) => Value {
  return (args, run) => {
    const table = args[1] && isMany(args[1], run) ? cellsOf(args, run, 1) : fail('#N/A')
    const offset = count(args, run, 2) - 1
    if (offset < 0) return fail('#VALUE!')
    const nearest = truth(args, run, 3, true)
    const place = findPlace(content(args, run, 0), line(table, run, isColumn), nearest ? 'down' : 'wildcards', run, nearest)
    if (offset >= (isColumn ? tableWidth(table) : tableHeight(table))) return fail('#REF!')
    if (place < 0) return fail('#N/A')
    return contentValue(isColumn ? table.at(place, offset) : table.at(offset, place))
  }
}

// A range may reach beyond the sheet's end, where all cells are blank.
const tableHeight = ({ area, height }: Size) => (area ? area.r2 - area.r1 + 1 : height)
const tableWidth = ({ area, width }: Size) => (area ? area.c2 - area.c1 + 1 : width)

function lookup(args: Arguments, run: Run): Value {
  const searched = cellsOf(args, run, 1)
  const isRow = searched.width > searched.height
  const place = findPlace(content(args, run, 0), line(searched, run, !isRow), 'down', run, true)
  if (place < 0) return fail('#N/A')
  if (args[2]) return contentValue(inLine(cellsOf(args, run, 2))[place])
  return contentValue(isRow ? searched.at(searched.height - 1, place) : searched.at(place, searched.width - 1))
}

function index(args: Arguments, run: Run): Block {
  const table = cellsOf(args, run, 0)
  const read = (at: number) => {
    const given = count(args, run, at)
    const raw = args[at]?.value(run)
    return given < 0 || (given === 0 && typeof raw === 'number' && raw !== 0) ? fail('#VALUE!') : given
  }
  let [r, c] = [read(1), read(2)]
  if (tableHeight(table) === 1 && args.length < 3) [r, c] = [1, r]
  if (r > tableHeight(table) || c > tableWidth(table)) return fail('#REF!')
  if (tableWidth(table) === 1 && !c) c = 1
  const rows = r ? [r - 1] : Array.from({ length: table.height }, (_, k) => k)
  const columns = c ? [c - 1] : Array.from({ length: table.width }, (_, k) => k)
  run.spend(rows.length * columns.length)
  return new ArrayBlock(rows.map((row) => columns.map((place) => table.at(row, place) ?? null)))
}

function areaOf(operand: Operand, run: Run): Area {
  const area = operand.area(run)
  if (area) return area
  operand.value(run)
  return fail('#VALUE!')
}

function place(args: Arguments, run: Run, own: 'r' | 'c', first: 'r1' | 'c1'): number {
  const [only] = args
  return only ? areaOf(only, run)[first] + 1 : run[own] + 1
}

const choose = (args: Arguments, run: Run) => {
  const at = count(args, run, 0)
  return at >= 1 ? (args[at] ?? fail('#VALUE!')) : fail('#VALUE!')
}

type Size = Pick<Block, 'area' | 'height' | 'width'>

function size(measure: (cells: Size) => number): (args: Arguments, run: Run) => number {
  return (args, run) => {
    const [only] = args
    if (!only) return fail('#VALUE!')
    return measure(only.many && !only.area(run) ? only.block(run) : { area: areaOf(only, run), height: 0, width: 0 })
  }
}

export const lookupFunctions: FunctionTable = {
  XLOOKUP: defineArray(
    'key, lookup range, result range, [if not found], [match], [search]',
    'Finds a key in one range and gives what stands at the same place in another.',
    xlookup,
  ),
  XMATCH: define('key, range, [match], [search]', 'The place of a value in a row or column.', (args, run) => {
    const found = xmatch(args, run, 2)
    return found < 0 ? fail('#N/A') : found + 1
  }),
  VLOOKUP: define(
    'key, table, column, [nearest]',
    'Finds a key in the first column of a table and gives a cell of its row.',
    tableLookup(true),
  ),
  HLOOKUP: define(
    'key, table, row, [nearest]',
    'Finds a key in the first row of a table and gives a cell of its column.',
    tableLookup(false),
  ),
  LOOKUP: define('key, sorted range, [result range]', 'Finds the nearest value in a sorted range.', lookup),
  MATCH: define('key, range, [type]', 'The place of a value in a row or column; 0 as type wants the same value.', match),
  INDEX: defineArray('range, row, [column]', 'The cell at a row and column of a range.', index),
  CHOOSE: defineArray(
    'number, value1, [value2], …',
    'The value at a place in a list.',
    (args, run) => choose(args, run).block(run),
    (args, run) => choose(args, run).value(run),
  ),
  ROW: define('[cell]', 'The number of a row.', (args, run) => place(args, run, 'r', 'r1')),
  COLUMN: define('[cell]', 'The number of a column.', (args, run) => place(args, run, 'c', 'c1')),
  ROWS: define('range', 'How many rows a range has.', size(tableHeight)),
  COLUMNS: define('range', 'How many columns a range has.', size(tableWidth)),
}
