// A desk made by hand, by keys and by pasting; every step can be undone, and all of it is there after a restart.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

interface Widget {
  kind: string
  content: string
  x: number
  y: number
}
interface Exposed {
  api: { nodes: { create(draft: object): Promise<{ id: string }> }; widgets: { listByTask(id: string): Promise<Widget[]> } }
  __zvView: { getState(): { goTask(id: string): void } }
  __zvUndo: { getState(): { busy: boolean } }
  __zvWidgets: { getState(): { widgets: Widget[]; layoutHydratedFor: string | null; dockInset: number } }
}

let application: Application
let page: Page
let desk: string
beforeAll(async () => {
  application = await startApplication()
  page = application.page
}, 120_000)
afterAll(() => application.end())

const shown = () => page.evaluate(() => (window as unknown as Exposed).__zvWidgets.getState().widgets)
const kinds = async () => (await shown()).map(({ kind }) => kind)
const stored = (id: string) => page.evaluate((deskId) => (window as unknown as Exposed).api.widgets.listByTask(deskId), id)
const press = (key: string) => page.keyboard.press(key)
/** While one step is undone, further keys are dropped. */
async function step(key: 'Control+z' | 'Control+Shift+z') {
  await expect.poll(() => page.evaluate(() => (window as unknown as Exposed).__zvUndo.getState().busy)).toBe(false)
  await press(key)
}

async function copy(forms: Record<string, string>) {
  await page.evaluate(async (given) => {
    const blobs = Object.entries(given).map(([type, text]) => [type, new Blob([text], { type })])
    await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(blobs))])
  }, forms)
}

async function openNewDesk() {
  desk = await page.evaluate(async () => {
    const { api, __zvView } = window as unknown as Exposed
    const { id } = await api.nodes.create({ kind: 'task', title: 'Studio' })
    __zvView.getState().goTask(id)
    return id
  })
  await expect.poll(() => page.evaluate(() => (window as unknown as Exposed).__zvWidgets.getState().layoutHydratedFor)).toBe(desk)
}

test('a desk is made by mouse, keys and pasting, and each step goes with one Undo', async () => {
  await openNewDesk()
  const canvas = await page.getByTestId('desk-canvas').boundingBox()
  const middle = { x: (canvas?.x ?? 0) + (canvas?.width ?? 0) * 0.6, y: (canvas?.y ?? 0) + 160 }

  // Right beside the sidebar, which would cover half of what is put there.
  const inset = await page.evaluate(() => (window as unknown as Exposed).__zvWidgets.getState().dockInset)
  await page.mouse.click((canvas?.x ?? 0) + inset + 30, middle.y, { button: 'right' })
  await page.getByTestId('canvas-ctx-add-object').hover()
  await page.getByRole('menuitem', { name: 'Notes' }).hover()
  await page.getByTestId('canvas-ctx-add-sticky').click()
  await page.locator('[data-widget-kind=sticky] textarea').waitFor()
  await expect.poll(async () => (await page.locator('[data-widget-kind=sticky]').boundingBox())?.x).toBeGreaterThan(inset)
  await page.keyboard.type('Ring Maya')
  await press('Escape')
  await page.mouse.click(middle.x, middle.y + 500)
  // Typed on before there is a field, the words are no further commands.
  await page.keyboard.type('nDoors at 11')
  await expect.poll(() => page.locator('[data-widget-kind=note] textarea').inputValue()).toBe('Doors at 11')
  expect(await kinds()).toEqual(['sticky', 'note'])
  await page.mouse.click(middle.x, middle.y + 500)

  await copy({ 'text/plain': 'Name\tCost\nClay\t640' })
  await press('Control+v')
  await expect.poll(kinds).toEqual(['sticky', 'note', 'table'])
  await copy({ 'text/plain': 'Just\nwords' })
  await press('Control+v')
  await expect.poll(async () => (await shown()).at(-1)?.content).toBe('Just\nwords')

  await press('Control+a')
  await press('Control+c')
  await press('Control+v')
  await expect.poll(async () => (await shown()).length).toBe(8)
  for (const left of [4, 3, 2, 1]) {
    await step('Control+z')
    await expect.poll(async () => (await shown()).length).toBe(left)
  }
  for (const back of [2, 3, 4]) {
    await step('Control+Shift+z')
    await expect.poll(async () => (await shown()).length).toBe(back)
  }
})

test('tidying up and what is removed come back, also after a restart', async () => {
  const places = async () => (await shown()).map(({ kind, x, y }) => `${kind} ${x} ${y}`).sort()
  const before = await places()
  await page.getByTestId('desk-tidy').click()
  await expect.poll(places).not.toEqual(before)
  const tidy = await places()
  await step('Control+z')
  await expect.poll(places).toEqual(before)
  await step('Control+Shift+z')
  await expect.poll(places).toEqual(tidy)

  await page.locator('[data-widget-kind=table] [data-widget-header]').click({ button: 'right' })
  await page.getByTestId('ctx-core-move-to-trash').click()
  await expect.poll(async () => (await shown()).length).toBe(3)
  await page.getByTestId('undo-toast-undo').click()
  await expect.poll(async () => (await shown()).length).toBe(4)

  const all = (await stored(desk)).map(({ kind, content }) => [kind, content])
  await application.stop()
  application = await startApplication({ folder: application.folder })
  page = application.page
  await expect.poll(kinds).toHaveLength(4)
  expect((await stored(desk)).map(({ kind, content }) => [kind, content])).toEqual(all)
})
