// A drawing from the hub to the next day: drawn, moved, taken back, saved, and found again; what a newer version wrote stays in it.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { normalizeDrawDoc } from '../shared/draw/doc/normalise.ts'
import { type Application, startApplication } from './application.ts'
import { atRest, dragTo } from './rest.ts'

const folder = mkdtempSync(join(tmpdir(), 'ombrix-drawing-'))
let application: Application
let page: Page
const start = async () => {
  application = await startApplication({ folder })
  page = application.page
}
beforeAll(start, 120_000)
afterAll(async () => {
  await application.end()
  rmSync(folder, { recursive: true, force: true })
})

interface Stored {
  layers: { objects: { type: string; shapeKind?: string }[]; later?: unknown }[]
}
const stored = () =>
  page.evaluate(
    `api.documents.list().then(async (all) => (await api.documents.get(all.find(({ docType }) => docType === 'draw').id)).body)`,
  ) as Promise<Stored>
const kinds = async () => (await stored()).layers.flatMap(({ objects }) => objects.map(({ type, shapeKind }) => shapeKind ?? type))
const drawn = () => page.locator('[data-id]')
const place = () => drawn().last().boundingBox()

type Point = readonly [number, number]
async function middle(): Promise<Point> {
  const sheet = page.getByRole('application', { name: 'Drawing' })
  await sheet.waitFor()
  await atRest(page)
  const box = await sheet.boundingBox()
  return [(box?.x ?? 0) + (box?.width ?? 0) / 2, (box?.y ?? 0) + (box?.height ?? 0) / 2]
}
const drag = (from: Point, to: Point) => dragTo(page, from, to)

test('shapes are drawn, one is moved, and both ways through the history it is where it was', async () => {
  await page.evaluate('__zvView.getState().goDraw()')
  await page.getByTestId('hub-size-landscape-1920').click()
  const [x, y] = await middle()
  await page.keyboard.press('m')
  await drag([x - 200, y - 100], [x - 100, y])
  await page.keyboard.press('l')
  await drag([x + 50, y - 50], [x + 150, y + 50])
  await expect.poll(() => drawn().count()).toBe(2)
  await expect.poll(kinds).toEqual(['rect', 'ellipse'])

  const before = await place()
  await page.keyboard.press('v')
  await drag([x + 100, y], [x + 133, y + 77])
  const after = await place()
  expect(after?.y).toBeGreaterThan((before?.y ?? 0) + 50)
  await page.keyboard.press('Control+z')
  await expect.poll(place).toEqual(before)
  await page.keyboard.press('Control+Shift+z')
  await expect.poll(place).toEqual(after)

  // The menu at the pointer is for what lies below it.
  await page.mouse.click(x - 150, y - 50, { button: 'right' })
  await page.getByRole('menuitem', { name: /^Delete/ }).click()
  await expect.poll(kinds).toEqual(['ellipse'])
  await page.keyboard.press('Control+z')
  await expect.poll(kinds).toEqual(['rect', 'ellipse'])

  // Words that are being written have their own.
  await page.keyboard.press('t')
  await page.mouse.click(x - 150, y + 100)
  await page.keyboard.type('Sun')
  await page.locator('[data-draw-text] textarea').click({ button: 'right' })
  await page.getByRole('menuitem', { name: /^Select all/ }).click()
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Escape')
  await expect.poll(kinds).toEqual(['rect', 'ellipse'])
})

test('the next day it is found in the hub as it was left', async () => {
  await expect.poll(() => page.getByTestId('document-state').textContent()).toBe('Saved')
  // Where the sheet stands in the window depends on the panels beside it; how the shapes stand to each other does not.
  const apart = async () => {
    const [first, last] = await Promise.all([drawn().first().boundingBox(), place()])
    return [(last?.x ?? 0) - (first?.x ?? 0), (last?.y ?? 0) - (first?.y ?? 0), last?.width ?? 0].map(Math.round)
  }
  const [before, between] = [await stored(), await apart()]
  await application.stop()
  await start()
  await page.evaluate('__zvView.getState().goDraw()')
  await page.getByTestId('hub-own').getByRole('button').first().click()
  await expect.poll(() => drawn().count()).toBe(2)
  expect(await stored()).toEqual(before)
  await expect.poll(apart).toEqual(between)
}, 120_000)

test('what a newer version wrote into a drawing is still there after a change', async () => {
  const { layers, ...doc } = normalizeDrawDoc(await stored())
  const later = layers.map((layer) => ({
    ...layer,
    later: [1],
    ...('objects' in layer && { objects: layer.objects.map((object) => ({ ...object, later: { is: 'kept' } })) }),
  }))
  const draft = JSON.stringify({ docType: 'draw', title: 'Later', body: { ...doc, layers: later, later: true } })
  await page.evaluate(`api.documents.list().then(async ([earlier]) => {
    const { id } = await api.documents.create(${draft})
    await api.documents.delete(earlier.id)
    __zvView.getState().goDocument(id)
  })`)
  await page.getByText('Later', { exact: true }).first().waitFor()
  await expect.poll(() => drawn().count()).toBe(2)
  const [x, y] = await middle()
  await page.keyboard.press('m')
  await drag([x - 300, y + 100], [x - 200, y + 150])
  await expect.poll(kinds).toEqual(['rect', 'ellipse', 'rect'])
  expect(await stored()).toMatchObject({
    later: true,
    layers: [{ later: [1], objects: [{ later: { is: 'kept' } }, { later: { is: 'kept' } }, {}] }],
  })
})

test('a leaf by the pen, a heading and a stroke of the brush are kept, and each is one step', async () => {
  await page.evaluate(`api.documents.list().then((all) => Promise.all(all.map(({ id }) => api.documents.delete(id))))`)
  await page.evaluate('__zvView.getState().goDraw()')
  await page.getByTestId('hub-size-landscape-1920').click()
  const [x, y] = await middle()
  const click = async (to: Point) => drag(to, to)
  await page.keyboard.press('p')
  await drag([x - 200, y + 100], [x - 240, y])
  await drag([x, y - 150], [x + 40, y - 160])
  await click([x - 200, y + 100])
  await expect.poll(kinds).toEqual(['pen'])

  await page.keyboard.press('t')
  await click([x + 100, y - 100])
  await page.getByTestId('draw-text-editor').waitFor()
  await page.keyboard.type('A leaf')
  await page.keyboard.press('Escape')
  await expect.poll(kinds).toEqual(['pen', 'text'])

  // The first stroke makes the layer that it is painted on.
  await page.keyboard.press('b')
  await drag([x, y + 100], [x + 200, y + 100])
  const painted = async () => JSON.stringify(await stored()).includes('data:image/png')
  await expect.poll(painted).toBe(true)

  await page.keyboard.press('Control+z')
  await expect.poll(painted).toBe(false)
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await expect.poll(async () => (await stored()).layers.flatMap(({ objects = [] }) => objects.map(({ type }) => type))).toEqual(['path'])
})

test('a mark is united, sized in millimetres, coloured and masked, and goes back step by step', async () => {
  await page.evaluate(`api.documents.list().then((all) => Promise.all(all.map(({ id }) => api.documents.delete(id))))`)
  await page.evaluate('__zvView.getState().goDraw()')
  await page.getByTestId('hub-size-landscape-1920').click()
  const [x, y] = await middle()
  const looks = async () =>
    (await stored()).layers
      .flatMap(({ objects }) => objects as { type: string; fill?: { type: string } }[])
      .map(({ fill, type }) => fill?.type ?? type)
  const tab = (name: string) => page.getByRole('tab', { name, exact: true }).click()
  for (const left of [x - 200, x - 100]) {
    await page.keyboard.press('l')
    await drag([left, y - 100], [left + 200, y + 100])
  }
  await page.keyboard.press('Control+a')
  await tab('Path')
  await page.getByTestId('draw-object.unite').click()
  await tab('Home')
  await page.getByTestId('draw-fill').click()
  await page.getByRole('button', { name: 'Radial gradient' }).click()
  await page.keyboard.press('Escape')
  await expect.poll(looks).toEqual(['radial'])
  const width = page.getByTestId('draw-place-w')
  await width.fill('10mm*2')
  await width.press('Enter')
  // 72 dots an inch.
  await expect.poll(() => width.inputValue()).toBe('56.69')

  await page.keyboard.press('m')
  await drag([x - 20, y - 20], [x + 200, y + 150])
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+7')
  await expect.poll(looks).toEqual(['group'])
  const undo = page.getByTestId('draw-edit.undo')
  while (await undo.isEnabled()) await undo.click()
  await expect.poll(looks).toEqual([])
})

test('by keys alone a shape gets its size, a path is drawn and a layer named, and each time the keyboard is back in the drawing', async () => {
  await page.evaluate(`api.documents.list().then((all) => Promise.all(all.map(({ id }) => api.documents.delete(id))))`)
  await page.evaluate('__zvView.getState().goDraw()')
  const { keyboard } = page
  const press = async (...keys: string[]) => {
    for (const key of keys) await keyboard.press(key)
  }
  const focused = () => page.evaluate(`document.activeElement.getAttribute('aria-label') ?? document.activeElement.textContent.trim()`)
  const reach = async (name: string, key = 'Tab') => {
    for (let count = 0; count < 40 && (await focused()) !== name; count++) await keyboard.press(key)
    expect(await focused()).toBe(name)
  }
  await page.getByTestId('hub-size-landscape-1920').press('Enter')
  await expect.poll(focused).toBe('Drawing')

  await press('m', 'Enter', 'F6')
  await reach('Width')
  await keyboard.type('400')
  await press('Enter')
  expect(await focused()).toBe('Drawing')
  await expect.poll(() => page.getByTestId('draw-place-w').inputValue()).toBe('400')

  // The second anchor is bent, the third is a corner.
  await press('Escape', 'p', 'Enter', 'Enter', 'Enter')
  await press('Shift+ArrowRight', 'Enter', 'Shift+ArrowDown', 'Enter', 'Shift+ArrowLeft', 'Enter', 'Enter', 'Escape', 'Escape', 'Escape')
  await expect.poll(kinds).toEqual(['rect', 'pen'])

  await press('F6', 'F6')
  await reach('Layers', 'ArrowUp')
  await press('Enter')
  await reach('Lock layer')
  await reach('Layer 1')
  await press('F2')
  await keyboard.type('Ground')
  await press('Enter')
  await expect.poll(focused).toBe('Ground')
  await press('Escape')
  await expect.poll(focused).toBe('Drawing')
  await expect.poll(async () => (await stored()).layers).toMatchObject([{ name: 'Ground' }])
})
