import { expect, test } from 'vitest'
import { createSheet } from '../../../../shared/sheets/body.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { readChartRange } from './chartLink.ts'

const TABLE = [
  ['', 'Opens', 'Guests'],
  ['May', '2026-05-02', '40'],
  ['June', '2026-06-06', '60'],
]
const link = { sheetDocId: 's', range: 'A1:C3', headerRow: true, headerCol: true }

test.each<[string, string[][], string, string[]]>([
  ['rows above it', [['Fair', '', ''], ['', '', ''], ...TABLE], 'A3:C5', ['May', 'June']],
  ['a row in its middle', TABLE.toSpliced(2, 0, ['Whitsun', '2026-05-24', '90']), 'A1:C4', ['May', 'Whitsun', 'June']],
  ['other names', TABLE.map((row) => row.map((text) => `${text}!`)), 'A1:C3', ['May!', 'June!']],
])('a chart finds its cells again after %s', async (_, rows, range, categories) => {
  let cells = TABLE
  const sheet = () => ({ ...createSheet('Sheet 1', 3, cells.length), rows: cells })
  const document = () => ({ id: 's', docType: 'sheet', body: { version: 2, sheets: [sheet()], activeSheet: 0 } }) as never
  answerCalls({ documents: { get: document } })
  const shown = await readChartRange(link)
  expect(shown?.range).toBe('A1:C3')
  cells = rows
  const now = await readChartRange(link, shown?.data)
  expect([now?.range, now?.data.categories]).toEqual([range, categories])
})
