// AI where the work stands, with scripted answers: a slide, a deck, a diagram, the rows of a table, a question to the workspace. What is
// asked can be put in other words, the proposal stands beside what it would replace, and one Undo takes it back.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ProviderServer, startProviderServer } from '../main/ai/runtime/testing/index.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'

let application: Application
let provider: ProviderServer
let keyring: Keyring | null
let page: Page
beforeAll(async () => {
  provider = await startProviderServer()
  keyring = await startKeyring()
  application = await startApplication({ env: keyring?.env })
  page = application.page
  if (keyring) expect(await page.evaluate(`api.settings.saveAnthropicKey('made-up-key-7a3f')`)).toMatchObject({ ok: true })
}, 120_000)
afterAll(async () => {
  await application.end()
  keyring?.end()
  await provider.end()
})

const asked = () => JSON.stringify(provider.requests.at(-1)?.body)
const inPage = <T>(script: string) => page.evaluate(`(async () => { ${script} })()`) as Promise<T>
async function open(docType: string, body: unknown): Promise<() => Promise<string>> {
  const id = await inPage<string>(`const { id } = await api.documents.create(${JSON.stringify({ docType, title: docType, body })})
    __zvView.getState().goDocument(id)
    return id`)
  return () => inPage(`return JSON.stringify((await api.documents.get('${id}')).body)`)
}
const press = (name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .first()
    .click()

test('a slide is rewritten, gets notes and a theme, and a deck grows', async () => {
  if (!keyring) return console.warn('No keyring is installed here, so no key can be kept to ask with.')
  const text = { id: 't', type: 'text', x: 80, y: 80, w: 600, h: 90, z: 1, paragraphs: [{ runs: [{ text: 'Long words' }] }] }
  const slide = {
    id: 'a',
    notes: 'Mine',
    layout: 'blank',
    schemaVersion: 2,
    background: { type: 'solid', color: '#fff' },
    elements: [text],
  }
  const stored = await open('slides', { schemaVersion: 2, theme: 'ombri-default', slides: [slide] })
  const undo = async () => {
    await page.getByTestId('slides-stage').focus()
    await page.keyboard.press('Control+z')
  }
  await page.getByRole('tab', { name: 'OmbrixAssist' }).click()
  const idea = page.getByTestId('slide-idea')

  provider.answer('<p>Short</p>')
  await press('Shorten text')
  await expect.poll(() => idea.innerText()).toBe('Short')
  expect(await stored()).toContain('Long words')
  provider.answer('<p>Shortest</p>')
  await page.getByLabel('What was asked').fill('One word only')
  await press('Ask again')
  await expect.poll(() => idea.innerText()).toBe('Shortest')
  expect(asked()).toContain('One word only')
  await press('Apply')
  await expect.poll(stored).toContain('Shortest')
  await undo()
  await expect.poll(stored).toContain('Long words')

  provider.answer('<p>Say hello first.</p>')
  await press('Add speaker notes')
  await press('Insert notes')
  await expect.poll(stored).toContain('Say hello first.')
  await undo()
  await expect.poll(stored).toContain('"notes":"Mine"')

  provider.answer('<p>Midnight</p><p>It is about the night.</p>')
  await press('Design upgrade')
  await press('Apply theme')
  await expect.poll(stored).toContain('"theme":"midnight"')
  await undo()
  await expect.poll(stored).toContain('"theme":"ombri-default"')

  const fair = { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'The ceramics fair begins early.' }] }] }
  await inPage(`await api.documents.create(${JSON.stringify({ docType: 'doc', title: 'Ceramics fair', body: fair })})
    await api.documents.reindex()`)
  // The index follows what is written with a short delay.
  provider.answer('{"answer": "At nine.", "sources": [1]}')
  const found = () => inPage<number>(`return (await api.workspace.ask('When does the ceramics fair begin?')).sources.length`)
  await expect.poll(found, { timeout: 40_000, interval: 1000 }).toBeGreaterThan(0)
  const card = page.getByTestId('workspace-ask')
  provider.answer('The fair opens at nine.')
  await card.getByLabel('Question').fill('When does the ceramics fair begin?')
  await page.keyboard.press('Enter')
  await card.getByText('The fair opens at nine.').waitFor()

  await press('More ideas')
  await press('Generate or redesign a whole deck')
  const dialog = page.getByTestId('slides-ai')
  await dialog.getByRole('radio', { name: 'Append' }).click()
  await dialog.getByLabel('Description').fill('Where the clay comes from')
  provider.answer(JSON.stringify({ slides: [{ title: 'From the river', bullets: ['By boat'] }] }))
  await dialog.getByRole('button', { name: 'Generate' }).click()
  await dialog.getByRole('button', { name: 'Add 1 slide' }).click()
  await expect.poll(stored).toContain('From the river')
  await undo()
  await expect.poll(stored).not.toContain('From the river')
}, 120_000)

test('a diagram from words stands on the page until it is taken back', async () => {
  if (!keyring) return
  const node = { id: 'a', x: 40, y: 40, label: 'Mine', shape: 'process', color: '#2563eb' }
  const stored = await open('map', { version: 1, nodes: [node], edges: [] })
  await page.getByRole('tab', { name: 'AI diagram' }).click()
  const panel = page.getByTestId('diagram-ai')
  await panel.getByLabel('Description').fill('How a cup is made')
  provider.answer(
    JSON.stringify({
      nodes: [
        { id: 'n1', label: 'Throw', shape: 'process' },
        { id: 'n2', label: 'Fire', shape: 'process' },
      ],
      edges: [{ source: 'n1', target: 'n2' }],
    }),
  )
  await panel.getByRole('button', { name: 'Generate' }).click()
  await expect.poll(stored).toContain('"label":"Fire"')
  await page.locator('[data-diagram-canvas]').focus()
  await page.keyboard.press('Control+z')
  await expect.poll(stored).toContain('"label":"Mine"')
  expect(await stored()).not.toContain('Fire')
})

test('rows and a column for a table draw on what was added to the request', async () => {
  if (!keyring) return
  await inPage(`const desk = await api.nodes.create({ kind: 'task', title: 'Fair' })
    __zvView.getState().goTask(desk.id)
    while (__zvWidgets.getState().layoutHydratedFor !== desk.id) await new Promise((done) => setTimeout(done, 20))
    await __zvWidgets.getState().create({ taskId: desk.id, kind: 'note', content: 'Ceramics fair: Ann sells cups', x: 700, y: 100, width: 300, height: 200 })
    await __zvWidgets.getState().create({ taskId: desk.id, kind: 'table', x: 20, y: 100, width: 640, height: 500 })`)
  const stored = () =>
    inPage<string>(`const { content } = (await api.widgets.listByKind('table'))[0]
      return JSON.stringify([(await api.tables.get(content)).schema.columns.map(({ label }) => label), (await api.tables.listRows(content)).length])`)
  await page.getByTestId('table-cell-0-0').waitFor()
  const before = await stored()
  await page.getByTestId('table-cell-0-0').click()
  await page.getByRole('button', { name: 'View and more' }).click()
  await page.getByRole('menuitem', { name: 'Suggest rows…' }).click()
  await page.getByLabel('What the rows are about').fill('Who sells at the ceramics fair')
  await press('Add to prompt')
  provider.answer(
    JSON.stringify({
      columnsToAdd: [{ label: 'Stand', type: 'text-short' }],
      rows: [
        { Name: 'Ann', Stand: '7' },
        { Name: 'Ben', Stand: '8' },
      ],
    }),
  )
  await press('Suggest rows')
  await page.getByText('Ann · 7').waitFor()
  expect(asked()).toContain('Ann sells cups')
  expect(await stored()).toBe(before)
  await press('Add these 2 rows')
  await expect.poll(stored).toContain('Stand')
  await inPage('__zvUndo.getState().undo()')
  await expect.poll(stored).toBe(before)
})
