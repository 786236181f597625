// A diagram under the hand, in the real window: how soon a large page stands there, and whether a dragged shape keeps up.
import type { Page } from 'playwright-core'
import { startApplication } from '../e2e/application.ts'
import { seededPage } from '../shared/diagrams/routing/seededPage.ts'
import type { Row } from './row.ts'

export const title = 'The diagram canvas'

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))

async function openPage(page: Page): Promise<number> {
  const body = JSON.stringify(seededPage(1_000, 1_500))
  const id = await page.evaluate(`api.documents.create({ docType: 'map', title: 'Large', body: ${body} }).then(({ id }) => id)`)
  const opened = page.evaluate(`(async () => {
    const start = performance.now()
    __zvView.getState().goDocument('${id}')
    while (!document.querySelector('[data-node="n999"]')) await new Promise(requestAnimationFrame)
    return performance.now() - start
  })()`)
  return (await opened) as number
}

/** Moves a shape to and fro; the time from picture to picture, and the script each of them costs. */
async function drag(page: Page): Promise<{ frame: number; late: number; script: number }> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable')
  const scriptTime = async () =>
    (await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? Number.NaN
  const box = await page.locator('[data-node="n500"] > rect').boundingBox()
  const [x, y] = [(box?.x ?? 0) + (box?.width ?? 0) / 2, (box?.y ?? 0) + (box?.height ?? 0) / 2]
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + 8, y + 8)
  await page.evaluate(`(() => {
    const seen = globalThis.__seen = { gaps: [], on: true }
    let last = performance.now()
    const tick = (now) => { seen.gaps.push(now - last); last = now; if (seen.on) requestAnimationFrame(tick) }
    requestAnimationFrame(tick)
  })()`)
  const before = await scriptTime()
  for (let step = 0; step < 90; step++) {
    await page.mouse.move(x + 2 * step, y + 60 * Math.sin(step / 6))
    await pause(12)
  }
  const script = (await scriptTime()) - before
  const gaps = (await page.evaluate('(__seen.on = false, __seen.gaps)')) as number[]
  await page.mouse.up()
  gaps.sort((a, b) => a - b)
  return {
    frame: gaps[Math.floor(gaps.length / 2)] ?? Number.NaN,
    late: gaps[Math.floor(gaps.length * 0.95)] ?? Number.NaN,
    script: (1000 * script) / gaps.length,
  }
}

export async function run(): Promise<Row[]> {
  const application = await startApplication()
  try {
    const { page } = application
    const opened = await openPage(page)
    await pause(1500)
    const whole = await drag(page)
    await page.keyboard.press('Control+0')
    await page.keyboard.press('Shift+Digit2')
    await pause(300)
    const near = await drag(page)
    return [
      { name: 'A page of 1,000 shapes and 1,500 lines opened', value: opened, unit: 'ms', target: 1000 },
      { name: 'One of them dragged, all in view: a frame', value: whole.frame, unit: 'ms', target: 17 },
      { name: '… the slowest of twenty', value: whole.late, unit: 'ms', target: 35 },
      { name: '… script in a frame', value: whole.script, unit: 'ms', target: 8 },
      { name: 'Dragged at its own size: a frame', value: near.frame, unit: 'ms', target: 17 },
      { name: '… script in a frame', value: near.script, unit: 'ms', target: 8 },
    ]
  } finally {
    await application.end()
  }
}
