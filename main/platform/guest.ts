// One guest page as the core drives it. Whatever the protocol would do to the whole window, such as a reload, goes through
// the page's element in its place.
import { realAddress, standInAddress } from '../../bridge/pageAddress.ts'
import type { Answer, AppWindow, Bytes, Guest, MenuClick, Remove } from './contract.ts'
import { askElement, runApart } from './guestFrames.ts'
import { guestWorld, wheelPasses } from './guestScripts.ts'
import { editKeys, pressKey } from './input.ts'
import type { Channel } from './pipe.ts'
import { pageHost } from './server.ts'
import type { GuestSession } from './session.ts'
import { replaceWord } from './spelling.ts'
import { StrayPresses } from './strayPresses.ts'

export interface KeptGuest extends Guest {
  readonly session: GuestSession
  readonly targetId: string
  readonly channel: Channel
  /** Its frames of other sites, by their target. */
  readonly inner: Map<string, Channel>
  readonly window: AppWindow
  readonly strayPresses: StrayPresses
  /** Whether the wheel moves what lies around the site. */
  passWheel(passes: boolean): void
  /** Of one that never ends. Otherwise it would be the next one. */
  endScript(): Promise<void>
  /** For a site that was opened by somebody else's wish: the origins of this computer and its network that its user has opened. */
  entered: Set<string> | null
  told: {
    /** Where a pop-up first went, which its own events do not tell. */
    begun(address: string): void
    title(title: string): void
    menu(click: MenuClick): void
    /** Whether somebody has taken the key. */
    key(key: string, repeated: boolean): boolean
    pressed(): void
    /** The window's page was sent there; `isChosen`: by its user. */
    wished(address: string, isChosen: boolean): void
    gone(): void
  }
}

interface Surroundings {
  /** Asks the element in the window page. */
  askElement(question: string, value?: unknown): Promise<unknown>
  /** A guest was sent where guests may not go. */
  refused(address: string): void
  inspect(): Promise<void>
}

/** The parsed scheme decides: leading blanks and capitals do not help. The application itself is no site. */
export function mayLoad(address: string): boolean {
  const { protocol = '', hostname } = URL.parse(address) ?? {}
  return /^(https?|about|data|zv-[a-z]+):$/.test(protocol) && hostname !== pageHost
}

/** As long as browsers count one. */
const PRESS_MS = 5000

export function makeGuest(
  id: number,
  targetId: string,
  channel: Channel,
  window: AppWindow,
  session: GuestSession,
  around: Surroundings,
): KeptGuest {
  const moved = new Set<(address: string, inPage: boolean) => void>()
  const titled = new Set<(title: string) => void>()
  const clicked = new Set<(click: MenuClick) => void>()
  const keys = new Set<(key: string, repeated: boolean) => boolean>()
  const ended = new Set<() => void>()
  let address = 'about:blank'
  let title = ''
  let gone = false
  let fresh = true
  let pressedAt = Number.NEGATIVE_INFINITY
  let wish = ''
  let passesWheel = false
  const add = <T>(set: Set<T>, run: T): Remove => {
    set.add(run)
    return () => set.delete(run)
  }
  const moveTo = (to: string, inPage: boolean) => {
    address = realAddress(to) ?? to
    for (const run of [...moved]) run(address, inPage)
  }

  channel.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId || frame.url.startsWith('about:blank#ombrix-')) return
    if (/^(blob|file|filesystem):/i.test(frame.url) || URL.parse(frame.url)?.hostname === pageHost) {
      around.refused(frame.url)
      void channel.send('Page.navigate', { url: 'about:blank' }).catch(() => {})
      return
    }
    // The blank page that carried the guards is nowhere to go back to.
    if (fresh && frame.url !== 'about:blank') void channel.send('Page.resetNavigationHistory').catch(() => {})
    if (frame.url !== 'about:blank') fresh = false
    moveTo(frame.url + (frame.urlFragment ?? ''), false)
    if (passesWheel) tellWheel()
  })
  /** Only the page itself: a frame in it is told nothing, and scrolls. */
  function tellWheel() {
    channel
      .send('Page.createIsolatedWorld', { frameId: targetId, worldName: guestWorld })
      .then(({ executionContextId: contextId }) =>
        channel.send('Runtime.evaluate', { expression: `globalThis.${wheelPasses} = ${passesWheel}`, contextId }),
      )
      .catch(() => {})
  }
  channel.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
    if (frameId === targetId) moveTo(url, true)
  })

  const inner = new Map<string, Channel>()
  const frames = { main: { channel, frameId: targetId }, inner }
  const guest: KeptGuest = {
    id,
    targetId,
    channel,
    inner,
    window,
    session,
    strayPresses: new StrayPresses(channel),
    entered: null,
    get gone() {
      return gone
    },
    address: () => address,
    title: () => title,
    async load(wanted): Promise<Answer> {
      if (!mayLoad(wanted)) return { ok: false, error: 'ERR_DISALLOWED_URL_SCHEME' }
      const stopped = new Promise<void>((done) => {
        const remove = channel.on('Page.frameStoppedLoading', ({ frameId }) => {
          if (frameId !== targetId) return
          remove()
          done()
        })
        channel.onGone(done)
      })
      try {
        const { errorText, loaderId } = await channel.send('Page.navigate', { url: standInAddress(wanted, null) })
        // Without a loader the page only moved within itself.
        if (loaderId) await stopped
        return errorText ? { ok: false, error: errorText.replace(/^net::/, '') } : { ok: true }
      } catch {
        return { ok: false, error: 'ERR_ABORTED' }
      }
    },
    async go(step) {
      if (step !== 'back' || (await guest.canGo()).back) await around.askElement('go', step)
    },
    async canGo() {
      const { currentIndex: at, entries } = await channel.send('Page.getNavigationHistory').catch(() => ({ currentIndex: 0, entries: [] }))
      // The blank page that carried the guards often stays in the history, and the element itself would lead back to it.
      const first = entries[0]?.url.startsWith('about:blank#ombrix-') ? 1 : 0
      return { back: at > first, forward: at < entries.length - 1 }
    },
    async run<T>(script: string, asPress = false) {
      return (await runApart(frames, script, asPress).catch(() => undefined)) as T | undefined
    },
    async ask<T>(at: { x: number; y: number } | null, describe: string) {
      return (await askElement(frames, at, describe).catch(() => null)) as T | null
    },
    async press(x, y, mayPress) {
      const at = { x, y, button: 'left', clickCount: 1 } as const
      await channel.send('Input.dispatchMouseEvent', { type: 'mouseMoved', x, y })
      if (mayPress && !(await mayPress())) return false
      await channel.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...at })
      await channel.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...at })
      return true
    },
    key: (name) => pressKey(channel, name),
    type: async (text) => void (await channel.send('Input.insertText', { text })),
    edit: (command) => editKeys(channel, command),
    inspect: around.inspect,
    replaceWord: (text) => replaceWord(channel, text),
    async capture() {
      const { data } = await channel.send('Page.captureScreenshot', { format: 'png' })
      const png = Buffer.from(data, 'base64')
      return { png, width: png.readUInt32BE(16), height: png.readUInt32BE(20) }
    },
    read: (from) => readFrom(channel, targetId, from).catch(() => null),
    onMenuWanted: (run) => add(clicked, run),
    pointInWindow: async (point) => ((await around.askElement('place', point)) as typeof point | null) ?? point,
    onMove: (run) => add(moved, run),
    onTitle: (run) => add(titled, run),
    onKey: (run) => add(keys, run),
    onGone: (run) => add(ended, run),
    dismissBoxes: (tell) => dismissBoxes(channel, tell),
    onSender: (run) => followSenders(channel, run),
    endScript: async () => void (await channel.send('Runtime.terminateExecution')),
    sleep: async (asleep) => void (await channel.send('Page.setWebLifecycleState', { state: asleep ? 'frozen' : 'active' })),
    close: async () => void (await around.askElement('close')),
    takePress(wanted) {
      if (wanted && wanted === wish) return true
      const wasPressed = Date.now() - pressedAt < PRESS_MS
      pressedAt = Number.NEGATIVE_INFINITY
      return wasPressed
    },
    passWheel(passes) {
      passesWheel = passes
      tellWheel()
    },
    told: {
      begun: (to) => address === 'about:blank' && moveTo(to, false),
      title(text) {
        if (text === title) return
        title = text
        for (const run of [...titled]) run(text)
      },
      menu: (click) => {
        for (const run of [...clicked]) run(click)
      },
      pressed: () => {
        pressedAt = Date.now()
      },
      wished: (wanted, isChosen) => {
        wish = isChosen ? wanted : ''
        guest.entered?.add(URL.parse(wanted)?.origin ?? '')
      },
      key: (key, repeated) => [...keys].map((run) => run(key, repeated)).some(Boolean),
      gone() {
        if (gone) return
        gone = true
        for (const run of [...ended]) run()
      },
    },
  }
  return guest
}

function dismissBoxes(channel: Channel, tell: (what: 'box' | 'files', text: string) => void): Remove {
  const intercept = (enabled: boolean) => void channel.send('Page.setInterceptFileChooserDialog', { enabled }).catch(() => {})
  const removals = [
    channel.on('Page.javascriptDialogOpening', ({ type, message }) => {
      // Nothing is agreed to but leaving a page, which the program has asked for.
      channel.send('Page.handleJavaScriptDialog', { accept: type === 'alert' || type === 'beforeunload' }).catch(() => {})
      if (type !== 'beforeunload') tell('box', message)
    }),
    channel.on('Page.fileChooserOpened', () => tell('files', '')),
  ]
  intercept(true)
  return () => {
    for (const remove of removals) remove()
    intercept(false)
  }
}

const MOST_ANSWERS = 200
/** How many listen to what a guest fetches: the last one ends it. */
const listening = new WeakMap<Channel, number>()

function followSenders(channel: Channel, run: (isInside: boolean) => void): Remove {
  /** By request; a page bears the number of its own. */
  const places = new Map<string, boolean>()
  let page = ''
  const tell = () => places.has(page) && run(places.get(page) === true)
  const removals = [
    channel.on('Network.responseReceivedExtraInfo', ({ requestId, resourceIPAddressSpace: place }) => {
      places.set(requestId, place === 'Loopback' || place === 'Local')
      const [oldest] = places.keys()
      if (places.size > MOST_ANSWERS && oldest !== undefined) places.delete(oldest)
      if (requestId === page) tell()
    }),
    channel.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      page = frame.loaderId
      tell()
    }),
  ]
  listening.set(channel, (listening.get(channel) ?? 0) + 1)
  channel.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }).catch(() => {})
  return () => {
    for (const remove of removals) remove()
    const others = (listening.get(channel) ?? 1) - 1
    listening.set(channel, others)
    if (!others) channel.send('Network.disable').catch(() => {})
  }
}

/** More than any picture has; all of it is held in memory. */
const most = 100 * 2 ** 20

async function readFrom(channel: Channel, frameId: string, url: string): Promise<Bytes | null> {
  if (/^data:/i.test(url)) return new Uint8Array(await (await fetch(url)).arrayBuffer())
  if (/^blob:/i.test(url)) return readWithin(channel, url)
  if (!/^https?:/i.test(url)) return null
  const { resource } = await channel.send('Network.loadNetworkResource', {
    frameId,
    url,
    options: { disableCache: false, includeCredentials: true },
  })
  if (!resource.success || !resource.stream || (resource.httpStatusCode ?? 200) >= 400) return null
  const parts: Buffer[] = []
  let length = 0
  for (let end = false; !end && length <= most; ) {
    const part = await channel.send('IO.read', { handle: resource.stream, size: 2 ** 20 })
    const bytes = Buffer.from(part.data, part.base64Encoded ? 'base64' : 'utf8')
    parts.push(bytes)
    length += bytes.length
    end = part.eof
  }
  await channel.send('IO.close', { handle: resource.stream })
  return length <= most ? Buffer.concat(parts) : null
}

/** Only the page that made a blob can read it. */
async function readWithin(channel: Channel, url: string): Promise<Bytes | null> {
  const { result } = await channel.send('Runtime.evaluate', {
    expression: `(async () => {
      const blob = await (await fetch(${JSON.stringify(url)})).blob()
      if (blob.size > ${most}) return null
      const reader = new FileReader()
      const read = new Promise((done) => { reader.onload = done })
      reader.readAsDataURL(blob)
      await read
      return reader.result
    })()`,
    awaitPromise: true,
    returnByValue: true,
  })
  const text: unknown = result.value
  return typeof text === 'string' ? Buffer.from(text.slice(text.indexOf(',') + 1), 'base64') : null
}
