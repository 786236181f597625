// A deck from the first slide to the talk: built, written, arranged, taken back, presented, and found again the next day.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ProviderServer, startProviderServer } from '../main/ai/runtime/testing/index.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'
import { atRest } from './rest.ts'

const folder = mkdtempSync(join(tmpdir(), 'ombrix-slides-'))
let application: Application
let page: Page
let provider: ProviderServer
let keyring: Keyring | null
const start = async () => {
  application = await startApplication({ folder, env: keyring?.env })
  page = application.page
}
beforeAll(async () => {
  provider = await startProviderServer()
  keyring = await startKeyring()
  await start()
}, 120_000)
afterAll(async () => {
  await application.end()
  keyring?.end()
  await provider.end()
  rmSync(folder, { recursive: true, force: true })
})

type Place = readonly [number, number]
/** In lengths of the slide, which is 1280 wide. */
async function pointOf([x, y]: Place) {
  const box = await page.locator('[data-slide-canvas]').boundingBox()
  const scale = (box?.width ?? 0) / 1280
  return [(box?.x ?? 0) + x * scale, (box?.y ?? 0) + y * scale] as const
}
async function drag(from: Place, to: Place) {
  await page.mouse.move(...(await pointOf(from)))
  await page.mouse.down()
  await page.mouse.move(...(await pointOf(to)), { steps: 5 })
  await page.mouse.up()
}
interface Box {
  type: string
  x: number
  y: number
  w: number
  h: number
}
const stored = () =>
  page.evaluate(
    `api.documents.list().then(async (all) => (await api.documents.get(all.find(({ docType }) => docType === 'slides').id)).body)`,
  ) as Promise<{ slides: { elements: Box[] }[] }>
const boxes = async (slide: number) =>
  (await stored()).slides[slide]?.elements.map(({ type, x, y, w, h }) => [type, x, y, w, h].join(' ')) ?? []

test('slides are begun from a starter, written and drawn on, and every step is undone', async () => {
  await page.getByText('Deck', { exact: true }).first().click()
  await page.getByTestId('documents-new-slides').click()
  await page.getByTestId('slides-new').click()
  await page.getByTestId('slides-template-cover').click()
  await page.getByText('Presentation title').first().waitFor()
  // The first words are those of the title.
  await page.keyboard.type('Open studio day')
  await page.keyboard.press('Escape')
  await expect.poll(() => page.locator('[data-slide-canvas]').textContent()).toContain('Open studio day')

  await page.getByTestId('slides-new').click()
  await page.getByTestId('slides-template-blank').click()
  await atRest(page)
  await page.keyboard.press('m')
  await drag([100, 100], [300, 200])
  await page.keyboard.press('\\')
  await drag([500, 400], [700, 300])
  await expect.poll(() => boxes(2)).toEqual(['shape 100 100 200 100', 'line 500 400 200 100'])
  // Its middle is within reach of the middle of the slide.
  await drag([200, 150], [637, 357])
  await expect.poll(() => boxes(2)).toContain('shape 540 310 200 100')
  await drag([740, 410], [800, 440])
  await expect.poll(() => boxes(2)).toContain('shape 540 310 260 130')
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await expect.poll(() => boxes(2)).toEqual(['shape 100 100 200 100'])
  await page.keyboard.press('Control+Shift+z')
  await expect.poll(() => boxes(2)).toHaveLength(2)
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+c')
  await page.getByRole('button', { name: 'Slide 1' }).click()
  await page.keyboard.press('Control+v')
  await expect.poll(async () => (await boxes(0)).slice(-2)).toEqual(['shape 120 120 200 100', 'line 520 420 200 100'])
  await page.keyboard.press('t')
  await drag([100, 500], [500, 560])
  await page.keyboard.type('Tell all')
  // Whatever is chosen in a menu, such as a copy of the deck, holds what was typed.
  await page.locator('[data-menu="file"]').click()
  await expect.poll(() => page.locator('[data-slide-canvas]').textContent()).toContain('Tell all')
  await page.keyboard.press('Escape')
})

test('whoever types on a shape writes in it, and the marked word alone changes its look', async () => {
  await page.getByRole('button', { name: 'Slide 3' }).click()
  await page.mouse.click(...(await pointOf([200, 150])))
  // Its first letter is also the key of a tool.
  await page.keyboard.type('Tea at four')
  await page.keyboard.press('Control+Shift+ArrowLeft')
  await page.keyboard.press('Control+b')
  await page.keyboard.press('Escape')
  const runs = [{ text: 'Tea at ' }, { text: 'four', bold: true }]
  await expect
    .poll(async () => (await stored()).slides[2]?.elements[0])
    .toMatchObject({ type: 'shape', paragraphs: [{ align: 'center', runs }] })
  await page.getByTestId('slides-bar-present').click()
  const talk = page.getByRole('dialog', { name: 'Presentation' })
  await talk.getByText('four', { exact: true }).waitFor()
  await page.keyboard.press('Escape')
  await talk.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Slide 1' }).click()
})

test('it is presented with its notes, and the keys lead through it', async () => {
  await page.getByTestId('slides-notes').fill('Say hello first')
  await page.getByRole('button', { name: 'Slide 1' }).click()
  await page.getByTestId('slides-bar-present').click()
  const talk = page.getByRole('dialog', { name: 'Presentation' })
  await talk.getByText('Say hello first').waitFor()
  await talk.getByText('1 / 3').waitFor()
  await page.keyboard.press('ArrowRight')
  await talk.getByText('2 / 3').waitFor()
  await page.keyboard.press('ArrowRight')
  await talk.getByText('End of deck').waitFor()
  await page.keyboard.press('Escape')
  await talk.waitFor({ state: 'detached' })
  // The keyboard was on the first one, and Delete takes away the one that is shown.
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toContain('Slide 3')
})

test('slides made from a description are looked at before they join the deck', async () => {
  if (!keyring) return console.warn('No keyring is installed here, so no key can be kept to ask with.')
  expect(await page.evaluate(`api.settings.saveAnthropicKey('made-up-key-7a3f')`)).toMatchObject({ ok: true })
  const outline = { theme: 'midnight', slides: [{ title: 'Who comes', bullets: ['Neighbours', 'Press'], layout: 'title-content' }] }
  provider.answer(JSON.stringify(outline))
  await page.getByTestId('slides-rail-ai').click()
  await page.getByRole('button', { name: 'More ideas' }).click()
  await page.getByRole('button', { name: 'Generate or redesign a whole deck' }).click()
  await page.getByRole('radio', { name: 'Append' }).click()
  await page.getByLabel('Description').fill('The visitors')
  await page.keyboard.press('Control+Enter')
  await page.getByTestId('slides-ai').getByText('Neighbours').waitFor()
  expect((await stored()).slides).toHaveLength(3)
  await page.getByRole('button', { name: 'Add 1 slide' }).click()
  await expect.poll(async () => (await stored()).slides.length).toBe(4)
  provider.answer('<p>Shorter.</p><p>Better.</p>')
  await page.getByRole('button', { name: 'Shorten text' }).click()
  await page.getByRole('button', { name: 'Apply', exact: true }).waitFor()
  await page.getByRole('button', { name: 'Apply', exact: true }).click()
  await expect.poll(() => page.locator('[data-slide-canvas]').textContent()).toMatch(/Who comes.*Shorter\..*Better\./)
  await page.getByTestId('slides-stage').focus()
  await page.keyboard.press('Control+z')
  await expect.poll(() => page.locator('[data-slide-canvas]').textContent()).toContain('Neighbours')
  await page.keyboard.press('Control+z')
  await expect.poll(async () => (await stored()).slides.length).toBe(3)
})

test('the next day it is there as it was left, with what was being typed', async () => {
  await page.getByRole('button', { name: 'Slide 2' }).click()
  await page.locator('[data-element-id]').filter({ hasText: 'Open studio day' }).dblclick()
  const heightOf = async (words: string) =>
    (await stored()).slides[1]?.elements.find((element) => JSON.stringify(element).includes(words))?.h ?? 0
  const height = await heightOf('Open studio day')
  await page.keyboard.type('Left in the middle of words that need')
  for (let line = 0; line < 4; line++) await page.keyboard.press('Enter')
  await page.keyboard.type('more room')
  await page.evaluate('__zvView.getState().goHome()')
  await expect.poll(async () => JSON.stringify(await stored())).toContain('more room')
  // What is cut off would be missed in the talk.
  await expect.poll(() => heightOf('more room')).toBeGreaterThan(height + 100)
  const before = await stored()
  await application.stop()
  await start()
  expect(await stored()).toEqual(before)
  const id = await page.evaluate(`api.documents.list().then((all) => all.find(({ docType }) => docType === 'slides').id)`)
  await page.evaluate(`__zvView.getState().goDocument('${id}')`)
  await page.getByRole('button', { name: 'Slide 2' }).click()
  await expect.poll(() => page.locator('[data-slide-canvas]').textContent()).toContain('Left in the middle')
}, 120_000)
