// Guest pages: foreign sites within the window. Each begins blank, gets its guards, and only then its address.
import { randomBytes } from 'node:crypto'
import { standInAddress } from '../../bridge/pageAddress.ts'
import type { AddressBook } from './addresses.ts'
import type { Browser } from './browser.ts'
import type { AppWindow, Guest, GuestRules, Guests, MenuClick, PopupRequest } from './contract.ts'
import type { CookieCopies } from './cookieCopies.ts'
import { type KeptGuest, makeGuest, mayLoad } from './guest.ts'
import { type GuestNews, guestBinding, guestScript, guestWorld, sendWhenBound } from './guestScripts.ts'
import type { Link } from './link.ts'
import type { Channel } from './pipe.ts'
import { type GuestSession, makeSession } from './session.ts'
import type { Spelling } from './spelling.ts'

export interface GuestKeeper extends Guests {
  watch(browser: Browser): void
  focusedIn(window: AppWindow): Guest | null
}

interface Surroundings {
  link: Link
  addresses: AddressBook
  copies: CookieCopies
  spelling: Spelling
  windows(): readonly AppWindow[]
}
interface Popup {
  targetId: string
  openerId: string
}

const blank = 'about:blank#ombrix-'

export function keepGuests(around: Surroundings): GuestKeeper {
  const { link } = around
  const guests = new Map<number, KeptGuest>()
  const sessions = new Map<string, GuestSession>()
  const tickets = new Map<string, { window: AppWindow; session: GuestSession; done?: (page: Channel) => void }>()
  const cards = new Map<number, PopupRequest>()
  const carded = new Set<(guest: Guest, request: PopupRequest) => void>()
  let popups: Popup[] = []
  let names: { openerId: string; name: string }[] = []
  let rules: GuestRules = { admit: () => true, prepare: () => {}, openWindow: () => 'card' }
  let focused: KeptGuest | null = null
  let ids = 0
  let browser: Browser | null = null
  const started = () => {
    if (!browser) throw new Error('There are no guests before the application has started.')
    return browser
  }

  function session(name: string): GuestSession {
    const known = sessions.get(name)
    if (known) return known
    const made = makeSession(name, { withPage, saveCopy: around.copies.save })
    sessions.set(name, made)
    return made
  }

  async function withPage<T>(name: string, use: (page: Channel) => Promise<T>): Promise<T> {
    const open = [...guests.values()].find((guest) => guest.session.name === name && !guest.gone)
    if (open) return use(open.channel)
    const [window] = around.windows()
    if (!window) throw new Error('A session can be read only while a window is open.')
    const ticket = randomBytes(8).toString('hex')
    const page = new Promise<Channel>((done, fail) => {
      tickets.set(ticket, { window, session: session(name), done })
      setTimeout(() => fail(new Error('The session did not open in time.')), 10_000).unref()
    })
    link.sendOwn(window, 'guest.keeper', { ticket, session: name })
    try {
      return await use(await page)
    } finally {
      link.sendOwn(window, 'guest.drop', ticket)
      tickets.delete(ticket)
    }
  }

  /** Resolves when the page is guarded, which one that is about to open may be only once it has a process. */
  function guard(guest: KeptGuest): Promise<unknown> {
    const { channel, session } = guest
    channel.on('Runtime.bindingCalled', ({ name, payload }) => name === guestBinding && hear(guest, payload))
    channel.on('Fetch.requestPaused', ({ requestId, request }) => {
      around.addresses
        .fulfil(channel, session.name, requestId, request.url, request.headers)
        .then(async (ours) => {
          if (!ours) await channel.send('Fetch.continueRequest', { requestId })
        })
        .catch(() => {})
    })
    channel.on('Page.windowOpen', ({ windowName }) => names.push({ openerId: guest.targetId, name: windowName }))
    channel.on('Page.frameStoppedLoading', session.look)
    const follow = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'iframe' }] }
    const takeFrames = (parent: Channel) =>
      parent.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId }, waitingForDebugger }) => {
        // Frames of other sites are targets of their own, and a shortcut pressed there acts just the same.
        const frame = started().pipe.channel(sessionId)
        guest.inner.set(targetId, frame)
        frame.onGone(() => guest.inner.get(targetId) === frame && guest.inner.delete(targetId))
        frame.on('Runtime.bindingCalled', ({ name, payload }) => name === guestBinding && hear(guest, payload))
        takeFrames(frame)
        const steps = [...scripts(frame, session), frame.send('Page.enable'), frame.send('Target.setAutoAttach', follow)]
        if (waitingForDebugger) steps.push(frame.send('Runtime.runIfWaitingForDebugger'))
        for (const step of steps) step.catch(() => {})
      })
    takeFrames(channel)
    const patterns = around.addresses.patterns(session.name)
    const steps: Promise<unknown>[] = [
      channel.send('Page.enable'),
      ...scripts(channel, session),
      channel.send('Target.setAutoAttach', follow),
    ]
    const agent = session.userAgent ?? started().userAgent
    if (agent) steps.push(channel.send('Network.setUserAgentOverride', { userAgent: agent }))
    if (patterns.length) steps.push(channel.send('Fetch.enable', { patterns: patterns.map((urlPattern) => ({ urlPattern })) }))
    return Promise.allSettled(steps)
  }

  function scripts(channel: Channel, session: GuestSession): Promise<unknown>[] {
    const add = (source: string, worldName?: string) =>
      channel.send('Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: true, ...(worldName && { worldName }) })
    // A page of another site runs in a new process, which has forgotten the bindings. (They would last with the runtime
    // domain switched on, but sites can tell that and take the user for a robot.) A binding goes only to worlds that are there
    // already, and on a busy computer a page has none for a while, so its world is made first.
    const bind = async (how: { name: string; executionContextName?: string }) => {
      const again = (frameId?: string) => {
        const world =
          how.executionContextName && frameId
            ? channel.send('Page.createIsolatedWorld', { frameId, worldName: how.executionContextName })
            : channel.send('Runtime.evaluate', { expression: '0' })
        for (const step of [world, channel.send('Runtime.addBinding', how)]) step.catch(() => {})
      }
      channel.on('Page.frameNavigated', ({ frame }) => again(frame.id))
      await channel.send('Runtime.addBinding', how)
      // A page that has opened by itself was there before anybody listened.
      const { frameTree } = await channel.send('Page.getFrameTree')
      if (/^https?:/.test(frameTree.frame.url)) again(frameTree.frame.id)
    }
    const own = [...session.pageScripts].flatMap(([id, source]) => {
      const binding = `_${id.replace(/\W/g, '')}${randomBytes(6).toString('hex')}`
      channel.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
        const guest = [...guests.values()].find((one) => one.channel === channel)
        if (name !== binding || !guest) return
        const [key, value] = parse(payload) as [number, unknown]
        session.heard(guest, value, (answer) => {
          const expression = `globalThis.${binding}Reply?.(${Number(key)}, ${JSON.stringify(answer) ?? 'undefined'})`
          channel.send('Runtime.evaluate', { expression, contextId: executionContextId }).catch(() => {})
        })
      })
      // The site finds neither the binding nor the way back under a name it could know.
      const wrapped = `if (/^https?:$/.test(location.protocol) && !('${binding}Reply' in globalThis)) { const waiting = new Map(); let last = 0; let bound = globalThis.${binding}
        ${sendWhenBound}
        const send = sendWhenBound(() => bound)
        Object.defineProperty(globalThis, '${binding}', { set: (binding) => { bound = binding } })
        Object.defineProperty(globalThis, '${binding}Reply', { value: (key, value) => { waiting.get(key)?.(value); waiting.delete(key) } })
        ;((tell) => { ${source}\n })((value) => new Promise((done) => { waiting.set(++last, done); send(JSON.stringify([last, value])) })) }`
      return [bind({ name: binding }), add(wrapped)]
    })
    return [bind({ name: guestBinding, executionContextName: guestWorld }), add(guestScript, guestWorld), ...own]
  }

  function hear(guest: KeptGuest, payload: string) {
    const told = parse(payload) as GuestNews | null
    if (told?.news === 'focus') {
      if (told.focused) focused = guest
      else if (focused === guest) focused = null
      link.sendOwn(guest.window, 'guest.focus', focused?.window === guest.window)
    } else if (told?.news === 'title') {
      guest.told.title(told.title)
      link.sendOwn(guest.window, 'guest.title', { id: guest.id, title: told.title })
    } else if (told?.news === 'menu') {
      void around.spelling.complete(told.click as unknown as MenuClick, guest.channel).then(guest.told.menu)
    } else if (told?.news === 'key' && !guest.told.key(told.key, told.repeated)) link.sendOwn(guest.window, 'guest.key', told.key)
  }

  async function adopt(targetId: string, window: AppWindow, of: GuestSession): Promise<{ guest: KeptGuest; guarded: Promise<unknown> }> {
    const channel = await started().pipe.attach(targetId)
    const id = ++ids
    const guest = makeGuest(id, targetId, channel, window, of, {
      askElement: (question, value) => link.ask(window, `guest.${question}`, { id, value }),
      refused: (address) => console.warn(`[webview] refused a guest loading from ${address.slice(0, 12)}`),
    })
    guests.set(id, guest)
    guest.onMove((address, inPage) => inPage && link.sendOwn(window, 'guest.moved', { id, address }))
    channel.onGone(() => {
      guests.delete(id)
      if (focused === guest) {
        focused = null
        link.sendOwn(window, 'guest.focus', false)
      }
      guest.told.gone()
      link.sendOwn(window, 'guest.gone', id)
    })
    try {
      rules.prepare(guest)
    } catch (error) {
      console.error('[webview] a guest could not be prepared:', error)
    }
    const guarded = guard(guest)
    // The order holds: what was sent before this is on its way to the page.
    await started().pipe.send('Target.getTargetInfo', { targetId })
    return { guest, guarded }
  }

  function watch(running: Browser) {
    browser = running
    const { pipe } = running
    pipe.on('Target.targetCreated', ({ targetInfo: { targetId, openerId } }) => {
      if (openerId && [...guests.values()].some((guest) => guest.targetId === openerId)) popups.push({ targetId, openerId })
    })
    pipe.on('Target.targetDestroyed', ({ targetId }) => {
      popups = popups.filter((popup) => popup.targetId !== targetId)
    })
    pipe.on('Target.targetInfoChanged', ({ targetInfo: { targetId, url } }) => {
      if (url.startsWith(blank)) void arrive(targetId, url.slice(blank.length))
      else if (/^https?:/.test(url)) [...guests.values()].find((guest) => guest.targetId === targetId)?.told.begun(url)
    })
  }

  async function arrive(targetId: string, ticket: string) {
    const expected = tickets.get(ticket)
    if (!expected) return
    tickets.delete(ticket)
    if (expected.done) return expected.done(await started().pipe.attach(targetId))
    const { guest, guarded } = await adopt(targetId, expected.window, expected.session)
    // A site that comes earlier gets a new process, and what was still on its way there arrives too late.
    await guarded
    await around.copies.restore(expected.session, guest.channel)
    await expected.session.remember(guest.channel).catch(() => {})
    link.sendOwn(expected.window, 'guest.ready', { ticket, id: guest.id })
  }

  link.serveOwn('guest.admit', ({ window }, [address, name]) => {
    const wanted = String(address)
    const of = session(String(name))
    if (!mayLoad(wanted)) {
      console.warn(`[webview] refused a guest loading from ${wanted.slice(0, 12)}`)
      return null
    }
    if (!rules.admit(wanted, of)) return null
    const ticket = randomBytes(8).toString('hex')
    tickets.set(ticket, { window, session: of })
    return { ticket, blank: blank + ticket, address: standInAddress(wanted, null) }
  })
  link.serveOwn('guest.run', (_caller, [id, script]) => guests.get(id as number)?.run(String(script)))
  link.serveOwn('guest.can-go', (_caller, [id]) => guests.get(id as number)?.canGo() ?? null)
  link.serveOwn('guest.load', (_caller, [id, address]) => guests.get(id as number)?.load(String(address)))
  link.serveOwn('guest.permission', async (_caller, [id, permission, address]) => {
    const guest = guests.get(id as number)
    if (!guest) return false
    if (permission === 'download') return guest.session.allowsDownload(guest, String(address))
    return guest.session.allows(String(permission), String(address))
  })
  link.serveOwn('guest.popup', async ({ window }, [id, given]) => {
    const opener = guests.get(id as number)
    const { address, name, size, wants } = given as Omit<PopupRequest, 'opener' | 'frameName'> & { name: string }
    if (!opener) return null
    const popup = popups.find((one) => one.openerId === opener.targetId)
    popups = popups.filter((one) => one !== popup)
    const named = names.find((one) => one.openerId === opener.targetId)
    names = names.filter((one) => one !== named)
    const request: PopupRequest = { opener, address, frameName: name || named?.name.replace(/^_blank$/, '') || '', size, wants }
    if (!popup || !mayLoad(address || 'about:blank') || rules.openWindow(request) === 'refuse') return null
    // A window of its own would lose its opener, so both answers show a card.
    const { guest } = await adopt(popup.targetId, window, opener.session)
    cards.set(guest.id, request)
    return { id: guest.id, session: opener.session.name }
  })
  link.onOwn('guest.card', (_caller, id) => {
    const [guest, request] = [guests.get(id as number), cards.get(id as number)]
    cards.delete(id as number)
    if (guest && request) for (const run of [...carded]) run(guest, request)
  })

  return {
    watch,
    session,
    setRules: (given) => {
      rules = given
    },
    get: (id) => guests.get(id) ?? null,
    all: () => [...guests.values()],
    onCard(run) {
      carded.add(run)
      return () => carded.delete(run)
    },
    focusedIn: (window) => (focused?.window === window ? focused : null),
  }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}
