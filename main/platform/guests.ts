// Guest pages: foreign sites within the window. Each begins blank, gets its guards, and only then its address.
import { randomBytes } from 'node:crypto'
import { basename } from 'node:path'
import { standInAddress } from '../../bridge/pageAddress.ts'
import type { AddressBook } from './addresses.ts'
import type { Browser } from './browser.ts'
import type { AppWindow, Guest, GuestRules, Guests, MenuClick, PopupRequest, Remove } from './contract.ts'
import type { CookieCopies } from './cookieCopies.ts'
import { type KeptGuest, makeGuest, mayLoad } from './guest.ts'
import { guardGuest, parse } from './guestGuards.ts'
import type { GuestNews } from './guestScripts.ts'
import type { Link } from './link.ts'
import type { Channel, Pipe } from './pipe.ts'
import { type GuestSession, makeSession } from './session.ts'
import type { Spelling } from './spelling.ts'
import type { StrayPress } from './strayPresses.ts'
import { reveal } from './system.ts'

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
/** What a site has asked for, as the browser tells it. */
interface Asked {
  openerId: string
  address: string
  name: string
  isWanted: boolean
}
/** What the page knows of a window that a site opens. */
interface PopupWish extends Pick<PopupRequest, 'address' | 'size' | 'wants'> {
  name: string
  /** Perhaps a link that was pressed with a key held. */
  byKey: boolean
}
interface Expected {
  window: AppWindow
  session: GuestSession
  entered?: Set<string> | null
  /** For pages that nobody sees, which only lend their session. */
  done?: (page: Channel) => void
}

const blank = 'about:blank#ombrix-'
const KEEPER_MS = 10_000
/** The browser tells page and core of a new window in ways of their own, and a busy computer delays either. */
const NEWS_MS = 2000
/** Of a link that was pressed with a key held, it tells the page alone. */
const NO_NEWS_MS = 300
const LOOK_MS = 25

export class GuestKeeper implements Guests {
  readonly #around: Surroundings
  readonly #guests = new Map<number, KeptGuest>()
  readonly #sessions = new Map<string, GuestSession>()
  readonly #tickets = new Map<string, Expected>()
  readonly #cards = new Map<number, PopupRequest>()
  readonly #carded = new Set<(guest: Guest, request: PopupRequest) => void>()
  #popups: Popup[] = []
  #asked: Asked[] = []
  #rules: GuestRules = { admit: () => true, prepare: () => {}, openWindow: () => 'card', isInside: async () => false }
  /** Where the files are that sites have saved. */
  readonly #saved = new Map<string, string>()
  #focused: KeptGuest | null = null
  #ids = 0
  #browser: Browser | null = null

  constructor(around: Surroundings) {
    this.#around = around
    this.#servePage()
  }

  // ── what the core asks ─────────────────────────────────────────────────────
  get(id: number): Guest | null {
    return this.#guests.get(id) ?? null
  }

  all(): readonly Guest[] {
    return [...this.#guests.values()]
  }

  setRules(rules: GuestRules): void {
    this.#rules = rules
  }

  onCard(run: (guest: Guest, request: PopupRequest) => void): Remove {
    this.#carded.add(run)
    return () => this.#carded.delete(run)
  }

  focusedIn(window: AppWindow): Guest | null {
    return this.#focused?.window === window ? this.#focused : null
  }

  session(name: string): GuestSession {
    const known = this.#sessions.get(name)
    if (known) return known
    const made = makeSession(name, { withPage: (of, use) => this.#withPage(of, use), saveCopy: this.#around.copies.save })
    this.#sessions.set(name, made)
    return made
  }

  watch(browser: Browser): void {
    this.#browser = browser
    const { pipe } = browser
    pipe.on('Target.targetCreated', ({ targetInfo: { targetId, openerId } }) => {
      if (openerId && this.#byTarget(openerId)) this.#popups.push({ targetId, openerId })
    })
    this.#watchDownloads(pipe)
    pipe.on('Target.targetDestroyed', ({ targetId }) => {
      this.#popups = this.#popups.filter((popup) => popup.targetId !== targetId)
    })
    pipe.on('Target.targetInfoChanged', ({ targetInfo: { targetId, url } }) => {
      if (url.startsWith(blank)) void this.#arrive(targetId, url.slice(blank.length))
      else if (/^https?:/.test(url)) this.#byTarget(targetId)?.told.begun(url)
    })
  }

  #watchDownloads(pipe: Pipe): void {
    pipe.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true }).catch(() => {})
    const begun = new Map<string, { guest: KeptGuest; name: string }>()
    pipe.on('Browser.downloadWillBegin', ({ guid, frameId, suggestedFilename: name }) => {
      const guest = [...this.#guests.values()].find((one) => one.targetId === frameId || one.inner.has(frameId))
      if (guest) begun.set(guid, { guest, name })
    })
    pipe.on('Browser.downloadProgress', ({ guid, state, filePath }) => {
      const download = begun.get(guid)
      if (!download || state === 'inProgress') return
      begun.delete(guid)
      if (filePath) this.#saved.set(guid, filePath)
      const name = filePath ? basename(filePath) : download.name
      this.#around.link.sendOwn(download.guest.window, 'guest.saved', { key: guid, name, isThere: state === 'completed' })
    })
  }

  #started(): Browser {
    if (!this.#browser) throw new Error('There are no guests before the application has started.')
    return this.#browser
  }

  #byTarget(targetId: string): KeptGuest | undefined {
    return [...this.#guests.values()].find((guest) => guest.targetId === targetId)
  }

  async #withPage<T>(name: string, use: (page: Channel) => Promise<T>): Promise<T> {
    const open = [...this.#guests.values()].find((guest) => guest.session.name === name && !guest.gone)
    if (open) return use(open.channel)
    const { link, windows } = this.#around
    const [window] = windows()
    if (!window) throw new Error('A session can be read only while a window is open.')
    const ticket = randomBytes(8).toString('hex')
    const page = new Promise<Channel>((done, fail) => {
      this.#tickets.set(ticket, { window, session: this.session(name), done })
      setTimeout(() => fail(new Error('The session did not open in time.')), KEEPER_MS).unref()
    })
    link.sendOwn(window, 'guest.keeper', { ticket, session: name })
    try {
      return await use(await page)
    } finally {
      link.sendOwn(window, 'guest.drop', ticket)
      this.#tickets.delete(ticket)
    }
  }

  // ── a page comes ───────────────────────────────────────────────────────────
  async #arrive(targetId: string, ticket: string): Promise<void> {
    const expected = this.#tickets.get(ticket)
    if (!expected) return
    this.#tickets.delete(ticket)
    if (expected.done) return expected.done(await this.#started().pipe.attach(targetId))
    const { guest, guarded } = await this.#adopt(targetId, expected.window, expected.session, expected.entered)
    // A site that comes earlier gets a new process, and what was still on its way there arrives too late.
    await guarded
    await this.#around.copies.restore(expected.session, guest.channel)
    await expected.session.remember(guest.channel).catch(() => {})
    this.#around.link.sendOwn(expected.window, 'guest.ready', { ticket, id: guest.id })
  }

  async #adopt(
    targetId: string,
    window: AppWindow,
    session: GuestSession,
    entered: Set<string> | null = null,
  ): Promise<{ guest: KeptGuest; guarded: Promise<unknown> }> {
    const { link, addresses } = this.#around
    const { pipe, userAgent } = this.#started()
    const channel = await pipe.attach(targetId)
    const id = ++this.#ids
    const guest = makeGuest(id, targetId, channel, window, session, {
      askElement: (question, value) => link.ask(window, `guest.${question}`, { id, value }),
      inspect: async () => void (await pipe.send('Target.openDevTools' as 'Target.activateTarget', { targetId })),
      refused: (address) => console.warn(`[webview] refused a guest loading from ${address.slice(0, 12)}`),
    })
    guest.entered = entered
    this.#guests.set(id, guest)
    guest.onMove((address, inPage) => inPage && link.sendOwn(window, 'guest.moved', { id, address }))
    channel.onGone(() => this.#lose(guest))
    try {
      this.#rules.prepare(guest)
    } catch (error) {
      console.error('[webview] a guest could not be prepared:', error)
    }
    const guarded = guardGuest(guest, {
      pipe,
      addresses,
      userAgent,
      hear: (from, payload) => this.#hear(from, payload),
      onWindowOpen: (opener, asked) => this.#note({ openerId: opener.targetId, ...asked }),
      isInside: (address) => this.#rules.isInside(address),
      onHeld: (held, address) => link.sendOwn(window, 'guest.held', { id: held.id, address }),
      guestOf: (of) => [...this.#guests.values()].find((one) => one.channel === of),
    })
    // The order holds: what was sent before this is on its way to the page.
    await pipe.send('Target.getTargetInfo', { targetId })
    return { guest, guarded }
  }

  /** Most are taken at once, but a site that asks without end may be answered late or never. */
  #note(asked: Asked): void {
    this.#asked.push(asked)
    setTimeout(() => {
      this.#asked = this.#asked.filter((one) => one !== asked)
    }, NEWS_MS).unref()
  }

  #lose(guest: KeptGuest): void {
    const { link } = this.#around
    this.#guests.delete(guest.id)
    if (this.#focused === guest) {
      this.#focused = null
      link.sendOwn(guest.window, 'guest.focus', false)
    }
    guest.told.gone()
    link.sendOwn(guest.window, 'guest.gone', guest.id)
  }

  #hear(guest: KeptGuest, payload: string): void {
    const { link, spelling } = this.#around
    const told = parse(payload) as GuestNews | null
    if (told?.news === 'focus') {
      // What is typed there is not told.
      if (told.focused) spelling.expectWords()
      if (told.focused) this.#focused = guest
      else if (this.#focused === guest) this.#focused = null
      link.sendOwn(guest.window, 'guest.focus', this.#focused?.window === guest.window)
    } else if (told?.news === 'title') {
      guest.told.title(told.title)
      link.sendOwn(guest.window, 'guest.title', { id: guest.id, title: told.title })
    } else if (told?.news === 'menu') {
      void spelling.complete(told.click as unknown as MenuClick, guest.channel).then(guest.told.menu)
    } else if (told?.news === 'press') {
      guest.told.pressed()
      link.sendOwn(guest.window, 'guest.pressed', guest.id)
    } else if (told?.news === 'let-go') {
      guest.strayPresses.letGo(told.at)
    } else if (told?.news === 'wheel') {
      link.sendOwn(guest.window, 'guest.wheel', { id: guest.id, turn: told.turn })
    } else if (told?.news === 'program') {
      link.sendOwn(guest.window, 'guest.program', { id: guest.id, address: told.address })
    } else if (told?.news === 'key' && !guest.told.key(told.key, told.repeated)) {
      link.sendOwn(guest.window, 'guest.key', { id: guest.id, key: told.key })
    }
  }

  // ── what the window's page asks ────────────────────────────────────────────
  #servePage(): void {
    const { link } = this.#around
    const guestOf = (id: unknown) => this.#guests.get(id as number)
    link.onOwn('guest.show-saved', (_caller, key) => void reveal(this.#saved.get(String(key)) ?? ''))
    link.serveOwn('guest.admit', ({ window }, [address, name, staysOutside]) =>
      this.#admit(window, String(address), String(name), staysOutside === true),
    )
    link.serveOwn('guest.run', (_caller, [id, script, asPress]) => guestOf(id)?.run(String(script), asPress === true))
    link.serveOwn('guest.can-go', (_caller, [id]) => guestOf(id)?.canGo() ?? null)
    link.onOwn('guest.pass-wheel', (_caller, given) => {
      const { id, passes } = given as { id: number; passes: boolean }
      guestOf(id)?.passWheel(passes === true)
    })
    link.onOwn('guest.stray-press', (_caller, given) => {
      const { id, press } = given as { id: number; press: StrayPress }
      guestOf(id)?.strayPresses.handOn(press)
    })
    link.serveOwn('guest.end-script', (_caller, [id]) => guestOf(id)?.endScript())
    link.serveOwn('guest.sleep', (_caller, [id, asleep]) => guestOf(id)?.sleep(asleep === true))
    link.serveOwn('guest.load', (_caller, [id, address, isChosen]) => {
      guestOf(id)?.told.wished(String(address), isChosen === true)
      return guestOf(id)?.load(String(address))
    })
    link.serveOwn('guest.permission', async (_caller, [id, permission, address]) => {
      const guest = guestOf(id)
      if (!guest) return false
      if (permission === 'download') return guest.session.allowsDownload(guest, String(address))
      return guest.session.allows(String(permission), String(address), guest)
    })
    link.serveOwn('guest.popup', ({ window }, [id, given]) => this.#openPopup(window, guestOf(id), given))
    link.onOwn('guest.card', (_caller, id) => {
      const guest = guestOf(id)
      const request = this.#cards.get(id as number)
      this.#cards.delete(id as number)
      if (guest && request) for (const run of [...this.#carded]) run(guest, request)
    })
  }

  #admit(window: AppWindow, address: string, name: string, staysOutside: boolean): object | null {
    const session = this.session(name)
    if (!mayLoad(address)) {
      console.warn(`[webview] refused a guest loading from ${address.slice(0, 12)}`)
      return null
    }
    if (!this.#rules.admit(address, session)) return null
    const ticket = randomBytes(8).toString('hex')
    const entered = staysOutside ? new Set([new URL(address).origin]) : null
    this.#tickets.set(ticket, { window, session, entered })
    return { ticket, blank: blank + ticket, address: standInAddress(address, null) }
  }

  async #openPopup(window: AppWindow, opener: KeptGuest | undefined, given: unknown): Promise<object | null> {
    const { address, name, size, wants, byKey } = given as PopupWish
    if (!opener) return null
    const asked = await this.#askedFor(opener, address, byKey ? NO_NEWS_MS : NEWS_MS)
    // A site could fill the desk by itself.
    if (!(asked ? asked.isWanted : byKey && opener.takePress())) return null
    const hasOpener = asked !== null
    const frameName = name || asked?.name.replace(/^_blank$/, '') || ''
    // Taken whatever the rules say, so that it is nobody else's.
    const opened = hasOpener ? this.#popupOf(opener) : null
    if (!mayLoad(address || 'about:blank')) return null
    const request: PopupRequest = { opener, address, frameName, size, wants, hasOpener }
    if (this.#rules.openWindow(request) === 'refuse') return null
    const popup = await opened
    if (!popup) return null
    // A window of its own would lose its opener, so both answers show a card.
    const { guest } = await this.#adopt(popup.targetId, window, opener.session, opener.entered)
    this.#cards.set(guest.id, request)
    return { id: guest.id, session: opener.session.name }
  }

  #askedFor(opener: KeptGuest, address: string, wait: number): Promise<Asked | null> {
    return soon(wait, () => {
      const asked = this.#asked.find((one) => one.openerId === opener.targetId && one.address === address)
      this.#asked = this.#asked.filter((one) => one !== asked)
      return asked ?? null
    })
  }

  #popupOf(opener: KeptGuest): Promise<Popup | null> {
    return soon(NEWS_MS, () => {
      const popup = this.#popups.find((one) => one.openerId === opener.targetId)
      this.#popups = this.#popups.filter((one) => one !== popup)
      return popup ?? null
    })
  }
}

/** Looks again and again; null when it does not come. */
async function soon<T>(wait: number, look: () => T | null): Promise<T | null> {
  for (let waited = 0; waited < wait; waited += LOOK_MS) {
    const found = look()
    if (found !== null) return found
    await new Promise((done) => setTimeout(done, LOOK_MS))
  }
  return null
}
