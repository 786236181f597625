// A long document under the hand, in the real window with real keys and laid out on pages.
import type { Page } from 'playwright-core'
import { startApplication } from '../e2e/application.ts'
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

async function keyAt(page: Page, place: 'first' | 'last'): Promise<number> {
  await page.getByTestId('doc-text').locator('p')[place]().click()
  await page.waitForTimeout(1500)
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
  return taken.sort((a, b) => a - b)[10] ?? Number.NaN
}

export async function run(): Promise<Row[]> {
  const application = await startApplication()
  const { page } = application
  try {
    // The editor's own code is loaded by the first document.
    await page.evaluate(`api.documents.create({ docType: 'doc', title: 'First' }).then(({ id }) => __zvView.getState().goDocument(id))`)
    await page.getByTestId('doc-text').waitFor()
    await page.waitForTimeout(1000)
    const open = (await page.evaluate(openLong)) as number
    const pages = (await page.locator('.zv-page-spacer').count()) + 1
    return [
      { name: `Open a document of ${pages} pages, laid out`, value: open, unit: 'ms', target: 1000 },
      { name: 'A key near its start, until it is painted', value: await keyAt(page, 'first'), unit: 'ms', target: 50 },
      { name: 'A key at its end', value: await keyAt(page, 'last'), unit: 'ms', target: 50 },
    ]
  } finally {
    await application.end()
  }
}
