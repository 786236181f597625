// One desk in all its views: what is on it stays as it is, each gesture is one step, and the choice is there after a restart.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

interface Exposed {
  api: {
    nodes: { create(draft: object): Promise<{ id: string }> }
    snapshots: { list(deskId: string): Promise<unknown[]> }
    widgets: { create(draft: object): Promise<{ id: string }>; listByTask(id: string): Promise<{ id: string; status: string | null }[]> }
  }
  __zvView: { getState(): { goTask(id: string): void; view: { taskId?: string } } }
  __zvNodes: { getState(): { refresh(): Promise<void> } }
  __zvUndo: { getState(): { past: { label: string }[] } }
}
const folder = mkdtempSync(join(tmpdir(), 'ombrix-views-'))
let application: Application | undefined
afterAll(async () => {
  await application?.end()
  rmSync(folder, { recursive: true, force: true })
})

const steps = (page: Page) => page.evaluate(() => (window as unknown as Exposed).__zvUndo.getState().past.map(({ label }) => label))
async function choose(page: Page, view: string) {
  await page.getByTestId('desk-view-selector').click()
  await page.getByTestId(`desk-view-${view}`).click()
}

test('a desk keeps what is written in it through every view, and its tiles through a restart', async () => {
  application = await startApplication({ folder })
  let { page } = application
  const { desk, note } = await page.evaluate(async () => {
    const { api, __zvView, __zvNodes } = window as unknown as Exposed
    const made = await api.nodes.create({ kind: 'task', title: 'Studio opening' })
    const place = { taskId: made.id, width: 280, height: 200 }
    const first = await api.widgets.create({ ...place, kind: 'note', title: 'Opening day', content: 'Doors at 11', x: 40, y: 80 })
    await api.widgets.create({ ...place, kind: 'note', title: 'Suppliers', content: 'Clay', x: 360, y: 80 })
    await __zvNodes.getState().refresh()
    __zvView.getState().goTask(made.id)
    return { desk: made.id, note: first.id }
  })
  const body = page.locator(`[data-widget-id="${note}"] [data-widget-body]`)
  await body.getByText('Doors at 11').click()
  await body.locator('textarea').waitFor()
  await page.keyboard.press('End')
  await page.keyboard.type(', tea at noon')
  // Its field goes as soon as it is left. The buttons of the note are still next.
  await page.keyboard.press('Shift+Tab')
  await page.locator(`[data-widget-id="${note}"] button:focus`).waitFor()
  // The same element, with all that belongs to it, not one that was made again.
  await body.evaluate((element) => element.setAttribute('data-same', ''))

  await choose(page, 'workcentre')
  const tile = page.locator(`[data-tile][data-widget-id="${note}"]`)
  await tile.waitFor()
  expect(await body.getAttribute('data-same')).toBe('')
  await body.getByText('Doors at 11, tea at noon').waitFor()
  const before = await tile.boundingBox()
  await tile.focus()
  await page.keyboard.press('Alt+ArrowDown')
  await page.keyboard.press('Alt+ArrowRight')
  await page.keyboard.press('Alt+Shift+ArrowLeft')
  await expect.poll(async () => (await tile.boundingBox())?.width).not.toBe(before?.width)
  const tiled = async (on: Page) => on.locator(`[data-tile][data-widget-id="${note}"]`).boundingBox()

  await choose(page, 'columns')
  await page.getByTestId(`board-card-${note}`).dragTo(page.locator('[data-column-id=done]'))
  const status = () =>
    page.evaluate(async (id) => (await (window as unknown as Exposed).api.widgets.listByTask(id)).map((widget) => widget.status), desk)
  await expect.poll(status).toContain('done')
  expect((await steps(page)).at(-1)).toBe('Change status')
  await page.keyboard.press('Control+z')
  await expect.poll(status).toEqual([null, null])

  await choose(page, 'list')
  await page.getByTestId(`desk-object-${note}`).click()
  await page.locator('[data-full-view]').getByText('Doors at 11, tea at noon').waitFor()
  await page.keyboard.press('Escape')
  await page.locator('[data-full-view]').waitFor({ state: 'detached' })
  // The keyboard comes along, and back to the row.
  await page.keyboard.press('Enter')
  await page.locator('[data-full-view] :focus').waitFor()
  await page.keyboard.press('Tab')
  await page.locator('[data-full-view] button:focus').waitFor()
  await page.keyboard.press('Escape')
  await page.locator(`[data-testid="desk-object-${note}"]:focus`).waitFor()

  await choose(page, 'focus')
  const pane = page.locator('[data-focus-pane]')
  const group = 'Open group of 2 — Opening day + Suppliers (open)'
  await pane.getByText('Doors at 11').click()
  await page.keyboard.press('Control+End')
  await page.keyboard.type(', cake')
  await page.getByTestId('focus-dock').getByRole('button', { name: 'Suppliers' }).dragTo(pane)
  await page.getByRole('button', { name: group }).waitFor()
  await pane.getByText('Doors at 11, tea at noon, cake').waitFor()

  await choose(page, 'workcentre')
  await tile.getByText('cake').waitFor()
  await (await tile.elementHandle())?.waitForElementState('stable')
  const last = await tiled(page)
  await application.stop()
  application = await startApplication({ folder })
  page = application.page
  await page.locator(`[data-tile][data-widget-id="${note}"]`).waitFor()
  await expect.poll(() => tiled(page)).toEqual(last)
  await choose(page, 'focus')
  await page.getByRole('button', { name: group }).waitFor()
  await choose(page, 'workcentre')
})

test('a desk from a template, a wire that carries what is typed, and the way back to how it was', async () => {
  if (!application) throw new Error('the window is gone')
  const { page } = application
  // Typed faster than the palette loads.
  await page.keyboard.press('Control+k')
  await page.keyboard.type('new desk')
  await page.getByRole('option', { name: /New desk/ }).click()
  await page.getByRole('button', { name: /Writing/ }).click()
  await page.getByRole('button', { name: 'Create desk' }).click()
  const frame = (text: string) => page.locator('[data-widget-id]').filter({ hasText: text })
  await frame('Outline').waitFor()
  expect(await page.getByTestId('context-health-strip').count()).toBe(0)

  const link = page.getByRole('menuitem', { name: 'Link to another work widget' })
  // A widget that the pointer has just reached comes alive first, and the desk may still move.
  const openMenu = async () => {
    await frame('Outline').hover()
    await frame('Outline')
      .getByRole('button', { name: /^More/ })
      .click({ timeout: 8000 })
      .catch(() => {})
    return link.waitFor({ timeout: 8000 }).then(
      () => true,
      () => false,
    )
  }
  await expect.poll(openMenu).toBe(true)
  await link.click()
  await frame('Ideas / cuts').click({ position: { x: 100, y: 200 } })
  await page.getByTestId('link-intent-mirror').click()
  await page.keyboard.press('Escape')
  // The state of before, to which the desk goes back below.
  const stored = () =>
    page.evaluate(async () => {
      const { api, __zvView } = window as unknown as Exposed
      return (await api.snapshots.list(__zvView.getState().view.taskId ?? '')).length
    })
  await expect.poll(stored).toBeGreaterThan(0)
  await frame('Outline').locator('[data-widget-body]').click()
  await page.keyboard.press('Control+a')
  await page.keyboard.type('Chapter one')
  await expect.poll(() => frame('Chapter one').count()).toBe(2)

  await page.getByTestId('floating-toolbar').hover()
  await page.getByRole('menuitem', { name: 'History' }).click()
  await page.getByTestId('history-restore').waitFor()
  await page.locator('[data-testid^=history-snap-]').last().click()
  await page.getByTestId('history-preview').getByText('Ideas / cuts').waitFor()
  await page.getByTestId('history-restore').click()
  await page.getByTestId('history-panel').waitFor({ state: 'hidden' })
  await frame('Ideas / cuts').waitFor()
  await page.keyboard.press('Control+z')
  await expect.poll(() => frame('Chapter one').count()).toBe(2)
})
