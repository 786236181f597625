// Loads a window's page again where that has failed. The browser asks for it once: where that fails, or the page's process ends, what
// then stands in the window stays for good, be it an error, nothing, or a page without its script.
import type { HangNote } from './hangNote.ts'
import type { PageWindow } from './pageWindow.ts'
import { appOrigin } from './webApp.ts'

const FIRST_PAUSE = 250
/** Failures that lie further apart have nothing to do with each other. */
const APART = 60_000

/** A page that still loads is left alone, however slow it is. */
export function keepLoading(window: PageWindow, hangs: HangNote): void {
  const { page } = window
  let loads = 0
  let pause = 0
  let last = 0
  const loadAgain = (why: string) => {
    const failed = loads
    // One that fails each time must not keep the computer busy.
    pause = Date.now() - last > APART ? FIRST_PAUSE : pause * 2
    last = Date.now()
    console.error(`[window] ${why}: loading it again`)
    setTimeout(() => {
      // The user may have been quicker, and be at work already.
      if (loads === failed) page.send('Page.reload').catch(() => {})
    }, pause)
  }
  page.on('Page.frameStartedLoading', ({ frameId }) => {
    if (frameId === window.mainFrame) loads++
  })
  page.on('Page.frameStoppedLoading', async ({ frameId }) => {
    if (frameId !== window.mainFrame) return
    const asked = loads
    // The page's script takes what it is handed as it begins. A question asked alone has no script.
    const taken = `origin === '${appOrigin}' && (typeof __ombrixHandOver === 'undefined' || location.pathname !== '/')`
    // The script begins after the page's first picture, which may be later than the end of loading.
    const expression = `Promise.resolve(globalThis.__ombrixCode).catch(() => {}).then(() => ${taken})`
    const came = await page.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true }).catch(() => null)
    if (came?.result.value === false && loads === asked) loadAgain('the page did not come')
  })
  window.onCrash(() => {
    // The second time in a row it is what the page shows that ends it.
    if (Date.now() - last < APART) hangs.tellNext()
    loadAgain('the page has ended')
  })
}
