// AI in page layout and in drawings, with scripted answers: what it is asked can be put in other words, what it made is seen before it
// takes the place of anything, and one Undo takes it back.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ProviderServer, startProviderServer } from '../main/ai/runtime/testing/index.ts'
import type { DesignBody } from '../shared/design/types.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'

let application: Application
let provider: ProviderServer
let keyring: Keyring | null
beforeAll(async () => {
  provider = await startProviderServer()
  keyring = await startKeyring()
  application = await startApplication({ env: keyring?.env })
  if (keyring) expect(await application.page.evaluate(`api.settings.saveAnthropicKey('made-up-key-7a3f')`)).toMatchObject({ ok: true })
}, 120_000)
afterAll(async () => {
  await application.end()
  keyring?.end()
  await provider.end()
})
const asked = () => JSON.stringify(provider.requests.at(-1)?.body)

test('a page from a description, another one, other words, advice, and a look chosen for a text', async () => {
  if (!keyring) return console.warn('No keyring is installed here, so no key can be kept to ask with.')
  const { page } = application
  await page.evaluate(`api.documents.create({ docType: 'design', title: 'Poster', body: { width: 794, height: 1123, elements: [] } })
    .then(({ id }) => __zvView.getState().goDocument(id))`)
  const words = async () => {
    const body = (await page.evaluate(
      `api.documents.list().then(async (all) => (await api.documents.get(all.find(({ docType }) => docType === 'design').id)).body)`,
    )) as DesignBody
    const elements = body.pages?.[0]?.elements ?? body.elements
    return elements.flatMap((element) => (element.type === 'text' ? element.paragraphs.map(({ runs }) => runs[0]?.text) : []))
  }
  const undo = async () => {
    await page.getByTestId('design-stage').focus()
    await page.keyboard.press('Control+z')
  }
  await page.getByTestId('design-pane-open-generate').click()
  const pane = page.getByTestId('design-ideas')
  const purpose = pane.getByLabel('What the design is for')

  provider.answer(JSON.stringify({ headline: 'Wet sleeves', background: 'brand' }))
  await purpose.fill('Pottery evenings')
  await pane.getByRole('button', { name: 'Design this page' }).click()
  await expect.poll(words).toEqual(['Wet sleeves'])
  provider.answer(JSON.stringify({ concepts: [{ headline: 'Dry sleeves' }, { headline: 'No sleeves', layout: 'split' }] }))
  await purpose.fill('Pottery in summer')
  await pane.getByRole('button', { name: 'Six variations' }).click()
  await page.getByRole('button', { name: 'Use design 1' }).waitFor()
  expect(asked()).toContain('Pottery in summer')
  expect(await words()).toEqual(['Wet sleeves'])
  await page.getByRole('button', { name: 'Use design 1' }).click()
  await expect.poll(words).toEqual(['Dry sleeves'])
  await undo()
  await expect.poll(words).toEqual(['Wet sleeves'])

  await page.locator('[data-slide-canvas]').getByText('Wet sleeves').click({ force: true })
  provider.answer('<p>Clay, mostly.</p>')
  await pane.getByLabel('How to change the text').fill('Say what it is about')
  await page.keyboard.press('Enter')
  await pane.getByText('Clay, mostly.').waitFor()
  expect(asked()).toContain('Say what it is about')
  expect(await words()).toEqual(['Wet sleeves'])
  await pane.getByRole('button', { name: 'Replace the text' }).click()
  await expect.poll(words).toEqual(['Clay, mostly.'])
  await undo()
  await expect.poll(words).toEqual(['Wet sleeves'])
  provider.answer('<p>Say when and where.</p>')
  await pane.getByRole('button', { name: 'Review this design' }).click()
  await pane.getByText('Say when and where.').waitFor()

  await page.getByTestId('design-rail').getByRole('button', { name: 'Lay out a text in five looks' }).click()
  await page
    .getByLabel('Your text')
    .last()
    .fill('The kiln letter\n\nWe bought a second wheel this spring, and it has not stood still since.')
  provider.answer(JSON.stringify({ styleId: 'booklet', reason: 'It is read in the evening.' }))
  await page.getByRole('button', { name: 'Ask AI to choose' }).click()
  await page.getByText('It is read in the evening.').waitFor()
  await expect.poll(() => page.getByTestId('design-look-booklet').getAttribute('aria-pressed')).toBe('true')
  await page.getByRole('button', { name: 'Lay it out' }).click()
  await expect.poll(words).toContain('The kiln letter')
  await undo()
  await expect.poll(words).toEqual(['Wet sleeves'])
}, 120_000)

test('a drawing from a description, then what is selected in other words', async () => {
  if (!keyring) return
  const { page } = application
  await page.evaluate('__zvView.getState().goDraw()')
  await page.getByTestId('hub-size-landscape-1920').click()
  const fills = () =>
    page.evaluate(`api.documents.list().then(async (all) => {
      const { body } = await api.documents.get(all.find(({ docType }) => docType === 'draw').id)
      const inside = (object) => object.children?.flatMap(inside) ?? [object.fill.color]
      return body.layers.flatMap(({ objects }) => objects.flatMap(inside))
    })`)
  const scene = (fill: string) =>
    JSON.stringify({ name: 'A sun', items: [{ shape: { kind: 'ellipse', cx: 400, cy: 400, rx: 90, ry: 90 }, fill }] })
  await page.getByTestId('draw-rail').getByRole('button', { name: 'OmbrixAssist' }).click()
  const panel = page.getByTestId('draw-art')
  const generate = async (wanted: string, fill: string) => {
    provider.answer(scene(fill))
    await panel.getByLabel('What to draw').fill(wanted)
    await panel.getByRole('button', { name: 'Generate' }).click()
    await panel.getByRole('img', { name: 'A sun' }).waitFor()
    expect(asked()).toContain(wanted)
  }
  await generate('a sun', '#f59e0b')
  expect(await fills()).toEqual([])
  await panel.getByRole('button', { name: 'Add to drawing' }).click()
  await expect.poll(fills).toEqual(['#f59e0b'])
  await generate('make it red', '#dc2626')
  await panel.getByRole('button', { name: 'Replace selection' }).click()
  await expect.poll(fills).toEqual(['#dc2626'])
  await page.getByTestId('draw-edit.undo').click()
  await expect.poll(fills).toEqual(['#f59e0b'])
  await page.getByTestId('draw-edit.undo').click()
  await expect.poll(fills).toEqual([])
}, 120_000)
