/*
 * Checks how answers are read and how columns, formulas and rows are asked for, with scripted
 * replies in place of the model. Each call to script starts a new client, so asked lists only the
 * requests made since then. The replies are used in order, and their number and sizes follow from
 * the batch rules in sheets.ts: changing a batch limit there means working out these scripts anew.
 */
import { afterEach, expect, test } from 'vitest'
import { answerWith } from '../runtime/testing/index.ts'
import { parseSheetColumns, parseSheetRows } from './sheetParse.ts'
import { fillSheetRange, suggestFormula, suggestSheetColumns } from './sheets.ts'

let client: ReturnType<typeof answerWith> | undefined
afterEach(() => client?.end())
const script = (...replies: Parameters<typeof answerWith>[0]) => {
  // A test may script more than once; the earlier client is ended before it is replaced, since
  // afterEach ends only the last one.
  client?.end()
  client = answerWith(replies)
}
const asked = () => client?.bodies.map(({ messages }) => String(messages[0]?.content)) ?? []
const rows = (from: number, count: number) => JSON.stringify({ rows: Array.from({ length: count }, (_, at) => [`Row ${from + at}`]) })

test.each([
  ['Sure:\n```json\n{"rows":[["a",1,null],"x",["d"]]}\n```', [['a', '1', ''], ['d']]],
  ['[["a"]]', [['a']]],
  ['no rows', null],
])('reads the rows of %j', (text, expected) => expect(parseSheetRows(text)).toEqual(expected))
test('a column stands there once', () => expect(parseSheetColumns('{"columns":["Owner","owner ",""]}')).toEqual(['Owner']))

test('an exact number of rows comes in batches that know what is there', async () => {
  // The requests are for 60, 60, 29 and 28 rows. The third reply repeats Row 3, so only Row 121 is
  // added, and 121 + 28 makes 149.
  script(rows(1, 60), rows(61, 60), `{"rows":[["Row 3"],["Row 121"]]}`, rows(122, 28))
  const filled = await fillSheetRange({ prompt: 'people', headers: ['Name'], rangeRows: 149 })
  expect(filled.ok && filled.rows.length).toBe(149)
  expect(asked()[1]).toContain('You have already produced 60 of 149 rows. Generate the NEXT 60 rows')
  expect(asked()[1]).toContain('Row 1 | Row 2')
  expect(asked()[2]).toContain('The first row of this batch is row 121')
})
test('a result of its own length ends with the first short batch, and a cut one is asked for in halves', async () => {
  // With two columns a batch is 60 rows, so the cut first reply leads to a request for 30.
  const cut = { content: [{ type: 'text' as const, text: '{"rows":[["a' }], stop_reason: 'max_tokens' as const }
  script(cut, rows(1, 7))
  expect(await fillSheetRange({ prompt: 'people', headers: ['Name', 'Age'], auto: true })).toMatchObject({ ok: true, rows: { length: 7 } })
  expect(asked()[1]).toContain('Return up to 30 rows')
  // Two unreadable replies use up both wordings, the usual one and the strict one.
  script('nothing', 'nothing at all')
  expect(await fillSheetRange({ prompt: 'people', headers: [], auto: true })).toMatchObject({
    error: expect.stringContaining('usable table'),
  })
})
test('a formula begins with its sign, and is asked for twice at most', async () => {
  // The first reply holds no object, so the strict request follows. The blank column name is
  // filtered out, which leaves columnsToAdd out of the result.
  script('I think SUM', '{"formula":"SUM(B2:B9)","columnsToAdd":[" "]}')
  const request = { prompt: 'sum', headers: ['Item', ''], activeRef: 'C2', sample: [['Clay', '3']] }
  expect(await suggestFormula(request)).toEqual({ ok: true, formula: '=SUM(B2:B9)' })
  expect(asked()[0]).toBe('Columns: A=Item, B=(unnamed)\nActive cell: C2\nData sample:\nrow 1: Clay | 3\nRequest: sum')
  script('{"columns":["Owner"]}')
  expect(await suggestSheetColumns({ prompt: 'plan', existing: ['Task', ' '] })).toEqual({ ok: true, columns: ['Owner'] })
})
