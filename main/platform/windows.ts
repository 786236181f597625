// The application's windows: launched as an isolated web app, introduced to the bridge, held while they save, and kept on
// their own page.
import type { Protocol } from 'devtools-protocol'
import { frameDomain, realAddress } from '../../bridge/pageAddress.ts'
import type { AddressBook } from './addresses.ts'
import type { Browser } from './browser.ts'
import type { AppWindow, Guest, Remove, Size, WindowOptions, Windows } from './contract.ts'
import type { HangNote } from './hangNote.ts'
import type { Link } from './link.ts'
import type { OpenWindow } from './openWindow.ts'
import { keepLoading } from './pageLoading.ts'
import { PageWindow } from './pageWindow.ts'
import type { Channel, Pipe } from './pipe.ts'
import { pageHost, socketPath } from './server.ts'
import type { Spelling } from './spelling.ts'
import type { StorageMirror } from './storageMirror.ts'
import { appId, appOrigin, installFrom } from './webApp.ts'
import { holdWidgetFrames } from './widgetFrames.ts'

interface Surroundings {
  browser: Browser
  link: Link
  storage: StorageMirror
  headless: boolean
  files: string
  addresses: AddressBook
  focusedGuest(window: AppWindow): Guest | null
  spelling: Spelling
  hangs: HangNote
}

export class WindowKeeper implements Windows {
  readonly #around: Surroundings
  readonly #pipe: Pipe
  readonly #open = new Map<string, PageWindow>()
  readonly #noneLeft = new Set<() => void>()
  #focused: PageWindow | null = null
  #ids = 0
  #sizesNext: boolean

  constructor(around: Surroundings) {
    this.#around = around
    this.#pipe = around.browser.pipe
    this.#sizesNext = around.headless
    // A browser that has ended tells nothing about its pages any more.
    this.#pipe.onGone(() => {
      for (const targetId of [...this.#open.keys()]) this.#end(targetId)
    })
    this.#pipe.on('Target.targetDestroyed', ({ targetId }) => this.#end(targetId))
    this.#pipe.on('Target.targetCrashed', ({ targetId, status, errorCode }) => this.#open.get(targetId)?.tellCrash(status, errorCode))
  }

  all(): readonly OpenWindow[] {
    return [...this.#open.values()]
  }

  focused(): OpenWindow | null {
    return this.#focused
  }

  onNone(run: () => void): Remove {
    this.#noneLeft.add(run)
    return () => this.#noneLeft.delete(run)
  }

  async open(options: WindowOptions): Promise<OpenWindow> {
    const { link, spelling, focusedGuest, hangs, storage } = this.#around
    const { targetId, page } = await this.#attachPage(await this.#launch(options.address))
    const window = new PageWindow({
      id: ++this.#ids,
      targetId,
      page,
      pipe: this.#pipe,
      link,
      spelling,
      focusedGuest,
      onFocus: (one, isFocused) => {
        if (isFocused) this.#focused = one
        else if (this.#focused === one) this.#focused = null
      },
      onAnswering: hangs.note,
      onFlushed: storage.read,
      onResize: (one) => void this.#keepSmallest(one, options.smallest).catch(() => {}),
    })
    this.#open.set(targetId, window)
    await this.#introduce(window, options.size)
    return window
  }

  #end(targetId: string): void {
    const window = this.#open.get(targetId)
    if (!window) return
    this.#open.delete(targetId)
    window.end()
    if (!this.#open.size) for (const run of [...this.#noneLeft]) run()
  }

  async #launch(address: string): Promise<string> {
    const wanted = { manifestId: appId, ...(address !== '/' && { url: appOrigin + address }) }
    try {
      return (await this.#pipe.send('PWA.launch', wanted)).targetId
    } catch {
      const install = () => this.#pipe.send('PWA.install', { manifestId: appId, installUrlOrBundleUrl: installFrom })
      // The browser gives the page thirty seconds, which a busy computer may not keep.
      await install().catch(install)
      this.#around.storage.restoreNext()
      // Later starts come back to where the user has left the window.
      this.#sizesNext = true
      return (await this.#pipe.send('PWA.launch', wanted)).targetId
    }
  }

  /** What is launched is a tab; the page within it is a target of its own. */
  async #attachPage(tabId: string): Promise<{ targetId: string; page: Channel }> {
    const tab = await this.#pipe.attach(tabId)
    const attached = new Promise<{ targetId: string; page: Channel }>((done) => {
      const remove = tab.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
        remove()
        done({ targetId: targetInfo.targetId, page: this.#pipe.channel(sessionId) })
      })
    })
    await tab.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true })
    return attached
  }

  async #introduce(window: PageWindow, size: Size): Promise<void> {
    const { page, targetId } = window
    this.#handOver(window)
    keepLoading(window, this.#around.hangs)
    const widgets = new Map<string, string>()
    this.#keepOnPage(window, widgets)
    const patterns: Protocol.Fetch.RequestPattern[] = [
      ...['http://*', 'https://*'].map((urlPattern) => ({ urlPattern, resourceType: 'Document' as const })),
      { urlPattern: `${appOrigin}${this.#around.files}*`, resourceType: 'Media' },
      { urlPattern: `https://*.${frameDomain}/*` },
    ]
    // Not kept from one start to the next; a question of the browser about them would stand unseen and block the page.
    const allowed = ['clipboard-read', 'clipboard-write', 'notifications'].map((name) =>
      this.#pipe.send('Browser.setPermission', { permission: { name }, setting: 'granted', origin: appOrigin }).catch(() => {}),
    )
    await Promise.all([
      ...allowed,
      page.send('Page.enable'),
      page.send('Runtime.enable'),
      page.send('Fetch.enable', { patterns }),
      this.#around.storage.watch(page),
      holdWidgetFrames(this.#pipe, page, this.#around.addresses, widgets),
    ])
    if (!this.#sizesNext) return
    this.#sizesNext = this.#around.headless
    const { windowId } = await this.#pipe.send('Browser.getWindowForTarget', { targetId })
    await this.#pipe.send('Browser.setWindowBounds', { windowId, bounds: await this.#withinScreen(page, size) })
  }

  /** Each load of the page gets a token of its own, given to the main frame alone and only while it shows our page. */
  #handOver(window: PageWindow): void {
    const { link, files, storage, hangs } = this.#around
    const { page } = window
    page.on('Runtime.executionContextCreated', ({ context }) => {
      const about = context.auxData as { isDefault?: boolean; frameId?: string } | undefined
      if (!about?.isDefault || about.frameId !== window.mainFrame || context.origin !== appOrigin) return
      window.beginAnew()
      const given = {
        os: process.platform === 'darwin' || process.platform === 'win32' ? process.platform : 'linux',
        socket: `ws://${pageHost}${socketPath}`,
        token: link.admit(window, appId),
        files,
      }
      page
        .send('Runtime.evaluate', {
          uniqueContextId: context.uniqueId,
          // The gesture lets the page hold its window although nobody has touched it yet.
          userGesture: true,
          expression: `{ const given = ${JSON.stringify(given)}; ${storage.restoringScript()} ${hangs.tellingScript()}
            const take = globalThis.__ombrixHandOver
            if (typeof take === 'function') take(given)
            else Object.defineProperty(globalThis, '__ombrixHandOver', { value: given, configurable: true, writable: true }) }`,
        })
        .catch(() => {})
    })
  }

  /**
   * Here come by: documents of other addresses, whether for the window or a frame, and films of the page's own server,
   * since the way to that server loses which part is asked for.
   */
  #keepOnPage(window: PageWindow, widgets: Map<string, string>): void {
    const { page } = window
    page.on('Fetch.requestPaused', async ({ requestId, request, frameId, resourceType }) => {
      try {
        if (resourceType === 'Document' && realAddress(request.url)) widgets.set(frameId, request.url)
        if (resourceType === 'Document' && frameId === window.mainFrame) {
          // Another reason than this one would put an error page in place of the application.
          await page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
          window.tellLeaving('navigate', request.url)
        } else if (!(await this.#around.addresses.fulfil(page, null, requestId, request.url, request.headers))) {
          await page.send('Fetch.continueRequest', { requestId })
        }
      } catch {
        // The page has gone elsewhere meanwhile.
      }
    })
  }

  /** On a small screen the lower edge of the window, and what can be pressed there, would lie outside. */
  async #withinScreen(page: Channel, { width, height }: Size): Promise<Size> {
    if (this.#around.headless) return { width, height }
    const { result } = await page.send('Runtime.evaluate', { expression: '[screen.availWidth, screen.availHeight]', returnByValue: true })
    const [most, highest] = result.value as [number, number]
    return { width: Math.min(width, most), height: Math.min(height, highest) }
  }

  async #keepSmallest(window: PageWindow, smallest: Size): Promise<void> {
    const { windowId, bounds } = await this.#pipe.send('Browser.getWindowForTarget', { targetId: window.targetId })
    if (bounds.windowState !== 'normal') return
    if ((bounds.width ?? 0) >= smallest.width && (bounds.height ?? 0) >= smallest.height) return
    const least = await this.#withinScreen(window.page, smallest)
    const width = Math.max(bounds.width ?? 0, least.width)
    const height = Math.max(bounds.height ?? 0, least.height)
    if (width !== bounds.width || height !== bounds.height)
      await this.#pipe.send('Browser.setWindowBounds', { windowId, bounds: { width, height } })
  }
}
