// A long document under the hand, in the real window with real keys and laid out on pages.
import type { Page } from 'playwright-core'
import { startApplication } from '../e2e/application.ts'
import { megabyteOf, SAMPLE } from './markdown.bench.ts'
import type { Row } from './row.ts'

export const title = 'Documents'

const WORDS = 'Whatever is said here is said at some length, so that a page of it looks like a page of a real text with lines that wrap. '

const openLong = `(async () => {
  const text = (words) => [{ type: 'text', text: words }]
  const content = Array.from({ length: 1560 }, (_, index) => index % 20
    ? { type: 'paragraph', content: text(index + ' ' + ${JSON.stringify(WORDS)}.repeat(1 + index % 4)) }
    : { type: 'heading', attrs: { level: 2 }, content: text('Heading ' + index) })
  const made = await api.documents.create({ docType: 'doc', title: 'Long', body: { type: 'doc', content } })
  const start = performance.now()
  __zvView.getState().goDocument(made.id)
  return new Promise((done) => {
    const look = () => document.querySelector('.zv-page-spacer')
      ? requestAnimationFrame(() => setTimeout(() => done(performance.now() - start)))
      : requestAnimationFrame(look)
    look()
  })
})()`

/** What the window's main thread has worked so far, in milliseconds: other programs make it no larger. */
async function clockOf(page: Page): Promise<() => Promise<number>> {
  const link = await page.context().newCDPSession(page)
  await link.send('Performance.enable')
  return async () => {
    const { metrics } = await link.send('Performance.getMetrics')
    return 1000 * (metrics.find(({ name }) => name === 'ThreadTime')?.value ?? Number.NaN)
  }
}

async function keyAt(page: Page, place: 'first' | 'last'): Promise<{ painted: number; work: number }> {
  await page.getByTestId('doc-text').locator('p')[place]().click()
  await page.waitForTimeout(1500)
  const clock = await clockOf(page)
  const before = await clock()
  const taken: number[] = []
  for (let key = 0; key < 21; key++) {
    await page.evaluate(`(() => {
      globalThis.__painted = new Promise((done) => addEventListener('keydown', (event) => {
        requestAnimationFrame(() => setTimeout(() => done(performance.now() - event.timeStamp)))
      }, { capture: true, once: true }))
    })()`)
    await page.keyboard.press('x')
    taken.push((await page.evaluate('__painted')) as number)
    await page.waitForTimeout(100)
  }
  const work = ((await clock()) - before) / taken.length
  return { painted: taken.sort((a, b) => a - b)[10] ?? Number.NaN, work }
}

/** Moves all that follows, so the pages behind it have to be found anew. `first`: what precedes the picture with the line in it. */
async function newLines(page: Page): Promise<{ first: number; all: number }> {
  await page.getByTestId('doc-text').locator('p').nth(4).click()
  await page.keyboard.press('End')
  await page.waitForTimeout(1500)
  const clock = await clockOf(page)
  const before = await clock()
  for (let line = 0; line < 8; line++) {
    await page.keyboard.press('Enter')
    await page.waitForTimeout(1000)
  }
  const all = ((await clock()) - before) / 8
  const link = await page.context().newCDPSession(page)
  const seen: Seen[] = []
  link.on('Tracing.dataCollected', ({ value }) => seen.push(...(value as unknown as Seen[])))
  await link.send('Tracing.start', { transferMode: 'ReportEvents', traceConfig: { includedCategories: ['devtools.timeline', 'toplevel'] } })
  for (let line = 0; line < 8; line++) {
    await page.keyboard.press('Enter')
    await page.waitForTimeout(1000)
  }
  const ended = new Promise((done) => link.once('Tracing.tracingComplete', done))
  await link.send('Tracing.end')
  await ended
  return { first: workBeforePicture(seen), all }
}

interface Seen {
  name: string
  ph: string
  pid: number
  tid: number
  ts: number
  dur?: number
  /** Of the thread's own time. */
  tdur?: number
  args?: { data?: { type?: string } }
}
/** The middle of all keys: the work of the window's thread from the key to the end of the task that paints next, in milliseconds. */
function workBeforePicture(seen: readonly Seen[]): number {
  const keys = seen.filter(({ name, args }) => name === 'EventDispatch' && args?.data?.type === 'keydown')
  const taken = keys.map((key) => {
    const own = seen.filter(({ ph, pid, tid, ts, dur = 0 }) => ph === 'X' && pid === key.pid && tid === key.tid && ts + dur > key.ts)
    own.sort((a, b) => a.ts - b.ts || (b.dur ?? 0) - (a.dur ?? 0))
    const painted = own.find(({ name, ts }) => name === 'Paint' && ts > key.ts)?.ts ?? Number.NaN
    let [end, work] = [0, 0]
    for (const { name, ts, dur = 0, tdur = 0 } of own) {
      if (!name.endsWith('RunTask') || ts < end || !(ts <= painted)) continue
      end = ts + dur
      work += tdur / 1000
    }
    return work
  })
  return taken.sort((a, b) => a - b)[taken.length >> 1] ?? Number.NaN
}

const END = 'The very end'
/** From the keys to the pictures of its beginning and of the whole text, and the most work at a stretch until then. */
async function pasteLong(page: Page, text: string): Promise<{ begun: number; whole: number; hold: number }> {
  await page.evaluate(`api.documents.create({ docType: 'doc', title: 'Pasted' }).then(({ id }) => __zvView.getState().goDocument(id))`)
  await page.waitForTimeout(1500)
  return page.getByTestId('doc-text').evaluate(
    (field, { words, end }) => {
      const data = new DataTransfer()
      data.setData('text/plain', words)
      const start = performance.now()
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true }))
      return new Promise<{ begun: number; whole: number; hold: number }>((done) => {
        let hold = 0
        let begun = 0
        const watch = new PerformanceObserver((list) => {
          for (const { duration } of list.getEntries()) hold = Math.max(hold, duration)
        })
        watch.observe({ entryTypes: ['longtask'] })
        const look = () => {
          if (!begun && field.childElementCount > 20) begun = performance.now() - start
          const isThere = [field.lastElementChild, field.lastElementChild?.previousElementSibling].some((last) => last?.textContent === end)
          if (!isThere) return requestAnimationFrame(look)
          return requestAnimationFrame(() => setTimeout(() => done({ begun, whole: performance.now() - start, hold })))
        }
        look()
      })
    },
    { words: `${text}${END}`, end: END },
  )
}

/** The same blocks without an editor around them. */
const drawPlain = (page: Page): Promise<number> =>
  page.getByTestId('doc-text').evaluate((field) => {
    const plain = field.cloneNode(false) as HTMLElement
    plain.removeAttribute('contenteditable')
    const written = field.innerHTML
    field.after(plain)
    const start = performance.now()
    plain.innerHTML = written
    return new Promise<number>((done) => {
      requestAnimationFrame(() =>
        setTimeout(() => {
          done(performance.now() - start)
          plain.remove()
        }),
      )
    })
  })

const BROWSER = 'two thirds of it are the browser, which places and paints the text'

export async function run(): Promise<Row[]> {
  const application = await startApplication()
  const { page } = application
  try {
    // The editor's own code is loaded by the first document.
    await page.evaluate(`api.documents.create({ docType: 'doc', title: 'First' }).then(({ id }) => __zvView.getState().goDocument(id))`)
    await page.getByTestId('doc-text').waitFor()
    await page.waitForTimeout(1000)
    const markdown = await page.getByTestId('doc-text').evaluate((text, written) => {
      const { editor } = text as unknown as { editor: { markdown: { parse(text: string): unknown } } }
      const start = performance.now()
      editor.markdown.parse(written)
      return performance.now() - start
    }, megabyteOf(SAMPLE))
    const open = (await page.evaluate(openLong)) as number
    await page.waitForTimeout(5000)
    const pages = (await page.locator('.zv-page-spacer').count()) + 1
    const [first, last] = [await keyAt(page, 'first'), await keyAt(page, 'last')]
    const line = await newLines(page)
    const pasted = await pasteLong(page, megabyteOf(SAMPLE))
    await page.waitForTimeout(5000)
    const plain = await drawPlain(page)
    return [
      { name: `Open a document of ${pages} pages, its first ones laid out`, value: open, unit: 'ms', target: 500 },
      { name: '1 MB of Markdown read by the editor, as when it is pasted', value: markdown, unit: 'ms', target: 600 },
      { name: 'A key near its start, until it is painted', value: first.painted, unit: 'ms', target: 50 },
      { name: 'The same, processor time of the window', value: first.work, unit: 'ms', target: 16, hold: BROWSER },
      { name: 'A key at its end, until it is painted', value: last.painted, unit: 'ms', target: 50 },
      { name: 'The same, processor time of the window', value: last.work, unit: 'ms', target: 16, hold: BROWSER },
      {
        name: 'A new line near its start with all that follows, processor time of the window',
        value: line.all,
        unit: 'ms',
        target: 100,
        hold: BROWSER,
      },
      { name: 'What of it precedes the next picture', value: line.first, unit: 'ms', target: 50 },
      { name: '1 MB of Markdown pasted into a text, until its beginning is there', value: pasted.begun, unit: 'ms' },
      {
        name: 'Until all of its 24,000 blocks are drawn, each once',
        value: pasted.whole,
        unit: 'ms',
        target: 600,
        hold: 'the browser alone needs most of it; the first blocks are there at once, and one can go on',
        peer: { name: 'the same blocks in a page without an editor', value: plain },
      },
      {
        name: 'The longest task meanwhile',
        value: pasted.hold,
        unit: 'ms',
        target: 300,
        hold: 'with each piece the browser looks at all that is there',
      },
    ]
  } finally {
    await application.end()
  }
}
