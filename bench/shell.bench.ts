// The frame around the screens: how soon another one stands, what a step of dragging the sidebar costs, and what is drawn while nobody
// touches the window.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { startApplication } from '../e2e/application.ts'
import type { Row } from './row.ts'
import { makeWorkspace } from './workspace.ts'

export const title = 'The window shell with 500 desks'

const SIZE = { desks: 500, widgets: 5000, tables: 0, rows: 0, events: 0, documents: 100, activity: 0, workItems: 100 }
const SCREENS = ['home', 'rooms', 'attention', 'calendar', 'projects', 'files', 'trash', 'all-tasks'].map((kind) => ({ kind }))
const VIEWS = [...SCREENS, { kind: 'task', taskId: 'desk-1' }, { kind: 'task', taskId: 'desk-2' }]

/** From the change of the view to the end of the frame in which the sheet shows something else. */
const CHANGE = `(view) => new Promise((done) => {
  const shown = () => document.querySelector('main')?.textContent
  const before = shown()
  const start = performance.now()
  const channel = new MessageChannel()
  channel.port1.onmessage = () => done(performance.now() - start)
  const look = () => (shown() === before && performance.now() - start < 5000 ? requestAnimationFrame(look) : channel.port2.postMessage(0))
  __zvView.getState().go(view)
  requestAnimationFrame(look)
})`
/** What the page works for each frame, from its beginning until it is handed on. */
const WATCH = `(() => {
  const costs = (globalThis.frameCosts = [])
  const channel = new MessageChannel()
  let start = 0
  channel.port1.onmessage = () => costs.push(performance.now() - start)
  const tick = () => {
    start = performance.now()
    channel.port2.postMessage(0)
    globalThis.frameWatch = requestAnimationFrame(tick)
  }
  tick()
})()`

const sorted = (values: number[]) => values.sort((a, b) => a - b)
const part = (values: number[], share: number) => sorted(values)[Math.floor((values.length - 1) * share)] ?? 0

async function dragSidebar(page: Page): Promise<number[]> {
  const box = await page.getByRole('separator', { name: 'Resize the workspace panel' }).boundingBox()
  if (!box) throw new Error('The sidebar has no edge to drag.')
  const x = box.x + box.width / 2
  await page.mouse.move(x, 400)
  await page.mouse.down()
  await page.evaluate(WATCH)
  for (let step = 0; step < 120; step++) await page.mouse.move(x + 80 * Math.sin(step / 12), 400)
  const costs = (await page.evaluate('(cancelAnimationFrame(frameWatch), frameCosts)')) as number[]
  await page.mouse.up()
  return costs
}

async function drawnWhileIdle(page: Page, seconds: number): Promise<number> {
  const session = await page.context().newCDPSession(page)
  let drawn = 0
  session.on('Tracing.dataCollected', ({ value }) => {
    drawn += value.filter(({ name }) => (name as unknown) === 'Paint').length
  })
  await session.send('Tracing.start', { transferMode: 'ReportEvents', traceConfig: { includedCategories: ['devtools.timeline'] } })
  await page.waitForTimeout(seconds * 1000)
  const complete = new Promise((done) => session.once('Tracing.tracingComplete', done))
  await session.send('Tracing.end')
  await complete
  return drawn
}

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-shell-'))
  makeWorkspace(folder, SIZE)
  const { page, stop } = await startApplication({ folder })
  try {
    await page.getByTestId('palette-field').waitFor()
    await page.waitForTimeout(3000)
    const changes: number[] = []
    for (let round = 0; round < 6; round++) {
      for (const view of VIEWS) {
        const taken = (await page.evaluate(`(${CHANGE})(${JSON.stringify(view)})`)) as number
        // The first time a screen loads its code.
        if (round) changes.push(taken)
        await page.waitForTimeout(150)
      }
    }
    const costs = await dragSidebar(page)
    await page.mouse.move(700, 20)
    await page.waitForTimeout(3000)
    return [
      { name: `another screen (median of ${changes.length})`, value: part(changes, 0.5), unit: 'ms', target: 100 },
      { name: 'another screen, nine of ten', value: part(changes, 0.9), unit: 'ms' },
      {
        name: `a frame while the sidebar is dragged over a desk (median of ${costs.length})`,
        value: part(costs, 0.5),
        unit: 'ms',
        target: 20,
      },
      { name: 'nineteen of twenty such frames', value: part(costs, 0.95), unit: 'ms', target: 20 },
      { name: 'pictures drawn in 5 s without a touch', value: await drawnWhileIdle(page, 5), unit: '', target: 0 },
    ]
  } finally {
    await stop()
    rmSync(folder, { recursive: true, force: true })
  }
}
