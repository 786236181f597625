// Foreign sites as elements of the page.
import { realAddress } from '../../../../bridge/pageAddress.ts'
import { type OwnLink, openLink, type Remove } from '../link/pageLink.ts'
import { showNotice } from '../notice/notices.ts'
import { layers } from '../view/overlay.ts'
import { answerDialog, whenFree } from './dialogs.ts'
import { type Controlled, isControlled, type NewWindow, type PermissionRequest, type SiteDialog } from './element.ts'
import { holdSite } from './holder.ts'
import { letGo } from './letGo.ts'
import { followProgramLink } from './programs.ts'
import { handOnPresses } from './strayPresses.ts'
import { pointInSite, pointOfSite, type SiteTurn, turnWheelOver, zoomSite } from './zoom.ts'

/** An ordinary element: it can be scaled, clipped and covered. In another place it keeps its page only when it is moved there by `moveInto`. */
export interface GuestPane {
  readonly element: HTMLElement
  /** The browser's own element in it. */
  readonly site: Promise<Controlled>
  /** Known once the element is in the document; the same number as the core's guest. */
  readonly id: Promise<number>
  address(): string
  /** `isChosen`: by its user, just now. A file at such an address is saved without a question. */
  load(address: string, isChosen?: boolean): void
  go(step: 'back' | 'forward' | 'reload' | 'stop'): void
  canGo(): { back: boolean; forward: boolean }
  /** The last address gave no page: what stands there is the browser's own excuse. */
  hasFailed(): boolean
  /** `asPress`: as if its user had pressed something, which lets a site open windows. */
  run<T>(script: string, asPress?: boolean): Promise<T | undefined>
  /** Asleep, it runs nothing and keeps everything. */
  sleep(asleep: boolean): Promise<void>
  /** Whether its page may still see or hear the user, as they have allowed. */
  films(): boolean
  /** Whether it plays something that can be heard. */
  sounds(): Promise<boolean>
  /** "closed": the site has closed itself, and nothing is left of it. "pressed": by its user. */
  on(event: 'loading' | 'stopped' | 'dom-ready' | 'loaded' | 'failed' | 'closed' | 'pressed', run: () => void): Remove
  /** Keys that the site has no use for, written like "C-S-k". Return true to keep one from the application's own shortcuts. */
  onKey(run: (key: string) => boolean): Remove
  /** By the browser's own dialog. */
  print(): void
  /** 0: as large as the site wants to be. */
  zoom(step: 1 | 0 | -1): void
  /** Whether the wheel moves what lies around the site, until the site is in use. */
  passWheel(passes: boolean): void
  onMove(run: (address: string, kind: 'page' | 'in-page' | 'redirect') => void): Remove
  onTitle(run: (title: string) => void): Remove
  /** It wanted to go where it is not led by itself. */
  onHeld(run: (address: string) => void): Remove
}
export interface PaneOptions {
  popups?: boolean
  /** Somebody else may have chosen its address: it is not led into this computer or its network. */
  staysOutside?: boolean
  /** Nobody sees it: it may use nothing and saves nothing. */
  unseen?: boolean
}
export interface GuestPanes {
  readonly available: boolean
  /** null when the core refuses the guest. */
  open(address: string, session: string, options?: PaneOptions): Promise<GuestPane | null>
  /** The pane of a pop-up that the rules sent to a card. */
  card(guest: number): GuestPane | null
}

type Move = Parameters<Parameters<GuestPane['onMove']>[0]>
interface Kept extends GuestPane {
  become(id: number): void
  titled(title: string): void
  held(address: string): void
  pressed(): void
  turned(turn: SiteTurn): void
  takesKey(key: string): boolean
  ended(): void
  moved(...move: Move): void
}

const SAVED_MS = 12_000
const panes = new Map<number, Kept>()
const expected = new Map<string, { pane: Kept; address: string }>()
const keepers = new Map<string, HTMLElement>()

let link: OwnLink | null = null
const ready = openLink().then((opened) => {
  link = opened
  const find = (id: unknown) => panes.get(id as number)
  opened.on('~guest.ready', (given) => {
    const { ticket, id } = given as { ticket: string; id: number }
    const waiting = expected.get(ticket)
    expected.delete(ticket)
    waiting?.pane.become(id)
    void waiting?.pane.site.then((site) => {
      site.src = waiting.address
    })
  })
  opened.on('~guest.title', (given) => {
    const { id, title } = given as { id: number; title: string }
    find(id)?.titled(title)
  })
  opened.on('~guest.gone', (id) => {
    const pane = find(id)
    panes.delete(id as number)
    pane?.ended()
  })
  opened.on('~guest.moved', (given) => {
    const { id, address } = given as { id: number; address: string }
    find(id)?.moved(address, 'in-page')
  })
  opened.on('~guest.keeper', (given) => {
    const { ticket, session } = given as { ticket: string; session: string }
    const { frame, site } = holdSite(session, () => {})
    frame.style.cssText = 'position: absolute; width: 1px; height: 1px; opacity: 0; pointer-events: none'
    void site.then((made) => {
      made.src = `about:blank#ombrix-${ticket}`
    })
    keepers.set(ticket, frame)
    guestLayer().append(frame)
  })
  opened.on('~guest.drop', (ticket) => {
    keepers.get(ticket as string)?.remove()
    keepers.delete(ticket as string)
  })
  // A shortcut of the application works with the keyboard in a guest as well.
  opened.on('~guest.key', (given) => {
    const { id, key } = given as { id: number; key: string }
    if (find(id)?.takesKey(key)) return
    const [, modifiers = '', name = ''] = /^((?:[CAS]-)*)(.+)$/.exec(key) ?? []
    const apple = opened.os === 'darwin'
    const held = { ctrlKey: !apple && modifiers.includes('C'), metaKey: apple && modifiers.includes('C') }
    const event = {
      key: name,
      ...held,
      altKey: modifiers.includes('A'),
      shiftKey: modifiers.includes('S'),
      bubbles: true,
      cancelable: true,
    }
    document.body.dispatchEvent(new KeyboardEvent('keydown', event))
  })
  opened.on('~guest.held', (given) => {
    const { id, address } = given as { id: number; address: string }
    find(id)?.held(address)
  })
  opened.on('~guest.pressed', (id) => find(id)?.pressed())
  opened.on('~guest.wheel', (given) => {
    const { id, turn } = given as { id: number; turn: SiteTurn }
    find(id)?.turned(turn)
  })
  opened.on('~guest.saved', (given) => {
    const { key, name, isThere } = given as { key: string; name: string; isThere: boolean }
    if (!isThere) return showNotice({ text: `“${name}” could not be saved.`, icon: 'error' }, SAVED_MS)
    const action = { label: 'Show', run: () => opened.post('~guest.show-saved', key) }
    showNotice({ text: `“${name}” is in your Downloads`, icon: 'download', action }, SAVED_MS)
  })
  opened.on('~guest.program', (given) => followProgramLink((given as { address: string }).address))
  const asked = (question: string, answer: (pane: Kept, value: unknown) => unknown) =>
    opened.onAsked(`~guest.${question}`, (given) => {
      const { id, value } = given as { id: number; value: unknown }
      const pane = find(id)
      return pane ? answer(pane, value) : null
    })
  asked('go', (pane, step) => pane.go(step as 'back'))
  asked('place', ({ element }, point) => pointOfSite(element, point as { x: number; y: number }))
  asked('close', (pane) => pane.element.remove())
  return opened
})

let layer: HTMLElement | null = null
/** Lies over the whole window and lets the pointer through; pop-ups of guests appear in it. */
export function guestLayer(): HTMLElement {
  if (!layer) {
    layer = document.createElement('div')
    layer.style.cssText = 'position: fixed; inset: 0; pointer-events: none; overflow: clip'
    document.body.append(layer)
  }
  return layer
}

let popupLayer: HTMLElement | null = null
/** Above the cards that pop-ups lie over, and below dialogs. */
function layerOfPopups(): HTMLElement {
  if (!popupLayer) {
    popupLayer = document.createElement('div')
    popupLayer.style.cssText = `position: fixed; inset: 0; pointer-events: none; overflow: clip; z-index: ${layers['smart-stack'] + 1}`
    document.body.append(popupLayer)
  }
  return popupLayer
}

function makePane(session: string, { popups = true, unseen = false }: PaneOptions = {}): Kept {
  const listeners = new Map<string, Set<() => void>>()
  const movers = new Set<(...move: Move) => void>()
  const titles = new Set<(title: string) => void>()
  const keys = new Set<(key: string) => boolean>()
  const holders = new Set<(address: string) => void>()
  let address = ''
  let number = 0
  let can = { back: false, forward: false }
  let passesWheel = false
  let films = false
  let hasStrayed = false
  let failed = false
  /** The next page that comes is the browser's own excuse. */
  let excused = false
  /** The next page has been asked for and is not there yet. */
  let isUnderway = false
  /** The page that only carries the guards may end its loading late, and nobody waits for that. */
  let blank = false
  const lookAround = async () => {
    can = ((await (await ready).call('~guest.can-go', [number])) as typeof can | null) ?? can
  }
  let known: (id: number) => void
  const id = new Promise<number>((done) => {
    known = done
  })
  const tell = (event: string) => {
    if (number) for (const run of [...(listeners.get(event) ?? [])]) run()
  }
  const add = <T>(set: Set<T>, run: T): Remove => {
    set.add(run)
    return () => set.delete(run)
  }
  const free = async () => {
    // One that has crashed is silent too, and comes back by itself.
    if (!number || failed) return
    const endScript = async () => (await ready).call('~guest.end-script', [number])
    await letGo({ ask: () => pane.run('0'), endScript, isUnderway: () => isUnderway, remove: () => element.remove() })
  }
  const ours = (url = '') => url.startsWith('about:blank#ombrix-')

  let shown: Controlled | null = null
  const { frame: element, site } = holdSite(session, (made) => {
    shown = made
    listen(made)
  })
  const pane: Kept = {
    element,
    site,
    id,
    address: () => address,
    async load(to, isChosen = true) {
      const [opened, known] = await Promise.all([ready, id])
      if (isChosen) await free()
      void opened.call('~guest.load', [known, to, isChosen])
    },
    async go(step) {
      if (step === 'stop') shown?.stop()
      await free()
      if (step === 'back') can.back && shown?.back()
      else if (step !== 'stop') shown?.[step]()
    },
    canGo: () => can,
    hasFailed: () => failed,
    run: async <T>(script: string, asPress = false) =>
      (await (await ready).call('~guest.run', [await id, script, asPress])) as T | undefined,
    sleep: async (asleep) => void (await (await ready).call('~guest.sleep', [await id, asleep])),
    films: () => films,
    sounds: async () => (await shown?.getAudioState?.()) === true,
    on(event, run) {
      const own = listeners.get(event) ?? new Set()
      listeners.set(event, own)
      return add(own, run)
    },
    onMove: (run) => add(movers, run),
    onTitle: (run) => add(titles, run),
    onKey: (run) => add(keys, run),
    onHeld: (run) => add(holders, run),
    held: (address) => {
      for (const run of [...holders]) run(address)
    },
    passWheel(passes) {
      passesWheel = passes
      void Promise.all([ready, id]).then(([opened, known]) => opened.post('~guest.pass-wheel', { id: known, passes }))
    },
    turned(turn) {
      if (passesWheel) turnWheelOver(element, turn)
      else if (turn.ctrlKey && turn.deltaY) pane.zoom(turn.deltaY < 0 ? 1 : -1)
    },
    print: () => shown?.print(),
    zoom: (step) => void (shown && zoomSite(element, shown, step)),
    pressed: () => tell('pressed'),
    takesKey: (key) => [...keys].some((take) => take(key)),
    become(given) {
      number = given
      panes.set(given, pane)
      known(given)
    },
    titled: (title) => {
      for (const run of [...titles]) run(title)
    },
    ended: () => tell('closed'),
    moved: (to, kind) => {
      address = to
      void lookAround().catch(() => {})
      for (const run of [...movers]) run(to, kind)
    },
  }
  function listen(made: Controlled) {
    handOnPresses(made, (press) => link?.post('~guest.stray-press', { id: number, press: { ...press, ...pointInSite(element, press) } }))
    const hear = (event: string, run: (event: Event & { url?: string; reason?: string; isTopLevel?: boolean }) => void) =>
      made.addEventListener(event, (heard) => {
        if ((heard as { isTopLevel?: boolean }).isTopLevel !== false) run(heard)
      })
    hear('loadstart', () => {
      excused = false
      isUnderway = true
      tell('loading')
    })
    hear('contentload', () => !blank && tell('dom-ready'))
    hear('loadabort', ({ url, reason }) => {
      isUnderway = false
      if (ours(url)) return
      blank = false
      // A file that is saved, an answer without a page, or the next link: what was shown stays.
      if (reason === 'ERR_ABORTED' && address) return tell(failed ? 'failed' : 'stopped')
      // A script that wants a telephone or another program puts the browser's excuse in place of its page.
      if (reason === 'ERR_UNKNOWN_URL_SCHEME' && address && url) {
        hasStrayed = true
        return followProgramLink(url)
      }
      failed = true
      excused = true
      tell('failed')
    })
    hear('loadstop', () => {
      if (blank) return
      // Whoever hears of the end asks at once where it can go from here.
      void lookAround()
        .catch(() => {})
        .then(() => {
          tell('loaded')
          tell('stopped')
        })
    })
    hear('loadcommit', ({ url }) => {
      isUnderway = false
      if (hasStrayed) {
        hasStrayed = false
        return made.back()
      }
      blank = ours(url)
      films = false
      failed = excused
      excused = false
      if (number && url && !blank) pane.moved(realAddress(url) ?? url, 'page')
    })
    hear('loadredirect', (event) => pane.moved((event as Event & { newUrl?: string }).newUrl ?? address, 'redirect'))
    hear('exit', () => {
      failed = true
      tell('failed')
    })
    // A pop-up that has closed itself leaves an empty element behind.
    made.addEventListener('close', () => element.remove())
    made.addEventListener('permissionrequest', (event) => {
      const asked = event as PermissionRequest
      if (!unseen) {
        void decide(asked, number, address).then((isAllowed) => {
          films ||= isAllowed && asked.permission === 'media'
        })
        return
      }
      event.preventDefault()
      asked.request.deny()
    })
    made.addEventListener('dialog', (event) => void answerDialog(event as SiteDialog, element, address))
    made.addEventListener('newwindow', (event) => {
      if (popups) void openPopup(event as NewWindow, number)
      else event.preventDefault()
    })
  }
  return pane
}

async function decide(event: PermissionRequest, id: number, address: string): Promise<boolean> {
  event.preventDefault()
  const allowed = await link?.call('~guest.permission', [id, event.permission, event.request.url ?? address]).catch(() => false)
  if (allowed) event.request.allow()
  else event.request.deny()
  return allowed === true
}

const wants = { new_foreground_tab: 'front-tab', new_background_tab: 'back-tab', new_window: 'window', new_popup: 'window' } as const

async function openPopup(event: NewWindow, opener: number) {
  event.preventDefault()
  const { initialWidth: width, initialHeight: height } = event
  const request = {
    address: event.targetUrl,
    name: event.name,
    size: { ...(width > 0 && { width }), ...(height > 0 && { height }) },
    wants: wants[event.windowOpenDisposition as keyof typeof wants] ?? 'other',
    byKey: /^new_(background_tab|window)$/.test(event.windowOpenDisposition),
  }
  const admitted = (await link?.call('~guest.popup', [opener, request]).catch(() => null)) as { id: number; session: string } | null
  if (!admitted) return event.window.discard()
  const pane = makePane(admitted.session)
  // Unseen until somebody places it, but within the window: a page off screen stands still.
  pane.element.style.cssText = `position: absolute; inset: 0; width: ${width || 1180}px; height: ${height || 820}px; opacity: 0.001`
  layerOfPopups().append(pane.element)
  pane.become(admitted.id)
  event.window.attach(await pane.site)
  link?.post('~guest.card', admitted.id)
}

export const guestPanes: GuestPanes = {
  available: isControlled(),
  async open(address, session, options = {}) {
    if (!isControlled()) return null
    const opened = await ready
    const admitted = (await opened.call('~guest.admit', [address, session, options.staysOutside === true])) as {
      ticket: string
      blank: string
      address: string
    } | null
    if (!admitted) return null
    const pane = makePane(session, options)
    expected.set(admitted.ticket, { pane, address: admitted.address })
    void pane.site.then((site) => {
      site.src = admitted.blank
    })
    return pane
  },
  card: (guest) => panes.get(guest) ?? null,
}

/** Once its user can be asked without losing what they write elsewhere. */
export async function maySiteAsk(guest: number): Promise<boolean> {
  const pane = panes.get(guest)
  return pane !== undefined && whenFree(pane.element, pane.address())
}
