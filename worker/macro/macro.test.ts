/*
 * Runs short scripts against one small sheet and compares the cells and logged lines they leave,
 * or the reason they fail with. The cases share one engine, but each run has its own runtime and
 * gets the cells as JSON, so no script can change what the next one sees.
 */
import { expect, it } from 'vitest'
import { macroEngine } from './run.ts'

const run = await macroEngine()
/**
 * The last row is one cell short: reading there gives an empty text, and a sheet that grows to
 * four columns fills it up to 'Banana,,,'.
 */
const cells = { columns: ['Name', 'B'], rows: [['Éclair', '2'], ['apple', '10'], ['Banana']] }

/** What the script leaves of the cells, and what it said. */
function after(code: string, { columns, rows } = cells as { columns: string[]; rows: string[][] }) {
  const logs: string[] = []
  return { ...run({ code, columns, rows }, (line) => logs.push(line)), logs }
}

// After the name and the script come the expected columns, rows and logged lines. An undefined
// falls back to the default of the parameter: columns or rows as they were.
it.each([
  ['grows to hold a value', 'sheet.setValue(3, 3, 7)', ['Name', 'B', 'C', 'D'], ['Éclair,2,,', 'apple,10,,', 'Banana,,,', ',,,7'], []],
  ['passes over negative places', 'sheet.setValue(-1, 0, 7); sheet.setValue(0, -1, 7)', undefined, undefined, []],
  [
    'runs main after the statements',
    'const word = "x"; function main(s) { s.setColumnName(1, word); s.setColumnName(9, word) }',
    ['Name', 'x'],
    undefined,
    [],
  ],
  [
    'waits for a main that waits',
    'const main = async (s) => { await null; s.setValue(0, 0, "later") }',
    undefined,
    ['later,2', 'apple,10', 'Banana'],
    [],
  ],
  ['adds a row no wider than the columns', 'sheet.addRow([1, null, 3])', undefined, ['Éclair,2', 'apple,10', 'Banana', '1,'], []],
  ['adds columns', 'sheet.addColumn("Sum"); sheet.addColumn()', ['Name', 'B', 'Sum', 'D'], ['Éclair,2,,', 'apple,10,,', 'Banana,,,'], []],
  [
    'writes a block and leaves out missing rows of it',
    'sheet.setRange(0, 1, [[null], undefined, ["x"]])',
    undefined,
    ['Éclair,', 'apple,10', 'Banana,x'],
    [],
  ],
  ['clears the cells only', 'sheet.clear()', undefined, [',', ',', ''], []],
  [
    'reads, also outside',
    'sheet.log(sheet.getColumn(1), sheet.getRange(1, 1, 3, 2), sheet.getValue(9, 9) === "", sheet.columnName(1), sheet.rowCount(), 7)',
    undefined,
    undefined,
    ['["2","10",""] [["10",""],["",""],["",""]] true B 3 7'],
  ],
  [
    'has British figures, days and order',
    'sheet.log((12345.678).toLocaleString(), new Date(2026, 6, 3).toLocaleDateString(), sheet.getColumn(0).sort((a, b) => a.localeCompare(b)))',
    undefined,
    undefined,
    ['12,345.678 03/07/2026 ["apple","Banana","Éclair"]'],
  ],
])('%s', (_, code, columns = cells.columns, rows = cells.rows.map(String), logs) => {
  const result = after(code)
  // Joined by commas, a missing cell still differs from an empty one: 'Banana' against 'Banana,'.
  expect({ ...result, rows: result.rows.map(String) }).toEqual({ columns, rows, logs })
})

// The reason need only be part of the message. The repeated text would take 300,000,000 bytes,
// more than the 268,435,456 an engine may hold.
it.each([
  ['sheet.log("here"); throw new Error("No total")', 'No total'],
  ['throw {}', 'Macro failed'],
  ['async function main() { throw new Error("Late") }', 'Late'],
  ['const a = 1\nconst b = ;', "Line 2 cannot be read: unexpected token in expression: ';'."],
  ['"x".repeat(3e8)', 'The macro needs too much memory.'],
  ['undeclared = 1', "'undeclared' is not defined"],
  // The way by which a script leaves a context that shares its objects with the process.
  ['sheet.log.constructor("return pro" + "cess")()', "'process' is not defined"],
])('%s fails with a reason', (code, reason) => {
  expect(() => after(code)).toThrow(reason)
})
