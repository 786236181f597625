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

/** Moves all that follows, so the pages behind it have to be found anew. */
async function newLines(page: Page): Promise<number> {
  await page.getByTestId('doc-text').locator('p').nth(4).click()
  await page.keyboard.press('End')
  await page.waitForTimeout(1500)
  const clock = await clockOf(page)
  const before = await clock()
  for (let line = 0; line < 8; line++) {
    await page.keyboard.press('Enter')
    await page.waitForTimeout(1000)
  }
  return ((await clock()) - before) / 8
}

/** From the keys to the first picture of the whole text. */
async function pasteLong(page: Page, text: string): Promise<number> {
  await page.evaluate(`api.documents.create({ docType: 'doc', title: 'Pasted' }).then(({ id }) => __zvView.getState().goDocument(id))`)
  await page.waitForTimeout(1500)
  return page.getByTestId('doc-text').evaluate((field, words) => {
    const data = new DataTransfer()
    data.setData('text/plain', words)
    const start = performance.now()
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true }))
    return new Promise<number>((done) => requestAnimationFrame(() => setTimeout(() => done(performance.now() - start))))
  }, text)
}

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
    return [
      { name: `Open a document of ${pages} pages, its first ones laid out`, value: open, unit: 'ms', target: 500 },
      { name: '1 MB of Markdown read by the editor, as when it is pasted', value: markdown, unit: 'ms', target: 600 },
      { name: 'A key near its start, until it is painted', value: first.painted, unit: 'ms', target: 50 },
      { name: 'The same, processor time of the window', value: first.work, unit: 'ms', target: 16 },
      { name: 'A key at its end, until it is painted', value: last.painted, unit: 'ms', target: 50 },
      { name: 'The same, processor time of the window', value: last.work, unit: 'ms', target: 16 },
      { name: 'A new line near its start with all that follows, processor time of the window', value: line, unit: 'ms', target: 100 },
      { name: '1 MB of Markdown pasted into a text, until it is painted', value: pasted, unit: 'ms', target: 600 },
    ]
  } finally {
    await application.end()
  }
}
