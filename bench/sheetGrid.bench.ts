// The sheet under the hand, in the real window with real keys: how soon a letter shows, and whether a long sheet keeps up.
import type { CDPSession, Page } from 'playwright-core'
import { startApplication } from '../e2e/application.ts'
import type { Row } from './row.ts'

export const title = 'The sheet grid'

const STEP = 1000 / 60
const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))

/** Opens a new sheet and tells how long it took from there to the first cells. */
const openSheet = (rows: string) => `(async () => {
  const rows = ${rows}
  const columns = rows[0].map((_, c) => String.fromCharCode(65 + c))
  const sheet = { id: 'one', name: 'Sheet 1', columns, rows }
  const made = await api.documents.create({ docType: 'sheet', title: 'Long', body: { version: 2, sheets: [sheet], activeSheet: 0 } })
  __zvView.getState().goHome()
  await new Promise((done) => setTimeout(done, 500))
  const start = performance.now()
  __zvView.getState().goDocument(made.id)
  return new Promise((done) => {
    const look = () => document.querySelector('[data-sheet-grid] [data-row-head]')
      ? requestAnimationFrame(() => setTimeout(() => done(performance.now() - start)))
      : requestAnimationFrame(look)
    look()
  })
})()`

/** From a real event of that type to the picture after it. */
const watchPaint = (type: string) => `(() => {
  globalThis.__painted = new Promise((done) => addEventListener('${type}', (event) => {
    const start = event.timeStamp
    requestAnimationFrame(() => setTimeout(() => done(performance.now() - start)))
  }, { capture: true, once: true }))
})()`

async function painted(page: Page, type: string, act: () => Promise<unknown>): Promise<number> {
  await page.evaluate(watchPaint(type))
  await act()
  return (await page.evaluate('__painted')) as number
}

async function median(times: number, take: (index: number) => Promise<number>): Promise<number> {
  const taken: number[] = []
  for (let index = 0; index < times; index++) taken.push(await take(index))
  return taken.sort((a, b) => a - b)[Math.floor(times / 2)] ?? Number.NaN
}

/** A wheel turned once a frame; the time between pictures and the script each of them costs. */
async function scroll(page: Page, devtools: CDPSession, deltaY: number): Promise<{ frame: number; script: number; longest: number }> {
  await page.evaluate(`(() => {
    const seen = globalThis.__seen = { gaps: [], tasks: [0], on: true }
    let last = performance.now()
    const tick = (now) => { seen.gaps.push(now - last); last = now; if (seen.on) requestAnimationFrame(tick) }
    requestAnimationFrame(tick)
    seen.observer = new PerformanceObserver((list) => { for (const { duration } of list.getEntries()) seen.tasks.push(duration) })
    seen.observer.observe({ entryTypes: ['longtask'] })
  })()`)
  const scriptTime = async () =>
    (await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? Number.NaN
  const before = await scriptTime()
  const start = performance.now()
  for (let step = 0; step < 240; step++) {
    devtools.send('Input.dispatchMouseEvent', { type: 'mouseWheel', x: 800, y: 500, deltaX: 0, deltaY }).catch(() => {})
    await pause(Math.max(0, start + (step + 1) * STEP - performance.now()))
  }
  const script = (await scriptTime()) - before
  const { gaps, tasks } = (await page.evaluate(
    '(() => { __seen.on = false; __seen.observer.disconnect(); return { gaps: __seen.gaps.slice(2), tasks: __seen.tasks } })()',
  )) as { gaps: number[]; tasks: number[] }
  gaps.sort((a, b) => a - b)
  return { frame: gaps[Math.floor(gaps.length * 0.95)] ?? Number.NaN, script: (script * 1000) / gaps.length, longest: Math.max(...tasks) }
}

const press = (page: Page, r: number, c: number) =>
  page.locator('[data-sheet-grid]').click({ position: { x: 44 + c * 100 + 50, y: 44 + r * 24 + 12 } })

export async function run(): Promise<Row[]> {
  const application = await startApplication()
  const { page } = application
  try {
    const rows: Row[] = []
    const devtools = await page.context().newCDPSession(page)
    await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })

    const long = "Array.from({ length: 100000 }, (_, r) => Array.from({ length: 20 }, (_, c) => c ? String(r * c % 9973) : 'Item ' + r))"
    rows.push({
      name: '100,000 x 20 cells, from the click to the first cells',
      value: (await page.evaluate(openSheet(long))) as number,
      unit: 'ms',
      target: 1500,
    })
    await press(page, 3, 3)
    for (const [name, delta] of [
      ['slowly', 40],
      ['fast', 2400],
    ] as const) {
      const { frame, script, longest } = await scroll(page, devtools, delta)
      const hold = 'the script of a picture takes a few milliseconds; the rest is painting, here without a graphics card'
      rows.push({ name: `scrolling them ${name}, one picture (95 %, in software)`, value: frame, unit: 'ms', target: 17, hold })
      rows.push({ name: `scrolling them ${name}, script for one picture`, value: script, unit: 'ms', target: 8 })
      rows.push({ name: `scrolling them ${name}, longest task`, value: longest, unit: 'ms', target: 50 })
    }
    await page.keyboard.press('Control+Home')
    await pause(300)
    const key = await median(11, () => painted(page, 'keydown', () => page.keyboard.type('7')))
    rows.push({ name: 'a key to its letter in the long sheet, in software', value: key, unit: 'ms', target: 16 })
    await page.keyboard.press('Escape')
    const move = await median(11, () => painted(page, 'keydown', () => page.keyboard.press('ArrowDown')))
    rows.push({ name: 'an arrow to the next cell, in software', value: move, unit: 'ms', target: 16 })
    const typed = await median(11, async () => {
      await page.keyboard.type('12')
      return painted(page, 'keydown', () => page.keyboard.press('Enter'))
    })
    rows.push({ name: 'Enter to the typed value', value: typed, unit: 'ms', target: 50 })

    await page.evaluate(openSheet("[['1', '2'], ...Array.from({ length: 10000 }, (_, r) => ['=A1*' + (r + 2), '=A' + (r + 1) + '+$A$1'])]"))
    await press(page, 0, 0)
    const dependants = await median(11, async (index) => {
      await page.keyboard.type(String(index + 3))
      const taken = await painted(page, 'keydown', () => page.keyboard.press('Enter'))
      await page.keyboard.press('ArrowUp')
      return taken
    })
    rows.push({ name: 'Enter to the pictures of 20,000 dependants', value: dependants, unit: 'ms', target: 50 })

    await page.evaluate(
      openSheet("Array.from({ length: 5000 }, (_, r) => Array.from({ length: 20 }, (_, c) => c ? String(r * c) : 'Item ' + r))"),
    )
    await press(page, 0, 0)
    await page.keyboard.press('Control+a')
    const copy = await median(
      5,
      () =>
        page.evaluate(`(() => {
        const data = new DataTransfer()
        const start = performance.now()
        document.activeElement.dispatchEvent(new ClipboardEvent('copy', { clipboardData: data, bubbles: true, cancelable: true }))
        if (data.getData('text/plain').split('\\n').length < 5000) throw new Error('Not every row was copied.')
        return performance.now() - start
      })()`) as Promise<number>,
    )
    rows.push({ name: 'copy of 100,000 cells', value: copy, unit: 'ms', target: 200 })

    await page.evaluate(openSheet("Array.from({ length: 100 }, () => Array(20).fill(''))"))
    await press(page, 0, 0)
    const paste = await median(
      5,
      (index) =>
        page.evaluate(`(async () => {
        const text = Array.from({ length: 5000 }, (_, r) => Array.from({ length: 10 }, (_, c) => r * c + ${index}).join('\\t')).join('\\n')
        const data = new DataTransfer()
        data.setData('text/plain', text)
        const start = performance.now()
        document.activeElement.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true }))
        return new Promise((done) => requestAnimationFrame(() => setTimeout(() => done(performance.now() - start))))
      })()`) as Promise<number>,
    )
    rows.push({ name: 'paste of 5,000 x 10 cells', value: paste, unit: 'ms', target: 1000 })
    return rows
  } finally {
    await application.end()
  }
}
