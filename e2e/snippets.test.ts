// What is copied in one editor arrives in the others, and a saved piece changes wherever it is shown.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

const folder = mkdtempSync(join(tmpdir(), 'ombrix-snippets-'))
let app: Application
let page: Page
async function start(): Promise<void> {
  app = await startApplication({ folder })
  page = app.page
  await page.getByRole('main').waitFor()
}
const ids: Record<string, string> = {}

const run = <T>(script: string): Promise<T> => page.evaluate(`(async () => { ${script} })()`)
const bodyOf = (name: string) => run<string>(`return JSON.stringify((await api.documents.get('${ids[name]}')).body)`)
const menu = async (name: string, item: string | RegExp) => {
  await page
    .getByRole('menuitem', { name, exact: true })
    .or(page.getByRole('button', { name, exact: true }))
    .first()
    .click()
  await page.getByRole('menuitem', { name: item }).first().click()
}

async function make(name: string, docType: string, body: unknown): Promise<void> {
  ids[name] = await run(`return (await api.documents.create(${JSON.stringify({ docType, title: name, body })})).id`)
}
const PLACES: Readonly<Record<string, string>> = {
  doc: '[data-testid=doc-text]',
  sheet: '[data-cell-field]',
  slides: '[data-testid=slides-stage]',
  map: '[data-diagram-canvas]',
}
/** The office editors take the keys themselves; a text waits for a click. */
async function open(name: string, docType: string): Promise<void> {
  await run(`__zvView.getState().goDocument('${ids[name]}')`)
  await expect.poll(() => page.getByTestId('document-title').inputValue()).toBe(name)
  const place = page.locator(PLACES[docType] ?? '')
  if (docType === 'doc') await place.click({ position: { x: 4, y: 4 } })
  else await place.and(page.locator(':focus')).waitFor()
}

const paragraph = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
const emptySlide = {
  id: 'x',
  notes: '',
  layout: 'blank',
  schemaVersion: 2,
  background: { type: 'solid', color: '#ffffff' },
  elements: [] as unknown[],
}
const deck = (elements: unknown[]) => ({ schemaVersion: 2, theme: 'ombri-default', slides: [{ ...emptySlide, elements }] })
const EMPTY: Readonly<Record<string, unknown>> = {
  doc: { type: 'doc', content: [{ type: 'paragraph' }] },
  sheet: null,
  slides: deck([]),
  map: { version: 1, nodes: [], edges: [] },
}

beforeAll(async () => {
  await start()
  await make('Letter', 'doc', {
    type: 'doc',
    content: [{ type: 'heading', attrs: { level: 2 }, content: [{ type: 'text', text: 'Kiln plan' }] }, paragraph('Fire twice.')],
  })
  const rows = [
    ['Item', 'Sum'],
    ['Clay', '=2*640'],
  ]
  const grid = Array.from({ length: 14 }, (_, r) => Array.from({ length: 6 }, (__, c) => rows[r]?.[c] ?? ''))
  const sheet = { id: 's', name: 'Costs', columns: [...'ABCDEF'], rows: grid, formats: { '0,0': { bg: '#fde68a' } } }
  await make('Costs', 'sheet', { version: 2, activeSheet: 0, sheets: [sheet] })
  const shape = { id: 's', type: 'shape', shape: 'ellipse', x: 80, y: 80, w: 200, h: 140, z: 12, fill: { type: 'solid', color: '#6d5dfc' } }
  const title = { id: 't', type: 'text', x: 300, y: 80, w: 400, h: 60, z: 13, paragraphs: [{ runs: [{ text: 'News', fontSize: 32 }] }] }
  await make('Deck', 'slides', deck([shape, title]))
  const node = (id: string, x: number, label: string) => ({ id, x, y: 60, label, shape: 'process', color: '#2563eb' })
  await make('Flow', 'map', {
    version: 1,
    nodes: [node('a', 40, 'Start'), node('b', 300, 'End')],
    edges: [{ id: 'e', source: 'a', target: 'b' }],
  })
})
afterAll(async () => {
  await app?.end()
  rmSync(folder, { recursive: true, force: true })
})

const SOURCES = [
  ['Letter', 'doc', { sheet: '["Fire twice."', slides: '"text":"Kiln plan"', map: '"label":"Fire twice."' }],
  ['Costs', 'sheet', { doc: '"background":"rgb(253, 230, 138)"', slides: '["Clay","1280"]', map: '["Clay","1280"]' }],
  ['Deck', 'slides', { doc: '"alt":"Picture from OmbrixDeck"', sheet: '["News"', map: '"shape":"image"' }],
  ['Flow', 'map', { doc: '"alt":"Picture from OmbrixDiagrams"', sheet: '["Start"', slides: '"alt":"Picture from OmbrixDiagrams"' }],
] as const

test.each(SOURCES)('what is copied in %s arrives in the other editors', async (name, docType, expected) => {
  await open(name, docType)
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+c')
  for (const [target, words] of Object.entries(expected)) {
    const copy = `${name} in ${target}`
    await make(copy, target, EMPTY[target])
    await open(copy, target)
    await page.keyboard.press('Control+v')
    await expect.poll(() => bodyOf(copy), { timeout: 20_000 }).toContain(words)
  }
})

test('a saved piece changes in every text that shows it, also in an open one', async () => {
  await open('Letter', 'doc')
  await page.keyboard.press('Control+a')
  await menu('Edit', /Save selection as snippet/)
  await page.getByRole('button', { name: 'Save snippet' }).click()
  await page.getByText('Saved “Kiln plan” as a snippet.').waitFor()

  await make('One', 'doc', EMPTY.doc)
  await open('One', 'doc')
  await menu('Insert', /snippet/i)
  await page.getByTestId('snippet-library').getByRole('button', { name: 'Live' }).click()
  const live = page.getByRole('region', { name: 'Snippet Kiln plan' })
  await live.getByText('Fire twice.').waitFor()

  const id = await run<string>(`return (await api.snippets.list())[0].id`)
  const shown = { type: 'doc', content: [paragraph('Before'), { type: 'snippetEmbed', attrs: { snippetId: id } }] }
  for (const other of ['Two', 'Three']) await make(other, 'doc', shown)
  await live.hover()
  await live.getByRole('button', { name: 'Edit the saved snippet here' }).click()
  await page.getByRole('textbox', { name: 'Snippet text' }).getByText('Fire twice.').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' Then rest.')
  await page.keyboard.press('Control+Enter')
  await live.getByText('Fire twice. Then rest.').waitFor()
  for (const other of ['Two', 'Three']) {
    await open(other, 'doc')
    await page.getByText('Fire twice. Then rest.').waitFor()
  }

  // The open text keeps its own steps: only what the piece shows has changed.
  await page.getByText('Before').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' noon')
  await run(`const { body, revision } = await api.snippets.get('${id}')
    const text = JSON.stringify(body).replace('Then rest.', 'Then sell.')
    await api.snippets.update('${id}', { body: JSON.parse(text), expectedRevision: revision })`)
  await page.getByText('Fire twice. Then sell.').waitFor()
  await page.keyboard.press('Control+z')
  await page.getByText('Before', { exact: true }).waitFor()
  expect(await page.getByText('Fire twice. Then sell.').count()).toBe(1)

  await app.stop()
  await start()
  for (const other of ['One', 'Two', 'Three']) {
    await open(other, 'doc')
    await page.getByText('Fire twice. Then sell.').waitFor()
  }
})
