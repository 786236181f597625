// The desk under the hand, in the real window with real input: how soon it is there, and whether it keeps up.
import { readFileSync } from 'node:fs'
import type { CDPSession, Page } from 'playwright-core'
import { build } from 'vite'
import { startApplication } from '../e2e/application.ts'
import type { Row } from './row.ts'

export const title = 'The desk'

const TEXT = 'Doors at 11. Keep it small and warm: tea, the first kiln load, twelve people at the wheel.'
const SIZES = [100, 1000, 5000]
const STEP = 1000 / 60
const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))

const placeOf = (at: number, count: number) => {
  const columns = Math.ceil(Math.sqrt(count * 0.8))
  return { x: 20 + (at % columns) * 320, y: 20 + Math.floor(at / columns) * 260 }
}
const cards = (count: number) => Array.from({ length: count }, (_, at) => ({ ...placeOf(at, count), title: `Card ${at}`, text: TEXT }))

const makeDesk = (count: number) => `(async () => {
  const desk = await api.nodes.create({ kind: 'task', title: 'Desk of ${count}' })
  const cards = ${JSON.stringify(cards(count))}
  while (cards.length) {
    await Promise.all(cards.splice(0, 50).map(({ x, y, title, text }) =>
      api.widgets.create({ taskId: desk.id, kind: 'note', title, content: text, x, y, width: 300, height: 240 })))
  }
  return desk.id
})()`

/** From the click to the first picture with widgets on it. */
const openDesk = (id: string) => `new Promise((done) => {
  __zvView.getState().goTrash()
  setTimeout(() => {
    const start = performance.now()
    __zvView.getState().goTask('${id}')
    const look = () => {
      if (document.querySelector('[data-canvas-world] [data-widget-body]')) requestAnimationFrame(() => done(performance.now() - start))
      else requestAnimationFrame(look)
    }
    look()
  }, 500)
})`

/** The point by which the nearest of these elements can be taken hold of; one that something lies over cannot. */
const nearestTo = (x: number, y: number, selector: string) => `(() => {
  const points = [...document.querySelectorAll('${selector}')].flatMap((element) => {
    const { left, top } = element.getBoundingClientRect()
    const [x, y] = [left + 60, top + 14]
    return element.contains(document.elementFromPoint(x, y)) ? [[x, y]] : []
  })
  const far = ([left, top]) => Math.hypot(left - ${x}, top - ${y})
  return points.sort((a, b) => far(a) - far(b))[0]
})()`

async function median(times: number, take: () => Promise<number>) {
  const taken: number[] = []
  for (let k = 0; k < times; k++) taken.push(await take())
  return taken.sort((a, b) => a - b)[Math.floor(times / 2)] ?? Number.NaN
}

/** The comparable package as one script, made ready inside the window. */
async function bringPeer(page: Page) {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    define: { 'process.env.NODE_ENV': '"production"' },
    build: { write: false, lib: { entry: 'bench/flow/page.ts', formats: ['iife'], name: '__flow' } },
  })
  const output = [built].flat().flatMap((one) => ('output' in one ? one.output : []))
  const script = output.find((file) => file.type === 'chunk')
  await page.evaluate(`${script?.type === 'chunk' ? script.code : ''};globalThis.__flow = __flow`)
  const style = `${readFileSync('node_modules/@xyflow/react/dist/base.css', 'utf8')}
    .flow-card { height: 100%; border-radius: 8px; background: var(--surface); box-shadow: var(--shadow-paper); overflow: clip }
    .flow-card header { display: flex; gap: 7px; height: 34px; padding: 7px 12px; font: var(--type-strong) }
    .flow-card div { padding: 2px 14px; font: var(--type-read) }`
  await page.evaluate((css) => {
    const sheet = new CSSStyleSheet()
    sheet.replaceSync(css)
    document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet]
  }, style)
}

interface Measured {
  /** Milliseconds between two pictures, 95th percentile. */
  frame: number
  /** Milliseconds of processor time that the page's thread needs for each picture. Other work on the machine hardly changes it. */
  work: number
  /** Milliseconds of script among them. */
  script: number
  longest: number
}

/** Sends one event every 16.7 ms without waiting for what it does. */
export async function measure(
  page: Page,
  devtools: CDPSession,
  count: number,
  send: (step: number) => Promise<unknown>,
): Promise<Measured> {
  await page.evaluate(`(() => {
    const seen = globalThis.__seen = { gaps: [], tasks: [0], on: true }
    let last = performance.now()
    const tick = (now) => { seen.gaps.push(now - last); last = now; if (seen.on) requestAnimationFrame(tick) }
    requestAnimationFrame(tick)
    seen.observer = new PerformanceObserver((list) => { for (const { duration } of list.getEntries()) seen.tasks.push(duration) })
    seen.observer.observe({ entryTypes: ['longtask'] })
  })()`)
  const timeSpent = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    const read = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? Number.NaN
    return { script: read('ScriptDuration'), work: read('TaskDuration') }
  }
  const before = await timeSpent()
  const start = performance.now()
  for (let step = 0; step < count; step++) {
    send(step).catch(() => {})
    await pause(Math.max(0, start + (step + 1) * STEP - performance.now()))
  }
  const after = await timeSpent()
  const { gaps, tasks } = (await page.evaluate(
    '(() => { __seen.on = false; __seen.observer.disconnect(); return { gaps: __seen.gaps.slice(2), tasks: __seen.tasks } })()',
  )) as { gaps: number[]; tasks: number[] }
  gaps.sort((a, b) => a - b)
  return {
    frame: gaps[Math.floor(gaps.length * 0.95)] ?? Number.NaN,
    work: ((after.work - before.work) * 1000) / gaps.length,
    script: ((after.script - before.script) * 1000) / gaps.length,
    longest: Math.max(...tasks),
  }
}

const rowsOf = (name: string, measured: Measured, peer: Measured | undefined, aim = 17): Row[] => {
  const row = (what: string, key: keyof Measured, target: number): Row => ({
    name: `${name}, ${what}`,
    value: measured[key],
    unit: 'ms',
    target,
    ...(peer && { peer: { name: 'xyflow', value: peer[key] } }),
  })
  return [
    row('one picture (95 %)', 'frame', aim),
    row('work for one picture', 'work', aim),
    row('script for one picture', 'script', 2),
    row('longest task', 'longest', 50),
  ]
}

export async function run(): Promise<Row[]> {
  const application = await startApplication()
  const { page } = application
  try {
    const rows: Row[] = []
    const devtools = await page.context().newCDPSession(page)
    await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
    await bringPeer(page)
    const ids = new Map<number, string>()
    for (const count of SIZES) ids.set(count, (await page.evaluate(makeDesk(count))) as string)
    for (const [count, id] of ids) {
      await page.evaluate(openDesk(id))
      const value = await median(5, async () => (await page.evaluate(openDesk(id))) as number)
      const show = () => page.evaluate(`__flow.show(${JSON.stringify(cards(count))})`) as Promise<number>
      const peer = await median(5, async () => {
        const taken = await show()
        await page.evaluate('__flow.hide()')
        return taken
      })
      rows.push({ name: `a desk of ${count}, first picture`, value, unit: 'ms', target: 100, peer: { name: 'xyflow', value: peer } })
    }

    const desk = ids.get(1000) ?? ''
    const [x, y] = [800, 420]
    const wheel = (deltaX: number, deltaY: number, modifiers = 0) =>
      devtools.send('Input.dispatchMouseEvent', { type: 'mouseWheel', x, y, deltaX, deltaY, modifiers })
    const panning = (step: number) => wheel(step % 120 < 60 ? 20 : -20, step % 120 < 60 ? 12 : -12)
    const zooming = (step: number) => wheel(0, step % 120 < 60 ? 4 : -4, 2)
    await page.evaluate(`__flow.show(${JSON.stringify(cards(1000))})`)
    await page.mouse.move(x, y)
    await pause(1000)
    const peerPan = await measure(page, devtools, 240, panning)
    await pause(500)
    const peerZoom = await measure(page, devtools, 240, zooming)
    await page.evaluate('__flow.hide()')

    /** Takes hold of what lies nearest to the middle and moves it about. */
    const drag = async (handles: string) => {
      const [left, top] = (await page.evaluate(nearestTo(x, y, handles))) as [number, number]
      const mouse = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', dx = 0, dy = 0) =>
        devtools.send('Input.dispatchMouseEvent', { type, x: left + dx, y: top + dy, button: 'left', buttons: 1, clickCount: 1 })
      await page.mouse.move(left, top)
      await mouse('mousePressed')
      const measured = await measure(page, devtools, 240, (step) =>
        mouse('mouseMoved', 300 * Math.sin(step / 20) ** 2, 200 * Math.sin(step / 30) ** 2),
      )
      await page.keyboard.press('Escape')
      await mouse('mouseReleased')
      await pause(500)
      return measured
    }
    const peerDrags: Measured[] = []
    for (const together of [1, 50]) {
      await page.evaluate(`__flow.show(${JSON.stringify(cards(1000))}, ${together})`)
      await pause(1000)
      peerDrags.push(await drag('.flow-card header'))
      await page.evaluate('__flow.hide()')
    }

    await page.evaluate(openDesk(desk))
    await pause(2000)
    rows.push(...rowsOf('panning 1,000 widgets', await measure(page, devtools, 240, panning), peerPan))
    await pause(500)
    rows.push(...rowsOf('zooming 1,000 widgets', await measure(page, devtools, 240, zooming), peerZoom, 33))
    await page.evaluate('__zvWidgets.getState().resetView()')
    await pause(1500)

    const headers = '[data-canvas-world] [data-widget-header]'
    rows.push(...rowsOf('dragging one widget', await drag(headers), peerDrags[0]))
    await page.evaluate(
      '(() => { const { widgets, setSelection } = __zvWidgets.getState(); setSelection(widgets.slice(0, 50).map(({ id }) => id)) })()',
    )
    rows.push(...rowsOf('dragging 50 widgets', await drag(headers), peerDrags[1]))
    return rows
  } finally {
    await application.end()
  }
}
