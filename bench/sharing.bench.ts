// A desk made public from the window, and its page in a browser that knows nothing of the application.
import type { Browser, Page } from 'playwright-core'
import { type Application, startApplication } from '../e2e/application.ts'
import { startKeyring } from '../e2e/keyring.ts'
import { logIn } from '../e2e/people.ts'
import { addressOf, openFilledDesk, openShareDialog, startPlainBrowser } from '../e2e/publicDesk.ts'
import { startServices } from '../service/test/services.ts'
import type { Row } from './row.ts'

export const title = 'Public desks'

/** 1.6 Mbit/s, and 150 ms for each way there and back. */
const SLOW_LINE = { offline: false, latency: 150, downloadThroughput: 1.6e6 / 8, uploadThroughput: 750e3 / 8 }
const LAST = 'Note 59'
const middleOf = (times: number[]): number => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? Number.NaN

/** From the press until anybody who asks gets the whole desk. */
async function untilPublic(page: Page, name: string, kind: 'share' | 'use' | 'live'): Promise<number> {
  const started = performance.now()
  await page.getByRole('button', { name, exact: true }).click()
  const address = await addressOf(page, kind)
  for (;;) {
    const text = await (await fetch(address, { headers: { accept: 'text/html' } })).text()
    if (text.includes(LAST)) return performance.now() - started
    await new Promise((done) => setTimeout(done, 20))
  }
}

async function firstPaint(browser: Browser, address: string): Promise<number> {
  const times: number[] = []
  // In one tab: a new one would count the start of its process, too. The page itself is never kept.
  const context = await browser.newContext()
  const page = await context.newPage()
  await (await context.newCDPSession(page)).send('Network.emulateNetworkConditions', SLOW_LINE)
  for (let k = 0; k < 6; k++) {
    await page.goto('about:blank')
    await page.goto(address, { waitUntil: 'commit' })
    times.push(
      await page.evaluate<number>(`new Promise((done) => new PerformanceObserver((seen) => {
        const paint = seen.getEntriesByName('first-contentful-paint')[0]
        if (paint) done(paint.startTime)
      }).observe({ type: 'paint', buffered: true }))`),
    )
  }
  await context.close()
  return middleOf(times.slice(1))
}

async function untilSeen(page: Page, visitor: Page): Promise<number> {
  const times: number[] = []
  for (let k = 0; k < 3; k++) {
    const words = `Changed ${k}`
    const started = performance.now()
    await page.evaluate(`(async () => {
      const { widgets, update } = __zvWidgets.getState()
      await update(widgets.find(({ kind }) => kind === 'sticky').id, { content: '${words}' })
    })()`)
    await visitor.getByText(words).first().waitFor()
    times.push(performance.now() - started)
  }
  return Math.max(...times)
}

export async function run(): Promise<Row[]> {
  const keyring = await startKeyring()
  if (!keyring) return []
  const services = await startServices()
  const browser = await startPlainBrowser()
  let application: Application | undefined
  try {
    application = await startApplication({ env: { ...keyring.env, ZV_SIGNAL_URL: services.first.url, OMBRI_E2E_REQUIRE_ACCOUNT: '1' } })
    const { page } = application
    await logIn(page, (await services.signUp()).email)
    await openFilledDesk(page)
    await openShareDialog(page)
    const link = await untilPublic(page, 'Create link & copy', 'share')
    const live = await untilPublic(page, 'Publish this desk to the web', 'live')
    const linkAddress = await addressOf(page, 'share')
    await page.getByText('Can use a copy', { exact: true }).click()
    const copy = await untilPublic(page, 'Create link & copy', 'use')
    const visitor = await browser.newPage()
    await visitor.goto(await addressOf(page, 'live'))
    const seen = await untilSeen(page, visitor)
    const painted = Math.max(await firstPaint(browser, linkAddress), await firstPaint(browser, await addressOf(page, 'live')))
    return [
      { name: 'a desk of 60 widgets is public as a link', value: link, unit: 'ms', target: 3000 },
      { name: 'the same desk as a page that follows it', value: live, unit: 'ms', target: 3000 },
      { name: 'the same desk as a copy to use', value: copy, unit: 'ms', target: 3000 },
      { name: 'a change shows on the open page, the slowest of three', value: seen, unit: 'ms', target: 5000 },
      { name: 'the slower of both pages paints over a slow line', value: painted, unit: 'ms', target: 1000 },
    ]
  } finally {
    await Promise.all([application?.end(), browser.close()])
    keyring.end()
    await services.stop()
  }
}
