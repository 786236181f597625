// Documents rendered out of sight, in a second browser that starts when first needed and ends when idle.
import type { AddressBook } from './addresses.ts'
import { type Browser, startBrowser } from './browser.ts'
import type { Renderer } from './contract.ts'
import type { Channel } from './pipe.ts'
import { printFile } from './printing.ts'
import { makeRenderPage, setSize, settled } from './renderPage.ts'
import { makeVisit } from './visit.ts'

export interface RenderKeeper extends Renderer {
  open(folder: string): void
  close(): Promise<void>
  running(): Browser | null
}

const idleTime = 60_000

export function keepRenderer(addresses: AddressBook): RenderKeeper {
  let folder = ''
  let browser: Promise<Browser> | null = null
  let open: Browser | null = null
  let users = 0
  let timer: NodeJS.Timeout | null = null

  function start(): Promise<Browser> {
    if (!folder) throw new Error('Nothing can be rendered before the application has started.')
    const started = startBrowser({
      folder,
      headless: true,
      flags: ['--mute-audio', '--autoplay-policy=user-gesture-required', '--hide-scrollbars'],
    })
    open = started
    const ready = started.pipe.send('Browser.getVersion').then(() => started)
    started.ended.then(() => {
      if (open === started) open = null
      if (browser === ready) browser = null
    })
    return ready
  }

  /** Every page has a session of its own, which leaves nothing behind. */
  async function withTarget<T>(use: (browser: Browser, channel: Channel, context: string) => Promise<T>): Promise<T> {
    users++
    if (timer) clearTimeout(timer)
    browser ??= start()
    let context = ''
    try {
      const { pipe } = await browser
      const made = await pipe.send('Target.createBrowserContext', { disposeOnDetach: true })
      context = made.browserContextId
      const { targetId } = await pipe.send('Target.createTarget', { url: 'about:blank', browserContextId: context })
      const channel = await pipe.attach(targetId)
      await channel.send('Page.enable')
      return await use(await browser, channel, context)
    } finally {
      const { pipe } = (await browser?.catch(() => null)) ?? {}
      if (context) await pipe?.send('Target.disposeBrowserContext', { browserContextId: context }).catch(() => {})
      users--
      if (!users) timer = setTimeout(() => void close(), idleTime).unref()
    }
  }

  async function close() {
    const last = browser
    browser = null
    if (timer) clearTimeout(timer)
    await (await last?.catch(() => null))?.close()
  }

  return {
    open: (given) => {
      folder = given
    },
    close,
    running: () => open,
    print: printFile,
    withPage: (html, options, use) =>
      withTarget(async (_browser, channel) => {
        await setSize(channel, options.size)
        if (options.transparent) await channel.send('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } })
        channel.on('Fetch.requestPaused', ({ requestId, request }) => {
          addresses
            .fulfil(channel, null, requestId, request.url, request.headers)
            .then(async (ours) => {
              if (!ours) await channel.send('Fetch.failRequest', { requestId, errorReason: 'Failed' })
            })
            .catch(() => {})
        })
        await channel.send('Fetch.enable', { patterns: [{ urlPattern: 'zv-*' }] })
        const { frameTree } = await channel.send('Page.getFrameTree')
        await channel.send('Page.setDocumentContent', { frameId: frameTree.frame.id, html })
        const page = makeRenderPage(channel)
        await page.run(settled)
        return use(page)
      }),
    visit: (options, use) =>
      withTarget(async ({ pipe }, channel, context) => {
        await setSize(channel, options.size)
        return use(await makeVisit(pipe, channel, context, options))
      }),
  }
}
