// Work widgets and sections under the hand: clicked, renamed, copied, pinned and moved.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

interface Widget {
  kind: string
  title: string
  x: number
  pinned: boolean
  parentSectionId: string | null
}

let application: Application
let page: Page
beforeAll(async () => {
  application = await startApplication()
  page = application.page
  await page.evaluate(`(async () => {
    const { id: taskId } = await api.nodes.create({ kind: 'task', title: 'Market' })
    const size = { width: 300, height: 200 }
    const section = await api.widgets.create({ taskId, kind: 'section', title: 'Stall', x: 40, y: 120, ...size })
    await api.widgets.create({ taskId, kind: 'note', title: 'Float', content: 'Coins', x: 0, y: 0, ...size, parentSectionId: section.id })
    __zvView.getState().goTask(taskId)
  })()`)
}, 120_000)
afterAll(() => application.end())

const shown = (kind: string) =>
  page.evaluate<Widget[], string>(
    (wanted) =>
      (globalThis as unknown as { __zvWidgets: { getState(): { widgets: Widget[] } } }).__zvWidgets
        .getState()
        .widgets.filter((widget) => widget.kind === wanted),
    kind,
  )
const undo = async (label: string) => {
  await expect.poll(() => page.evaluate('__zvUndo.getState().past.at(-1)?.label')).toBe(label)
  await page.keyboard.press('Control+z')
  await expect.poll(() => page.evaluate('__zvUndo.getState().busy')).toBe(false)
}

test('a double click on the name of a widget or a section renames it', async () => {
  for (const [kind, before, after] of [
    ['note', 'Float', 'Change'],
    ['section', 'Stall', 'Tent'],
  ] as const) {
    await page.locator(`[data-widget-kind=${kind}]`).getByText(before, { exact: true }).dblclick()
    await page.getByLabel('Name', { exact: true }).fill(after)
    await page.keyboard.press('Enter')
    await expect.poll(async () => (await shown(kind))[0]?.title).toBe(after)
  }
})

test('a section is chosen by its name, copied with what it holds, and the copy moves as one', async () => {
  await page.getByText('Tent', { exact: true }).click()
  await page.keyboard.press('Control+d')
  await expect.poll(async () => (await shown('note')).length).toBe(2)
  await expect.poll(async () => (await shown('section'))[1]?.x).toBe(70)
  const name = page.getByText('Tent', { exact: true }).last()
  const { x, y } = (await name.boundingBox()) ?? { x: 0, y: 0 }
  await page.mouse.move(x + 5, y + 5)
  await page.mouse.down()
  await page.mouse.move(x + 205, y + 405, { steps: 5 })
  await page.mouse.up()
  await expect.poll(async () => (await shown('section'))[1]?.x).toBeGreaterThan(200)
  expect((await shown('note'))[1]?.x).toBe(0)
  await undo('Move work widget')
  await undo('Duplicate work widget')
  await expect.poll(async () => (await shown('note')).length).toBe(1)
})

test('a pin set in the header is one step to undo', async () => {
  await page.getByText('Tent', { exact: true }).hover()
  await page.getByRole('button', { name: 'Pin', exact: true }).click()
  await expect.poll(async () => (await shown('section'))[0]?.pinned).toBe(true)
  await undo('Pin work widget')
  await expect.poll(async () => (await shown('section'))[0]?.pinned).toBe(false)
})
