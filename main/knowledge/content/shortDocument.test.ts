import { afterAll, beforeAll, expect, test } from 'vitest'
import { createDocument, getDocument } from '../../db/documents.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { extractDocText, loadFormulas, WITH_FORMULAS } from './documentText.ts'
import { readShortDocument, shortDocument } from './shortDocument.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
})
afterAll(() => workspace.end())

const paragraph = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
const picture = { type: 'image', attrs: { src: `data:image/png;base64,${'A'.repeat(1_500_000)}` } }
const LONG_ROWS = Array.from({ length: 40_000 }, (_, r) => [`Order ${r}`, r % 3 ? String(r) : '', 'Fernhill "Clay", Ltd.'])
const tab = (id: string, rows: string[][]) => ({ id, name: id, columns: ['A', 'B', 'C'], rows, formats: { '0,0': { bold: true } } })

test.each([
  ['a sheet', 'sheet', { version: 2, sheets: [tab('first', LONG_ROWS), tab('second', [['Last year', '', '']])], activeSheet: 0 }],
  ['a text with a picture', 'doc', { type: 'doc', content: [paragraph('Before it'), picture, paragraph('Behind it')] }],
] as const)('the words of %s are the same as when all of it is read, and come in steps', (_, docType, body) => {
  const { id } = createDocument({ docType, title: 'Long', body })
  const steps = readShortDocument(id)
  let count = 0
  let found = steps.next()
  for (; !found.done; found = steps.next()) count++
  expect(count).toBeGreaterThan(5)
  expect(found.value).toMatchObject({ docType, title: 'Long' })
  const text = extractDocText(docType, getDocument(id)?.body)
  expect(text.length).toBeGreaterThan(10)
  expect(extractDocText(docType, found.value?.body)).toBe(text)
})

test('the formulas of a sheet that is long by its looks alone find the named ranges', async () => {
  await loadFormulas()
  const formats = Object.fromEntries(Array.from({ length: 30_000 }, (_, at) => [`${at},0`, { bold: true, color: '#1f2937' }]))
  const sheets = [{ ...tab('first', [['7', '=SUM(Fees)', '']]), formats }]
  const body = { version: 2, sheets, activeSheet: 0, names: { Fees: 'first!A1' } }
  const { id } = createDocument({ docType: 'sheet', title: 'Fees', body })
  expect(extractDocText('sheet', shortDocument(id)?.body, WITH_FORMULAS)).toContain('=SUM(Fees) → 7')
})

test('the lines of one paragraph stay apart', () => {
  const [name, street] = ['Ida Imhof', 'Kirchplatz 7'].map((text) => ({ type: 'text', text }))
  const address = { type: 'paragraph', content: [name, { type: 'hardBreak' }, street] }
  expect(extractDocText('doc', { type: 'doc', content: [address] })).toBe('Ida Imhof\nKirchplatz 7')
})
