import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDocument, updateDocument } from '../../db/documents.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { listMemories } from '../memory/index.ts'
import { getDocMetadata } from '../metadata.ts'
import { brainCoverage } from './coverage.ts'
import { keepWhatIsThere, parseDescription } from './enrich.ts'
import { extractMemoryFromDocuments } from './learn.ts'
import { runPass } from './passes.ts'

/** What the model on this device answers to a prompt; null when there is none. */
let answer: (prompt: string) => string | null = () => null
vi.mock('../../ai/embedding/index.ts', async (load) => ({
  ...(await load<object>()),
  localModelStatus: async () => ({ available: true, baseUrl: '', chatModel: 'local:small', embedModel: null }),
  localChat: async ({ prompt }: { prompt: string }) => answer(prompt),
}))
let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => workspace.end())
const body = (text: string) => ({ type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] })
const write = (title: string, text = `${title} is signed by Anna on 3 March 2025`) =>
  createDocument({ docType: 'doc', title, body: body(text) }).id

test('each document is described once, until its text changes', async () => {
  const ids = ['One', 'Two', 'Three'].map((title) => write(title))
  write('Empty', ' ')
  answer = () => '{"summary": "A contract", "entities": ["Anna", "Berta"], "dates": ["March 3rd, 2025", "May"]}'
  expect([await runPass('enrich', 2), await runPass('enrich', 2), await runPass('enrich', 2)]).toEqual([2, 1, 0])
  expect(getDocMetadata(ids[0] ?? '')).toMatchObject({
    summary: 'A contract',
    entities: ['Anna'],
    dates: ['March 3rd, 2025'],
    model: 'local:small',
  })
  updateDocument(ids[1] ?? '', { body: body('Two is cancelled') })
  expect(await runPass('enrich')).toBe(1)
  expect((await brainCoverage()).documents).toMatchObject({ total: 4, withText: 3, enriched: 3, memoryScanned: 0 })
})

test('a text that gets no readable answer does not hold up the others', async () => {
  for (const title of ['Good', 'Bad', 'Worse']) write(title)
  answer = (prompt) => (prompt.includes('Bad') ? 'I cannot' : prompt.includes('Worse') ? null : '{"summary": "x"}')
  let handled = 0
  for (let run = 0; run < 4; run++) handled += await runPass('enrich', 1)
  expect(handled).toBe(1)
})

test('documents are read for what is worth remembering', async () => {
  const id = write('Lease')
  answer = () => '{"facts": [{"text": "Anna is the landlord", "subject": "Anna"}]}'
  expect(await extractMemoryFromDocuments()).toEqual({ scanned: 1, added: 1 })
  expect(listMemories()).toMatchObject([{ text: 'Anna is the landlord', source: 'extracted', sourceRef: id, confidence: 0.8 }])
})

test('a description with nothing but a language says nothing', () => {
  expect(parseDescription('{"language": "en", "dates": ["May"]}')).toBeNull()
  expect(parseDescription('no')).toBeNull()
  const found = parseDescription('{"category": "Invoice", "entities": ["ACME Ltd.", 3, "Bo"]}')
  expect(found && keepWhatIsThere(found, 'To: acme ltd')).toMatchObject({ category: 'invoice', entities: ['ACME Ltd.'] })
})
