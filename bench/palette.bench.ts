// The command palette in the real window: from the key to the frame that shows its list, with 5,000 rooms, desks and tasks.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startApplication } from '../e2e/application.ts'
import type { Row } from './row.ts'
import { makeWorkspace } from './workspace.ts'

export const title = 'The command palette with 5,000 nodes'

const SIZE = { desks: 4870, widgets: 2000, tables: 0, rows: 0, events: 0, documents: 200, activity: 0, workItems: 8 }
const WORDS = ['garden', 'paper map', 'invoice', 'morning light', 'book']

/** Notes for every key how long the page worked until its new list stood, and until the frame that shows it. */
const WATCH = `(() => {
  globalThis.taken = []
  addEventListener('input', () => {
    const pressed = performance.now()
    const channel = new MessageChannel()
    queueMicrotask(() => {})
    requestAnimationFrame(() => {
      const list = document.querySelector('[role=listbox]')
      list.getBoundingClientRect()
      const work = globalThis.rendered - pressed
      channel.port1.onmessage = () => taken.push({ work, frame: performance.now() - pressed })
      channel.port2.postMessage(0)
    })
  }, true)
  new MutationObserver(() => { globalThis.rendered = performance.now() }).observe(document.body, { childList: true, subtree: true, characterData: true, attributes: true })
})()`

const middle = (values: number[]): number => values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-palette-'))
  makeWorkspace(folder, SIZE)
  const { page, stop } = await startApplication({ folder })
  try {
    await page.getByTestId('palette-field').waitFor()
    await page.waitForTimeout(3000)
    await page.evaluate(WATCH)
    const opened: number[] = []
    for (const words of WORDS) {
      const start = Date.now()
      await page.keyboard.press('Control+k')
      await page.getByRole('combobox', { name: 'Search or run a command' }).waitFor()
      opened.push(Date.now() - start)
      await page.keyboard.type(words, { delay: 60 })
      await page.waitForTimeout(300)
      await page.keyboard.press('Escape')
    }
    const taken = (await page.evaluate('taken')) as { work: number; frame: number }[]
    return [
      { name: `key to new list (median of ${taken.length} keys)`, value: middle(taken.map(({ work }) => work)), unit: 'ms', target: 16 },
      { name: 'key to the frame that shows it', value: middle(taken.map(({ frame }) => frame)), unit: 'ms' },
      { name: 'opening, as the driver sees it', value: middle(opened), unit: 'ms' },
    ]
  } finally {
    await stop()
    rmSync(folder, { recursive: true, force: true })
  }
}
