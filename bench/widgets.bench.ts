// Widgets in the real window: how soon a full desk can be used, and how soon a key shows.
import { rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { startApplication } from '../e2e/application.ts'
import { measure } from './desk.bench.ts'
import type { Row } from './row.ts'

export const title = 'Widgets'

const LINE = 'Doors at 11. Keep it small and warm: tea, the first **kiln load**, twelve people at the wheel.\n'
const KINDS = ['sticky', 'note', 'page', 'markdown', 'card', 'sticky', 'task-list', 'note', 'table', 'timer']

/** A desk of 60 widgets, ten of each row's kinds, as near to each other as people put them. */
const makeDesk = `(async () => {
  const kinds = ${JSON.stringify(KINDS)}
  const text = ${JSON.stringify(LINE)}
  const page = JSON.stringify({ type: 'doc', content: Array.from({ length: 12 }, () => ({ type: 'paragraph', content: [{ type: 'text', text }] })) })
  const contentOf = { page, card: JSON.stringify({ title: 'Card', body: text }), sticky: text, note: text.repeat(12), markdown: '## Heading\\n\\n- ' + text.repeat(6) }
  const desk = await api.nodes.create({ kind: 'task', title: 'Sixty' })
  for (let at = 0; at < 60; at++) {
    const kind = kinds[at % 10]
    const content = at === 0 ? '' : (contentOf[kind] ?? '')
    await api.widgets.create({ taskId: desk.id, kind, content, title: kind + ' ' + at, x: 20 + (at % 10) * 220, y: 60 + Math.floor(at / 10) * 220, width: 200, height: 200 })
  }
  const other = await api.nodes.create({ kind: 'task', title: 'Other' })
  return [desk.id, other.id]
})()`

/**
 * From the click to the first picture with widgets, and to the last change that can be seen. A text that looks at rest as it does
 * alive becomes its editor later, which changes nothing on the screen.
 */
const openDesk = (id: string) => `new Promise((done) => {
  const start = performance.now()
  const whole = new WeakSet()
  let last = start
  let first = 0
  const frameOf = (node) => (node instanceof Element ? node : node.parentElement)?.closest('[data-widget-id]')
  const isInView = (element) => {
    const { left, top } = element.getBoundingClientRect()
    return left < innerWidth && top < innerHeight
  }
  const observer = new MutationObserver((changes) => {
    for (const body of document.querySelectorAll('[data-at-rest=whole]')) whole.add(frameOf(body))
    const isSeen = (frame) => !frame || (!whole.has(frame) && isInView(frame))
    if (first && !changes.some(({ target }) => isSeen(frameOf(target)))) return
    last = performance.now()
    if (!first && document.querySelector('[data-widget-body]')) first = last
  })
  observer.observe(document.body, { childList: true, subtree: true, characterData: true })
  __zvView.getState().goTask('${id}')
  const wait = setInterval(() => {
    if (performance.now() - last < 500 || !first) return
    if ([...document.querySelectorAll('[data-at-rest]:not([data-at-rest=whole])')].some(isInView)) return
    clearInterval(wait)
    observer.disconnect()
    done([first - start, last - start])
  }, 50)
})`

/** From the key to the page laid out anew with it. Waiting for the screen's next picture is not in it. */
const watchKeys = `(() => {
  globalThis.__keys = []
  let start = 0
  addEventListener('keydown', () => { start = performance.now() }, true)
  addEventListener('input', () => {
    // After everything that the change itself has set off.
    queueMicrotask(() => queueMicrotask(() => {
      document.body.getBoundingClientRect()
      __keys.push(performance.now() - start)
    }))
  })
})()`

interface Typed {
  /** Milliseconds at the 95th percentile. */
  shown: number
  /** All work of the page's thread for one key, painting included. */
  work: number
}

/** Seconds that the page's thread has worked. Other work on the machine hardly changes it. */
async function watchWork(page: Page): Promise<() => Promise<number>> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  return async () => (await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0
}

async function typeInto(page: Page, widget: string, field: string): Promise<Typed> {
  await page.locator(`[data-widget-id="${widget}"] ${field}`).first().click()
  await page.keyboard.press('Control+End')
  await page.evaluate('__keys.length = 0')
  const busy = await watchWork(page)
  const before = await busy()
  for (let key = 0; key < 500; key++) await page.keyboard.press('abcde '[key % 6] ?? 'a')
  const work = ((await busy()) - before) * 2
  const times = (await page.evaluate('__keys')) as number[]
  return { shown: times.sort((a, b) => a - b)[Math.floor(times.length * 0.95)] ?? Number.NaN, work }
}

const TOOL = `<style>.row{display:flex;gap:8px;padding:6px 0;border-bottom:1px solid var(--ombri-border)}</style>
<h2>Stall list</h2><div id="rows"></div><button id="add">Add</button><script>
const rows = ombri.getState().rows || [{ name: 'Cups', count: 3 }, { name: 'Bowls', count: 4 }]
const draw = () => { document.getElementById('rows').innerHTML = rows.map((row) => '<div class="row"><b>' + row.name + '</b><span>' + row.count + '</span></div>').join('') }
document.getElementById('add').onclick = () => { rows.push({ name: 'New', count: 1 }); draw(); ombri.setState({ rows }) }
draw()</script>`

/** From the click to the word of the last of ten made tools that it can be used. */
const openTools = `new Promise((done) => {
  const start = performance.now()
  let ready = 0
  addEventListener('message', function hear({ data }) {
    if (data?.__ombri !== 1 || data.type !== 'ready' || ++ready < 10) return
    removeEventListener('message', hear)
    done(performance.now() - start)
  })
  __zvView.getState().goTask('tools')
})`

/** As somebody finds them who has made them on another day. */
async function tenTools(): Promise<Row[]> {
  const made = await startApplication()
  await made.page.evaluate(`(async () => {
    for (const id of ['tools', 'other']) await api.nodes.create({ id, kind: 'task', title: id })
    const content = JSON.stringify({ spec: 'A list of what we sell', code: ${JSON.stringify(TOOL)} })
    for (let at = 0; at < 10; at++)
      await api.widgets.create({ taskId: 'tools', kind: 'custom', title: 'Tool ' + at, content, x: 20 + (at % 5) * 230, y: 60 + Math.floor(at / 5) * 260, width: 220, height: 240 })
  })()`)
  await made.stop()
  const { page, end } = await startApplication({ folder: made.folder })
  try {
    await page.locator('[aria-hidden=true] > iframe').nth(9).waitFor({ state: 'attached' })
    // What the first desk of all costs is measured above.
    await page.evaluate(`__zvView.getState().goTask('other')`)
    await page.waitForTimeout(2000)
    return [{ name: 'ten custom widgets ready', value: (await page.evaluate(openTools)) as number, unit: 'ms', target: 400 }]
  } finally {
    await end()
    rmSync(made.folder, { recursive: true, force: true })
  }
}

/** What six live sites add to the script of each picture while the desk is panned. */
async function sixSites(page: Page): Promise<Row[]> {
  const server = createServer((_request, response) => response.setHeader('content-type', 'text/html').end(`<h1>Kilns</h1><p>${LINE}`))
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const desks = (await page.evaluate(`(async () => {
    const ids = []
    for (const sites of [0, 6]) {
      const { id: taskId } = await api.nodes.create({ kind: 'task', title: sites + ' sites' })
      for (let at = 0; at < 60; at++) {
        const isSite = at % 10 === 1 && at / 10 < sites
        const [kind, content] = isSite ? ['webview', '${address}' + at] : ['note', ${JSON.stringify(LINE)}]
        await api.widgets.create({ taskId, kind, content, title: 'At ' + at, x: 20 + (at % 10) * 220, y: 60 + Math.floor(at / 10) * 220, width: 200, height: 200 })
      }
      ids.push(taskId)
    }
    return ids
  })()`)) as string[]
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const script: number[] = []
  for (const desk of desks) {
    await page.evaluate(`void __zvView.getState().goTask('${desk}')`)
    await page.waitForTimeout(4000)
    await page.mouse.move(800, 420)
    // Held, the wheel or a hand may move anything, so the sites follow their widgets at every picture.
    await page.mouse.down({ button: 'middle' })
    const pan = (step: number) => page.mouse.move(800 + 200 * Math.sin(step / 20), 420 + 100 * Math.sin(step / 30))
    script.push((await measure(page, devtools, 240, pan)).script)
    await page.mouse.up({ button: 'middle' })
  }
  server.close()
  const [without = 0, withSites = 0] = script
  return [{ name: 'script a picture for 6 sites among 60 widgets', value: Math.max(0, withSites - without), unit: 'ms', target: 0.5 }]
}

export async function run(): Promise<Row[]> {
  const application = await startApplication()
  const { page } = application
  try {
    const [desk = '', other = ''] = (await page.evaluate(makeDesk)) as string[]
    const [first = 0, all = 0] = (await page.evaluate(openDesk(desk))) as number[]
    const rows: Row[] = [
      { name: 'desk of 60, first body', value: first, unit: 'ms', target: 300 },
      { name: 'desk of 60, all bodies', value: all, unit: 'ms', target: 300 },
    ]
    await page.evaluate(`__zvView.getState().goTask('${other}')`)
    await page.waitForTimeout(500)
    const busy = await watchWork(page)
    const before = await busy()
    const again = (await page.evaluate(openDesk(desk))) as number[]
    const work = ((await busy()) - before) * 1000
    rows.push({ name: 'the same desk again', value: again[1] ?? 0, unit: 'ms', target: 300 })
    rows.push({ name: 'the work of the page for that, and for its editors', value: work, unit: 'ms', target: 300 })
    await page.evaluate(watchKeys)
    const long = JSON.stringify(LINE.repeat(Math.ceil(20_000 / LINE.length)))
    for (const [kind, field] of [
      ['note', '[data-widget-body] p'],
      ['sticky', '[data-widget-body] p'],
      ['markdown', '[contenteditable=true]'],
    ] as const) {
      const id = (await page.evaluate(
        `(() => { const { widgets, update } = __zvWidgets.getState(); const { id } = widgets.find((one) => one.kind === '${kind}' && one.content); return update(id, { content: ${long} }).then(() => id) })()`,
      )) as string
      await page.waitForTimeout(300)
      const { shown, work } = await typeInto(page, id, field)
      rows.push({ name: `key to screen, ${kind} of 20,000 characters (95 %)`, value: shown, unit: 'ms', target: 16 })
      rows.push({ name: 'all work for one key, painting included', value: work, unit: 'ms', target: 16 })
    }
    return [...rows, ...(await sixSites(page)), ...(await tenTools())]
  } finally {
    await application.end()
  }
}
