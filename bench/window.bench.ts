// The real window: how soon it paints, what a call costs, and what it uses while nobody touches it.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startApplication } from '../e2e/application.ts'
import { startBrowser } from '../main/platform/browser.ts'
import { memoryOf, ownMemoryOf, processorShare, sumOfProcesses } from './processes.ts'
import type { Row } from './row.ts'

export const title = 'The window'

/** The first picture, and the one in which the start screen stands. */
const PAINTS = `new Promise((done) => {
  const look = () => {
    const [first] = performance.getEntriesByName('first-contentful-paint')
    const [screen] = performance.getEntriesByName('screen:first')
    if (first && screen) done([first, screen].map((paint) => performance.timeOrigin + paint.startTime))
    else setTimeout(look, 20)
  }
  look()
})`

async function paints(folder: string): Promise<[first: number, screen: number]> {
  const started = Date.now()
  const application = await startApplication({ folder })
  const [first, screen] = (await application.page.evaluate(PAINTS)) as [number, number]
  await application.stop()
  return [first - started, screen - started]
}

const timed = (call: string, times: number) => `(async () => {
  const taken = []
  for (let k = 0; k < ${times}; k++) {
    const start = performance.now()
    await ${call}
    taken.push(performance.now() - start)
  }
  return taken.sort((a, b) => a - b)[${Math.floor(times / 2)}]
})()`

async function memoryOfEmptyPage(folder: string): Promise<number> {
  const { pipe, process: browser, close } = startBrowser({ folder: join(folder, 'empty'), headless: true })
  await pipe.send('Target.createTarget', { url: 'about:blank' })
  await new Promise((done) => setTimeout(done, 15_000))
  const memory = sumOfProcesses(browser.pid ?? 0, memoryOf)
  await close()
  return memory
}

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-bench-'))
  const [first, firstScreen] = await paints(folder)
  const later: [number, number][] = []
  for (let k = 0; k < 5; k++) later.push(await paints(folder))
  const middle = (which: 0 | 1) => later.map((paint) => paint[which]).sort((a, b) => a - b)[2] ?? 0
  const rows: Row[] = [
    { name: 'first paint, first start', value: first, unit: 'ms', target: 2000 },
    { name: 'the start screen is there', value: firstScreen, unit: 'ms' },
    { name: 'first paint, later starts (median of 5)', value: middle(0), unit: 'ms', target: 900 },
    { name: 'the start screen is there', value: middle(1), unit: 'ms' },
  ]

  const application = await startApplication({ folder })
  const { page } = application
  const small = (await page.evaluate(timed("api.nodes.get('nothing')", 500))) as number
  rows.push({ name: 'one small call (median of 500)', value: small, unit: 'ms', target: 1 })
  await page.evaluate(
    "api.documents.create({ id: 'large', docType: 'doc', title: 'Large', body: { text: 'a line of text. '.repeat(65536) } })",
  )
  const large = (await page.evaluate(timed("api.documents.get('large')", 50))) as number
  rows.push({ name: 'one call of 1 MB (median of 50)', value: large, unit: 'ms', target: 25 })

  let memory: { own: number; whole: number } | null = null
  if (process.platform === 'linux') {
    await new Promise((done) => setTimeout(done, 15_000))
    memory = { own: sumOfProcesses(application.pid, ownMemoryOf), whole: sumOfProcesses(application.pid, memoryOf) }
    rows.push({ name: 'memory at rest, all processes', value: memory.own, unit: 'MB', target: 350 })
    const idle = await processorShare(application.pid, 10)
    rows.push({ name: 'idle for 10 s, all processes', value: idle, unit: '% of a core', target: 1 })
  }
  await application.stop()
  if (memory) {
    const peer = { name: 'an empty page in the same browser', value: await memoryOfEmptyPage(folder) }
    rows.push({ name: 'the same with the pages of the program files', value: memory.whole, unit: 'MB', peer })
  }
  rmSync(folder, { recursive: true, force: true })
  return rows
}
