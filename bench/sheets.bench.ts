// Recomputing sheets, beside a comparable engine that does the same in the same run.
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { initSync, Model } from '@ironcalc/wasm'
import { columnLetters } from '../shared/sheets/address.ts'
import type { Sheet, SheetBody } from '../shared/sheets/body.ts'
import { Calculator } from '../shared/sheets/engine/calculator.ts'
import { remapWorkbookRefs } from '../shared/sheets/language/rewrite.ts'
import { median, type Row } from './row.ts'

export const title = 'Sheets'

const TIMES = 7
const PEER = '@ironcalc/wasm'

const bodyOf = (rows: string[][]): SheetBody => {
  const columns = Array.from({ length: rows[0]?.length ?? 0 }, (_, c) => columnLetters(c))
  return { version: 2, activeSheet: 0, sheets: [{ id: 'a', name: 'Sheet1', columns, rows }] }
}
const sheetOf = (body: SheetBody): Sheet => body.sheets[0] ?? { id: '', name: '', columns: [], rows: [] }

function withCell(body: SheetBody, r: number, c: number, text: string): SheetBody {
  const sheet = sheetOf(body)
  const rows = sheet.rows.with(r, (sheet.rows[r] ?? []).with(c, text))
  return { ...body, sheets: [{ ...sheet, rows }] }
}

function peerModel(rows: readonly string[][]): Model {
  const model = new Model('bench', 'en', 'UTC', 'en')
  model.pauseEvaluation()
  rows.forEach((row, r) => {
    row.forEach((text, c) => {
      if (text) model.setUserInput(0, r + 1, c + 1, text)
    })
  })
  model.resumeEvaluation()
  model.evaluate()
  return model
}

/** One cell typed again and again; `check` is a cell that must follow. */
async function change(rows: string[][], r: number, c: number, check: [number, number]) {
  let body = bodyOf(rows)
  const calculator = new Calculator(body)
  calculator.compute()
  let typed = 1
  const value = await median(TIMES, () => {
    typed += 1
    body = withCell(body, r, c, String(typed))
    calculator.update(body)
    calculator.compute()
  })
  const model = peerModel(rows)
  const peer = await median(3, () => model.setUserInput(0, r + 1, c + 1, String(typed)))
  const [ours, theirs] = [calculator.text(0, ...check), model.getFormattedCellValue(0, check[0] + 1, check[1] + 1)]
  if (Number(ours) !== Number(theirs.replaceAll(',', ''))) throw new Error(`Different results: ${ours} and ${theirs}`)
  model.free()
  return { value, unit: 'ms', peer: { name: PEER, value: peer } }
}

const column = (count: number, text: (row: number) => string[]) => Array.from({ length: count }, (_, r) => text(r + 1))

const fan = (count: number) => column(count, (row) => [row === 1 ? '1' : '', `=$A$1*2+${row}`])
const chain = (count: number) => column(count, (row) => [row === 1 ? '1' : `=A${row - 1}+1`])
const lookups = column(10_000, (row) => [
  `name ${(row * 7919) % 10_000}`,
  String(row),
  `=XLOOKUP("name ${row - 1}", $A$1:$A$10000, $B$1:$B$10000)`,
])
const ledger = column(10_000, (row) => [
  `Item ${row}`,
  String(row % 17),
  String((row % 23) + 0.5),
  `=B${row}*C${row}`,
  `=D${row}*1.2`,
  row === 1 ? '=E1' : `=F${row - 1}+E${row}`,
])
const runningSums = column(20_000, (row) => [String(row), `=SUM($A$1:A${row})`])

async function build(rows: string[][], peer: boolean): Promise<Pick<Row, 'value' | 'peer'>> {
  const body = bodyOf(rows)
  const value = await median(TIMES, () => new Calculator(body).compute())
  if (!peer) return { value }
  return { value, peer: { name: PEER, value: await median(1, () => peerModel(rows).free()) } }
}

export async function run(): Promise<Row[]> {
  const wasm = createRequire(import.meta.url).resolve('@ironcalc/wasm/wasm_bg.wasm')
  initSync({ module: readFileSync(wasm) })
  const small = await change(
    column(10_000, (row) => [String(row), `=A${row}*2`]),
    5000,
    0,
    [5000, 1],
  )
  const large = await change(
    column(100_000, (row) => [String(row), `=A${row}*2`]),
    5000,
    0,
    [5000, 1],
  )
  const long = bodyOf(ledger.concat(ledger, ledger).slice(0, 25_000))
  const opened = bodyOf(column(100_000, (row) => [String(row), `=A${row}*2`]))
  return [
    { name: 'One change above 100,000 dependants', target: 150, ...(await change(fan(100_000), 0, 0, [99_999, 1])) },
    { name: 'One change below a chain of 100,000 cells', target: 150, ...(await change(chain(100_000), 0, 0, [99_999, 0])) },
    { name: 'One change with one dependant among 10,000 formulas', ...small },
    { name: 'The same among 100,000 formulas', ...large },
    { name: '10,000 exact lookups in 10,000 rows, built', unit: 'ms', target: 100, ...(await build(lookups, false)) },
    { name: '10,000 rows with 30,000 formulas, built', unit: 'ms', target: 300, ...(await build(ledger, true)) },
    { name: '20,000 running sums, built', unit: 'ms', target: 250, ...(await build(runningSums, false)) },
    {
      name: '100,000 formulas opened, first 50 rows shown',
      unit: 'ms',
      target: 300,
      value: await median(TIMES, () => {
        const calculator = new Calculator(opened)
        for (let r = 0; r < 50; r++) calculator.text(0, r, 1)
      }),
    },
    {
      name: 'A row inserted above 75,000 formulas, these rewritten',
      unit: 'ms',
      target: 300,
      value: await median(3, () =>
        remapWorkbookRefs(
          long,
          0,
          (r) => r + 1,
          (c) => c,
        ),
      ),
    },
  ]
}
