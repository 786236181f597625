// The application's windows: launched as an isolated web app, introduced to the bridge, held while they save, and kept on
// their own page.
import type { Protocol } from 'devtools-protocol'
import { frameDomain, realAddress } from '../../bridge/pageAddress.ts'
import type { AddressBook } from './addresses.ts'
import type { Browser } from './browser.ts'
import type { AppWindow, Guest, MenuClick, MenuEntry, Remove, Size, Submenu, WindowOptions, Windows } from './contract.ts'
import { offerFiles } from './fileHandles.ts'
import { editKeys } from './input.ts'
import type { Link } from './link.ts'
import type { OpenWindow } from './openWindow.ts'
import type { Channel } from './pipe.ts'
import { pageHost, socketPath } from './server.ts'
import { replaceWord, type Spelling } from './spelling.ts'
import type { StorageMirror } from './storageMirror.ts'
import { appId, appOrigin, installFrom } from './webApp.ts'
import { holdWidgetFrames } from './widgetFrames.ts'

type Event = Parameters<AppWindow['on']>[0]
type Leaving = Parameters<Parameters<AppWindow['onLeave']>[0]>[0]

interface Surroundings {
  browser: Browser
  link: Link
  storage: StorageMirror
  headless: boolean
  files: string
  addresses: AddressBook
  focusedGuest(window: AppWindow): Guest | null
  spelling: Spelling
}

export interface WindowKeeper extends Windows {
  all(): readonly OpenWindow[]
  onNone(run: () => void): Remove
}

export function keepWindows(around: Surroundings): WindowKeeper {
  const { pipe } = around.browser
  const open = new Map<string, OpenWindow>()
  const endOf = new Map<string, (crash?: { reason: string; code: number }) => void>()
  const noneLeft = new Set<() => void>()
  let focused: OpenWindow | null = null
  let ids = 0
  let sizeNext = around.headless

  // A browser that has ended tells nothing about its pages any more.
  pipe.onGone(() => {
    for (const end of [...endOf.values()]) end()
  })
  pipe.on('Target.targetDestroyed', ({ targetId }) => endOf.get(targetId)?.())
  pipe.on('Target.targetCrashed', ({ targetId, status, errorCode }) => endOf.get(targetId)?.({ reason: status, code: errorCode }))

  async function launch(address: string): Promise<string> {
    const wanted = { manifestId: appId, ...(address !== '/' && { url: appOrigin + address }) }
    try {
      return (await pipe.send('PWA.launch', wanted)).targetId
    } catch {
      const install = () => pipe.send('PWA.install', { manifestId: appId, installUrlOrBundleUrl: installFrom })
      // The browser gives the page thirty seconds, which a busy computer may not keep.
      await install().catch(install)
      around.storage.restoreNext()
      // Later starts come back to where the user has left the window.
      sizeNext = true
      return (await pipe.send('PWA.launch', wanted)).targetId
    }
  }

  /** What is launched is a tab; the page within it is a target of its own. */
  async function attachPage(tabId: string): Promise<{ targetId: string; page: Channel }> {
    const tab = await pipe.attach(tabId)
    const attached = new Promise<{ targetId: string; page: Channel }>((done) => {
      const remove = tab.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
        remove()
        done({ targetId: targetInfo.targetId, page: pipe.channel(sessionId) })
      })
    })
    await tab.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true })
    return attached
  }

  async function make(options: WindowOptions): Promise<OpenWindow> {
    const { targetId, page } = await attachPage(await launch(options.address))
    const listeners = new Map<Event, Set<() => void>>()
    const crashed = new Set<(reason: string, code: number | null) => void>()
    const leaving = new Set<(kind: Leaving, address: string) => void>()
    const menuWanted = new Set<(click: MenuClick) => void>()
    const removers: Remove[] = []
    let gone = false
    let closing = false
    let ready = false
    let chosen: (id: string) => void = () => {}
    let menuBar: readonly Submenu[] | null = null
    const tell = (event: Event) => {
      for (const run of [...(listeners.get(event) ?? [])]) run()
    }
    const add = <T>(set: Set<T>, run: T): Remove => {
      set.add(run)
      return () => set.delete(run)
    }

    const window: OpenWindow = {
      id: ++ids,
      targetId,
      page,
      mainFrame: targetId,
      get gone() {
        return gone
      },
      async contentSize(): Promise<Size> {
        const { cssLayoutViewport } = await page.send('Page.getLayoutMetrics')
        return { width: cssLayoutViewport.clientWidth, height: cssLayoutViewport.clientHeight }
      },
      async bringForward() {
        const { windowId, bounds } = await pipe.send('Browser.getWindowForTarget', { targetId })
        if (bounds.windowState === 'minimized') await pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
        await page.send('Page.bringToFront')
      },
      async setBackground(colour) {
        if (gone || !/^#[0-9a-f]{6}$/i.test(colour)) return false
        const [r, g, b] = [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16)) as [number, number, number]
        await page.send('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b } })
        return true
      },
      async setZoom(factor) {
        around.link.sendOwn(window, 'zoom', Number.isFinite(factor) && factor >= 0.8 && factor <= 2 ? factor : 1)
      },
      async close() {
        if (gone) return
        // A page that hangs cannot save: the second question is answered with yes.
        closing = true
        await window.flush(1500)
        await pipe.send('Target.closeTarget', { targetId }).catch(() => {})
      },
      on(event, run) {
        // The page may be quicker than whoever asked for the window.
        if (event === 'ready' && ready) queueMicrotask(run)
        const own = listeners.get(event) ?? new Set()
        listeners.set(event, own)
        return add(own, run)
      },
      onCrash: (run) => add(crashed, run),
      onLeave: (run) => add(leaving, run),
      setMenuBar(menus: readonly Submenu[], run) {
        chosen = run
        menuBar = menus
        around.link.sendOwn(window, 'menu-bar', menus)
      },
      async showMenu(entries: readonly MenuEntry[], at) {
        const answer = await around.link.ask(window, 'menu', { entries, at }, 600_000)
        return typeof answer === 'string' ? answer : null
      },
      onMenuWanted: (run) => add(menuWanted, run),
      edit: (command) => editKeys(page, command),
      focusedGuest: () => around.focusedGuest(window),
      async frame(command) {
        if (command === 'reload') {
          // Saved first: a page that still holds something would take the reload for the end.
          await window.flush(1500)
          return void (await page.send('Page.reload'))
        }
        if (command === 'developer-tools') return void (await pipe.send('Target.openDevTools' as 'Target.activateTarget', { targetId }))
        const { windowId, bounds } = await pipe.send('Browser.getWindowForTarget', { targetId })
        const windowState = command === 'minimise' ? 'minimized' : bounds.windowState === 'fullscreen' ? 'normal' : 'fullscreen'
        await pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
      },
      replaceWord: (text) => replaceWord(page, text),
      offerFiles: (paths) => offerFiles(window, paths),
      async flush(wait) {
        if (!gone && around.link.connected(window)) await around.link.ask(window, 'flush', null, wait)
      },
    }

    const own = <T>(channel: string, run: (value: T) => void) =>
      removers.push(around.link.onOwn(channel, (caller, value) => caller.window === window && run(value as T)))
    own<Event>('window', (event) => {
      // Each page that loads knows of no menus yet, and may have listened too late for the first sending.
      if (event === 'ready' && menuBar) around.link.sendOwn(window, 'menu-bar', menuBar)
      if (event === 'ready') ready = true
      if (event === 'focus') focused = window
      if (event === 'blur' && focused === window) focused = null
      if (event === 'resize') keepSmallest(window, options.smallest).catch(() => {})
      tell(event)
    })
    own<{ kind: Leaving; address: string }>('leave', ({ kind, address }) => {
      for (const run of leaving) run(kind, address)
    })
    own<string>('menu-bar', (id) => chosen(id))
    own<MenuClick>('menu-wanted', async (found) => {
      const click = await around.spelling.complete(found, page)
      for (const run of menuWanted) run(click)
    })

    // An unanswered question means a page that hangs; a page in the debugger is left alone.
    let stuck = false
    const watch = setInterval(async () => {
      if (!around.link.connected(window)) return
      const alive = (await around.link.ask(window, 'ping', null, 10_000)) === true
      if (!alive && !stuck && !gone) tell('stuck')
      stuck = !alive
    }, 20_000)
    watch.unref()

    endOf.set(targetId, (crash) => {
      if (crash) {
        for (const run of crashed) run(crash.reason, crash.code)
        return
      }
      if (gone) return
      gone = true
      clearInterval(watch)
      for (const remove of removers) remove()
      endOf.delete(targetId)
      open.delete(targetId)
      if (focused === window) focused = null
      around.link.dismiss(window)
      tell('closed')
      if (!open.size) for (const run of [...noneLeft]) run()
    })
    page.on('Runtime.exceptionThrown', ({ exceptionDetails: { exception, text } }) => {
      console.error('[page]', exception?.description ?? text)
    })
    page.on('Runtime.consoleAPICalled', ({ type, args }) => {
      const text = args.map((arg) => arg.value ?? arg.description ?? '').join(' ')
      if (type === 'error') console.error('[page]', text)
      else if (process.env.OMBRIX_PAGE && text.includes('[voice]')) console.log('[renderer]', text)
    })
    page.on('Page.javascriptDialogOpening', async ({ type }) => {
      if (type !== 'beforeunload') return
      const accept = closing
      // Data does not travel while the question is open, so it is answered first.
      await page.send('Page.handleJavaScriptDialog', { accept }).catch(() => {})
      if (!accept) await window.close()
    })
    open.set(targetId, window)
    await introduce(window, options.size, (kind, address) => {
      for (const run of leaving) run(kind, address)
    })
    return window
  }

  async function introduce(window: OpenWindow, size: Size, tellLeaving: (kind: Leaving, address: string) => void) {
    const { page, targetId } = window
    // Each load of the page gets a token of its own, given to the main frame alone and only while it shows our page.
    page.on('Runtime.executionContextCreated', ({ context }) => {
      const about = context.auxData as { isDefault?: boolean; frameId?: string } | undefined
      if (!about?.isDefault || about.frameId !== window.mainFrame || context.origin !== appOrigin) return
      const given = {
        os: process.platform === 'darwin' || process.platform === 'win32' ? process.platform : 'linux',
        socket: `ws://${pageHost}${socketPath}`,
        token: around.link.admit(window, appId),
        files: around.files,
      }
      page
        .send('Runtime.evaluate', {
          uniqueContextId: context.uniqueId,
          // The gesture lets the page hold its window although nobody has touched it yet.
          userGesture: true,
          expression: `{ const given = ${JSON.stringify(given)}; ${around.storage.restoringScript()}
            const take = globalThis.__ombrixHandOver
            if (typeof take === 'function') take(given)
            else Object.defineProperty(globalThis, '__ombrixHandOver', { value: given, configurable: true, writable: true }) }`,
        })
        .catch(() => {})
    })
    loadAgainWhatFailed(window)
    // Here come by: documents of other addresses, whether for the window or a frame, and films of the page's own server,
    // since the way to that server loses which part is asked for.
    const widgets = new Set<string>()
    page.on('Fetch.requestPaused', async ({ requestId, request, frameId, resourceType }) => {
      try {
        if (resourceType === 'Document' && realAddress(request.url)) widgets.add(frameId)
        if (resourceType === 'Document' && frameId === window.mainFrame) {
          // Another reason than this one would put an error page in place of the application.
          await page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
          tellLeaving('navigate', request.url)
        } else if (!(await around.addresses.fulfil(page, null, requestId, request.url, request.headers))) {
          await page.send('Fetch.continueRequest', { requestId })
        }
      } catch {
        // The page has gone elsewhere meanwhile.
      }
    })
    const patterns: Protocol.Fetch.RequestPattern[] = [
      ...['http://*', 'https://*'].map((urlPattern) => ({ urlPattern, resourceType: 'Document' as const })),
      { urlPattern: `${appOrigin}${around.files}*`, resourceType: 'Media' },
      { urlPattern: `https://*.${frameDomain}/*` },
    ]
    // Not kept from one start to the next; a question of the browser about them would stand unseen and block the page.
    const allowed = ['clipboard-read', 'clipboard-write', 'notifications'].map((name) =>
      pipe.send('Browser.setPermission', { permission: { name }, setting: 'granted', origin: appOrigin }).catch(() => {}),
    )
    await Promise.all([
      ...allowed,
      page.send('Page.enable'),
      page.send('Runtime.enable'),
      page.send('Fetch.enable', { patterns }),
      around.storage.watch(page),
      holdWidgetFrames(pipe, page, around.addresses, widgets),
    ])
    if (sizeNext) {
      sizeNext = around.headless
      const { windowId } = await pipe.send('Browser.getWindowForTarget', { targetId })
      await pipe.send('Browser.setWindowBounds', { windowId, bounds: await withinScreen(page, size) })
    }
  }

  /**
   * The browser asks for the page once. Where that fails, or the page's process ends, what then stands in the window stays
   * for good: an error, nothing, or a page without its script. One that still loads is left alone, however slow it is.
   */
  function loadAgainWhatFailed(window: OpenWindow) {
    const { page } = window
    let loads = 0
    let pause = 0
    let last = 0
    const loadAgain = (why: string) => {
      const failed = loads
      // One that fails each time must not keep the computer busy.
      pause = Date.now() - last > 60_000 ? 250 : pause * 2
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
      const expression = `origin === '${appOrigin}' && (typeof __ombrixHandOver === 'undefined' || location.pathname !== '/')`
      const came = await page.send('Runtime.evaluate', { expression }).catch(() => null)
      if (came?.result.value === false && loads === asked) loadAgain('the page did not come')
    })
    window.onCrash(() => loadAgain('the page has ended'))
  }

  /** On a small screen the lower edge of the window, and what can be pressed there, would lie outside. */
  async function withinScreen(page: Channel, { width, height }: Size): Promise<Size> {
    if (around.headless) return { width, height }
    const { result } = await page.send('Runtime.evaluate', { expression: '[screen.availWidth, screen.availHeight]', returnByValue: true })
    const [most, highest] = result.value as [number, number]
    return { width: Math.min(width, most), height: Math.min(height, highest) }
  }

  async function keepSmallest(window: OpenWindow, smallest: Size) {
    const { windowId, bounds } = await pipe.send('Browser.getWindowForTarget', { targetId: window.targetId })
    if (bounds.windowState !== 'normal') return
    if ((bounds.width ?? 0) >= smallest.width && (bounds.height ?? 0) >= smallest.height) return
    const least = await withinScreen(window.page, smallest)
    const width = Math.max(bounds.width ?? 0, least.width)
    const height = Math.max(bounds.height ?? 0, least.height)
    if (width !== bounds.width || height !== bounds.height)
      await pipe.send('Browser.setWindowBounds', { windowId, bounds: { width, height } })
  }

  return {
    open: make,
    all: () => [...open.values()],
    focused: () => focused,
    onNone(run) {
      noneLeft.add(run)
      return () => noneLeft.delete(run)
    },
  }
}
