// A diagram from the first shape to the next day: drawn, named, joined, moved, copied, arranged on a second page, and found again.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'
import { atRest, dragTo } from './rest.ts'

const folder = mkdtempSync(join(tmpdir(), 'ombrix-diagram-'))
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
  nodes: { id: string; label: string; shape: string; x: number; y: number }[]
  edges: { source: string; target: string; label?: string }[]
  pages?: Stored[]
}
const stored = () =>
  page.evaluate(
    `api.documents.list().then(async (all) => (await api.documents.get(all.find(({ docType }) => docType === 'map').id)).body)`,
  ) as Promise<Stored>
const shape = (label: string) => page.locator(`[data-node][aria-label="${label}"] > rect`)
async function middleOf(label: string): Promise<[number, number]> {
  const box = await shape(label).boundingBox()
  return [(box?.x ?? 0) + (box?.width ?? 0) / 2, (box?.y ?? 0) + (box?.height ?? 0) / 2]
}
const drag = (from: readonly [number, number], to: readonly [number, number]) => dragTo(page, from, to)
const tool = (id: string) => page.getByTestId(`diagram-rail-${id}`)

test('shapes are drawn, named and joined; a line follows the shape that is moved', async () => {
  await page.getByText('Diagrams', { exact: true }).first().click()
  await page.getByTestId('documents-new-map').click()
  await shape('Start').waitFor()
  await atRest(page)
  const [x, y] = await middleOf('Start')
  await tool('shape:process').click()
  await page.mouse.click(x, y + 160)
  await page.keyboard.press('Enter')
  await page.keyboard.type('Check the order')
  await page.keyboard.press('Enter')
  await shape('Check the order').waitFor()

  const line = page.locator('[data-edge] .obx-edge')
  // The points to draw from follow the shape that was chosen, a moment after the click.
  await page.mouse.click(x, y)
  const port = page.locator('[data-mark^="port bottom"]')
  await expect.poll(async () => Math.abs(((await port.boundingBox())?.x ?? 0) + 4 - x) < 8).toBe(true)
  const from = await port.boundingBox()
  await drag([(from?.x ?? 0) + 4, (from?.y ?? 0) + 4], await middleOf('Check the order'))
  await expect.poll(() => line.count()).toBe(1)
  const before = await line.getAttribute('d')
  await drag(await middleOf('Check the order'), [x + 200, y + 160])
  await expect.poll(() => line.getAttribute('d')).not.toBe(before)

  await page.keyboard.press('Control+z')
  await expect.poll(() => line.getAttribute('d')).toBe(before)
  await page.keyboard.press('Control+Shift+z')
  await expect
    .poll(async () => {
      const { nodes, edges } = await stored()
      const nameOf = (id: string) => nodes.find((node) => node.id === id)?.label
      return edges.map(({ source, target }) => [nameOf(source), nameOf(target)])
    })
    .toEqual([['Start', 'Check the order']])

  const middle = await line.evaluate((path) => {
    const { x, y } = (path as SVGPathElement).getPointAtLength((path as SVGPathElement).getTotalLength() / 2)
    const { left, top } = path.getBoundingClientRect()
    const box = (path as SVGPathElement).getBBox()
    return [left + x - box.x, top + y - box.y] as const
  })
  await page.mouse.click(...middle)
  // What is chosen has a handle there, which takes the presses.
  await page.locator('[data-mark^="insert"]').first().dblclick()
  await page.keyboard.type('by phone')
  await page.keyboard.press('Enter')
  await expect.poll(async () => (await stored()).edges.map(({ label }) => label)).toEqual(['by phone'])
})

test('a shape of the library is searched, and what was copied goes onto another page', async () => {
  await tool('library').click()
  await page.getByPlaceholder(/^Search \d+ shapes/).fill('decision')
  await page.getByRole('button', { name: 'Decision', exact: true }).click()
  await page.getByRole('button', { name: 'Close Shape library' }).click()
  await expect.poll(async () => (await stored()).nodes.length).toBe(3)
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+c')
  await page.getByRole('button', { name: 'Add page' }).click()
  await page.locator('[data-node]').first().waitFor({ state: 'detached' })
  await page.keyboard.press('Control+v')
  await expect.poll(async () => (await stored()).pages?.map(({ nodes, edges }) => [nodes.length, edges.length])).toEqual([[3, 1]])
})

test('the next day it is there as it was left', async () => {
  const before = await stored()
  await application.stop()
  await start()
  const id = await page.evaluate(`api.documents.list().then((all) => all.find(({ docType }) => docType === 'map').id)`)
  await page.evaluate(`__zvView.getState().goDocument('${id}')`)
  await shape('Check the order').waitFor()
  expect(await stored()).toEqual(before)
  await page.getByRole('tab', { name: 'Page 2' }).click()
  await expect.poll(() => page.locator('[data-node]').count()).toBe(3)
}, 120_000)
