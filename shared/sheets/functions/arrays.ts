// Functions that give whole arrays, which fill the cells around when they stand alone in a formula.
import { ArrayBlock, type Block, buildBlock, checkArraySize } from '../engine/blocks.ts'
import type { Lambda, Run } from '../engine/run.ts'
import { type Content, contentValue, displayText, FormulaError, fail, failWith, order, toBoolean, toText, type Value } from '../values.ts'
import { type Arguments, block, count, define, defineArray, type FunctionTable, isMany, number, text, truth } from './define.ts'

const lambdaAt = (args: Arguments, run: Run, at: number): Lambda => args[at]?.lambda(run) ?? failWith('The last argument must be a LAMBDA.')

function map(args: Arguments, run: Run): Block {
  const lambda = lambdaAt(args, run, args.length - 1)
  const arrays = args.slice(0, -1).map((_, at) => block(args, run, at))
  const first = arrays[0] ?? fail('#VALUE!')
  return buildBlock(first.height, first.width, (r, c) =>
    lambda.element(
      run,
      arrays.map((array) => array.at(r, c) ?? ''),
    ),
  )
}

/** Walks an array with a value that each element changes. */
function accumulate(args: Arguments, run: Run, visit: (value: Content) => void): Content {
  const lambda = lambdaAt(args, run, 2)
  let value: Content = args[0]?.value(run) ?? ''
  block(args, run, 1).each((element) => {
    value = lambda.element(run, [value, element])
    visit(value)
  })
  return value
}

function scan(args: Arguments, run: Run): Block {
  const values: Content[] = []
  accumulate(args, run, (value) => void values.push(value))
  const { height, width } = block(args, run, 1)
  return buildBlock(height, width, (r, c) => values[r * width + c] ?? null)
}

const size = (args: Arguments, run: Run, at: number, absent: number) => Math.max(0, count(args, run, at, absent))

function makeArray(args: Arguments, run: Run): Block {
  const lambda = lambdaAt(args, run, 2)
  return buildBlock(size(args, run, 0, 0), size(args, run, 1, 0), (r, c) => lambda.element(run, [r + 1, c + 1]))
}

function sequence(args: Arguments, run: Run): Block {
  const height = size(args, run, 0, 1)
  const width = Math.max(1, count(args, run, 1, 1))
  const [start, step] = [number(args, run, 2, 1), number(args, run, 3, 1)]
  checkArraySize(height, width)
  run.spend(height * width * 3)
  return buildBlock(height, width, (r, c) => start + (r * width + c) * step)
}

/** Between elements no text has it, so that joined rows are equal only when all elements are. */
const SEPARATOR = '\u0000'

const turned = (array: Block): Block => buildBlock(array.width, array.height, (r, c) => array.at(c, r) ?? null)

/** Works on columns as on rows where the argument at a place asks for it. */
function byRows(args: Arguments, run: Run, at: number, change: (rows: Content[][]) => Content[][]): Block {
  const array = block(args, run, 0)
  const byColumn = truth(args, run, at)
  const changed = new ArrayBlock(change((byColumn ? turned(array) : array).rows()))
  return byColumn ? turned(changed) : changed
}

function unique(args: Arguments, run: Run): Block {
  const seen = new Set<string>()
  return byRows(args, run, 1, (rows) =>
    rows.filter((row) => {
      const key = row.map(displayText).join(SEPARATOR)
      return !seen.has(key) && seen.add(key)
    }),
  )
}

function sort(args: Arguments, run: Run): Block {
  const column = Math.max(1, count(args, run, 1, 1)) - 1
  const sign = truth(args, run, 2, true) ? 1 : -1
  return byRows(args, run, 3, (rows) => {
    run.spend(rows.length * 20)
    const keyed: { row: Content[]; key: Value }[] = []
    const blank: Content[][] = []
    const failed: Content[][] = []
    for (const row of rows) {
      const element = row[column] ?? ''
      if (element instanceof FormulaError) failed.push(row)
      else if (element === '') blank.push(row)
      else keyed.push({ row, key: contentValue(element) })
    }
    // Rows without a value to sort by stand at the end, whichever way the others run.
    return [...keyed.sort((a, b) => order(a.key, b.key) * sign).map(({ row }) => row), ...blank, ...failed]
  })
}

function filter(args: Arguments, run: Run): Block {
  const [array, include] = [block(args, run, 0), block(args, run, 1)]
  const rows: Content[][] = []
  for (let r = 0; r < array.height; r++) {
    const keep = include.at(r, 0)
    if (keep !== undefined && toBoolean(contentValue(keep))) rows.push(array.row(r))
  }
  return !rows.length && args[2] ? args[2].block(run) : new ArrayBlock(rows)
}

const blocks = (args: Arguments, run: Run): Block[] => args.map((_, at) => block(args, run, at))
const most = (sizes: number[]) => Math.max(0, ...sizes)

function stackRows(args: Arguments, run: Run): Block {
  const all = blocks(args, run)
  const width = most(all.map((array) => array.width))
  checkArraySize(
    all.reduce((height, array) => height + array.height, 0),
    width,
  )
  return new ArrayBlock(all.flatMap((array) => array.rows().map((row) => [...row, ...new Array<Content>(width - row.length).fill('')])))
}

function stackColumns(args: Arguments, run: Run): Block {
  const all = blocks(args, run)
  return new ArrayBlock(
    Array.from({ length: most(all.map((array) => array.height)) }, (_, r) =>
      all.flatMap((array) => Array.from({ length: array.width }, (_, c) => array.at(r, c) ?? '')),
    ),
  )
}

/** All elements in reading order, or column by column; blanks and errors may be left out. */
function flatten(args: Arguments, run: Run): Content[] {
  const array = block(args, run, 0)
  const skipped = count(args, run, 1)
  const byColumn = truth(args, run, 2)
  const elements = byColumn ? Array.from({ length: array.width }, (_, c) => array.rows().map((row) => row[c] ?? null)).flat() : array.flat()
  return elements.filter((element) => !(skipped & 1 && element === null) && !(skipped & 2 && element instanceof FormulaError))
}

/** From the start for a positive count, from the end for a negative one. */
const take = <Item>(list: Item[], n: number) => (n >= 0 ? list.slice(0, n) : list.slice(n))
const drop = <Item>(list: Item[], n: number) => (n >= 0 ? list.slice(n) : list.slice(0, n))

const cut = (part: typeof take) => (args: Arguments, run: Run) => {
  const rows = part(block(args, run, 0).rows(), count(args, run, 1))
  return new ArrayBlock(args[2] ? rows.map((row) => part(row, count(args, run, 2))).filter((row) => row.length) : rows)
}

/** The delimiters of an argument; a blank one is none. */
function delimiters(args: Arguments, run: Run, at: number): string[] {
  const operand = args[at]
  if (!operand) return []
  const all = isMany(operand, run)
    ? block(args, run, at)
        .flat()
        .map((element) => toText(contentValue(element)))
    : [toText(operand.value(run))]
  return all.filter((delimiter) => delimiter !== '')
}

function split(given: string, by: readonly string[], anyCase: boolean): string[] {
  if (!by.length) return [given]
  const [searched, wanted] = anyCase ? [given.toLowerCase(), by.map((delimiter) => delimiter.toLowerCase())] : [given, by]
  const parts: string[] = []
  let from = 0
  for (let at = 0; at < given.length; ) {
    const found = wanted.find((delimiter) => searched.startsWith(delimiter, at))
    if (found === undefined) at += 1
    else {
      parts.push(given.slice(from, at))
      from = at += found.length
    }
  }
  return [...parts, given.slice(from)]
}

function textSplit(args: Arguments, run: Run): Block {
  const given = text(args, run, 0)
  const [columns, rows] = [delimiters(args, run, 1), delimiters(args, run, 2)]
  const [skipBlank, anyCase] = [truth(args, run, 3), truth(args, run, 4)]
  run.spend(given.length * (columns.length + rows.length + 1))
  const keep = (part: string) => !skipBlank || part !== ''
  const table: Value[][] = split(given, rows, anyCase)
    .filter(keep)
    .map((line) => split(line, columns.length ? columns : [','], anyCase).filter(keep))
  const pad = args[5]?.value(run)
  if (pad === undefined) return new ArrayBlock(table)
  const width = most(table.map((line) => line.length))
  return new ArrayBlock(table.map((line) => [...line, ...new Array<Value>(width - line.length).fill(pad)]))
}

export const arrayFunctions: FunctionTable = {
  MAP: defineArray('array1, …, lambda', 'Applies a LAMBDA to each element.', map),
  REDUCE: define('start, array, lambda', 'Walks an array with a LAMBDA of result so far and element.', (args, run) =>
    contentValue(accumulate(args, run, () => {})),
  ),
  SCAN: defineArray('start, array, lambda', 'Like REDUCE, with the result after each element.', scan),
  MAKEARRAY: defineArray('rows, columns, lambda', 'An array made by a LAMBDA of row and column.', makeArray),
  SEQUENCE: defineArray('rows, [columns], [start], [step]', 'Numbers in a row.', sequence),
  TRANSPOSE: defineArray('array', 'Turns rows into columns.', (args, run) => turned(block(args, run, 0))),
  UNIQUE: defineArray('array, [by column]', 'Each different row once.', unique),
  SORT: defineArray('array, [column], [ascending], [by column]', 'Rows sorted by a column.', sort),
  FILTER: defineArray('array, include, [if none]', 'The rows whose condition holds.', filter, (args, run) => {
    const rows = filter(args, run)
    return rows.height ? contentValue(rows.at(0, 0)) : fail('#N/A')
  }),
  VSTACK: defineArray('array1, [array2], …', 'Arrays one below the other.', stackRows),
  HSTACK: defineArray('array1, [array2], …', 'Arrays side by side.', stackColumns),
  TOROW: defineArray('array, [leave out], [by column]', 'All elements in one row.', (args, run) => new ArrayBlock([flatten(args, run)])),
  TOCOL: defineArray(
    'array, [leave out], [by column]',
    'All elements in one column.',
    (args, run) => new ArrayBlock(flatten(args, run).map((element) => [element])),
  ),
  TAKE: defineArray('array, rows, [columns]', 'The first rows, or the last for a negative number.', cut(take)),
  DROP: defineArray('array, rows, [columns]', 'All but the first rows, or the last for a negative number.', cut(drop)),
  TEXTSPLIT: defineArray(
    'text, [column delimiter], [row delimiter], [skip blank], [any case], [fill with]',
    'Cuts a text into cells.',
    textSplit,
  ),
}
