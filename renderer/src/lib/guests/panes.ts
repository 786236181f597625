// Foreign sites as elements of the page. Moving such an element within the document reloads its site, so whoever places
// guests keeps them in one layer and lays them over their slots.
import { realAddress } from '../../../../bridge/pageAddress.ts'
import { type OwnLink, openLink, type Remove } from '../link/pageLink.ts'
import { layers } from '../view/overlay.ts'
import { answerDialog } from './dialogs.ts'
import { type Controlled, isControlled, type NewWindow, type PermissionRequest, type SiteDialog } from './element.ts'

/** An ordinary element: it can be moved off screen, scaled, clipped and covered. Re-parenting it loses the page. */
export interface GuestPane {
  readonly element: HTMLElement
  /** Known once the element is in the document; the same number as the core's guest. */
  readonly id: Promise<number>
  address(): string
  load(address: string): void
  go(step: 'back' | 'forward' | 'reload' | 'stop'): void
  canGo(): { back: boolean; forward: boolean }
  /** The last address gave no page: what stands there is the browser's own excuse. */
  hasFailed(): boolean
  /** `asPress`: as if its user had pressed something, which lets a site open windows. */
  run<T>(script: string, asPress?: boolean): Promise<T | undefined>
  /** Asleep, it runs nothing and keeps everything. */
  sleep(asleep: boolean): Promise<void>
  /** Whether it plays something that can be heard. */
  sounds(): Promise<boolean>
  /** "closed": the site has closed itself, and nothing is left of it. */
  on(event: 'loading' | 'stopped' | 'dom-ready' | 'loaded' | 'failed' | 'closed', run: () => void): Remove
  onMove(run: (address: string, kind: 'page' | 'in-page' | 'redirect') => void): Remove
  onTitle(run: (title: string) => void): Remove
}
export interface PaneOptions {
  popups?: boolean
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
  readonly element: Controlled
  become(id: number): void
  titled(title: string): void
  ended(): void
  moved(...move: Move): void
}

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
    if (waiting) waiting.pane.element.src = waiting.address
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
    const element = makeElement(session)
    element.style.cssText = 'position: absolute; width: 1px; height: 1px; opacity: 0; pointer-events: none'
    element.src = `about:blank#ombrix-${ticket}`
    keepers.set(ticket, element)
    guestLayer().append(element)
  })
  opened.on('~guest.drop', (ticket) => {
    keepers.get(ticket as string)?.remove()
    keepers.delete(ticket as string)
  })
  // A shortcut of the application works with the keyboard in a guest as well.
  opened.on('~guest.key', (key) => {
    const [, modifiers = '', name = ''] = /^((?:[CAS]-)*)(.+)$/.exec(key as string) ?? []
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
  const asked = (question: string, answer: (pane: Kept, value: unknown) => unknown) =>
    opened.onAsked(`~guest.${question}`, (given) => {
      const { id, value } = given as { id: number; value: unknown }
      const pane = find(id)
      return pane ? answer(pane, value) : null
    })
  asked('go', (pane, step) => pane.go(step as 'back'))
  asked('place', ({ element }, point) => {
    const { x, y } = point as { x: number; y: number }
    const { left, top, width } = element.getBoundingClientRect()
    const scale = width / element.offsetWidth || 1
    return { x: left + x * scale, y: top + y * scale }
  })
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
/** Above the cards that pop-ups lie over, and below dialogs: an element can't be moved there later without losing its page. */
function layerOfPopups(): HTMLElement {
  if (!popupLayer) {
    popupLayer = document.createElement('div')
    popupLayer.style.cssText = `position: fixed; inset: 0; pointer-events: none; overflow: clip; z-index: ${layers['smart-stack'] + 1}`
    document.body.append(popupLayer)
  }
  return popupLayer
}

function makeElement(session: string): Controlled {
  const element = document.createElement('controlledframe') as Controlled
  element.setAttribute('partition', session)
  element.style.display = 'block'
  return element
}

function makePane(session: string, { popups = true, unseen = false }: PaneOptions = {}): Kept {
  const element = makeElement(session)
  const listeners = new Map<string, Set<() => void>>()
  const movers = new Set<(...move: Move) => void>()
  const titles = new Set<(title: string) => void>()
  let address = ''
  let number = 0
  let can = { back: false, forward: false }
  let failed = false
  /** The next page that comes is the browser's own excuse. */
  let excused = false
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
  const hear = (event: string, run: (event: Event & { url?: string; reason?: string; isTopLevel?: boolean }) => void) =>
    element.addEventListener(event, (heard) => {
      if ((heard as { isTopLevel?: boolean }).isTopLevel !== false) run(heard)
    })
  const ours = (url = '') => url.startsWith('about:blank#ombrix-')

  const pane: Kept = {
    element,
    id,
    address: () => address,
    load: (to) => {
      void Promise.all([ready, id]).then(([opened, known]) => opened.call('~guest.load', [known, to]))
    },
    go(step) {
      if (step === 'back') can.back && element.back()
      else if (step === 'forward') element.forward()
      else element[step]()
    },
    canGo: () => can,
    hasFailed: () => failed,
    run: async <T>(script: string, asPress = false) =>
      (await (await ready).call('~guest.run', [await id, script, asPress])) as T | undefined,
    sleep: async (asleep) => void (await (await ready).call('~guest.sleep', [await id, asleep])),
    sounds: async () => (await element.getAudioState?.()) === true,
    on(event, run) {
      const own = listeners.get(event) ?? new Set()
      listeners.set(event, own)
      return add(own, run)
    },
    onMove: (run) => add(movers, run),
    onTitle: (run) => add(titles, run),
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
  hear('loadstart', () => {
    excused = false
    tell('loading')
  })
  hear('contentload', () => !blank && tell('dom-ready'))
  hear('loadabort', ({ url, reason }) => {
    if (ours(url)) return
    blank = false
    // A file that is saved, an answer without a page, or the next link: what was shown stays.
    if (reason === 'ERR_ABORTED' && address) return tell(failed ? 'failed' : 'stopped')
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
    blank = ours(url)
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
  element.addEventListener('close', () => element.remove())
  element.addEventListener('permissionrequest', (event) => {
    const asked = event as PermissionRequest
    if (!unseen) return void decide(asked, number, address)
    event.preventDefault()
    asked.request.deny()
  })
  element.addEventListener('dialog', (event) => void answerDialog(event as SiteDialog, element, address))
  element.addEventListener('newwindow', (event) => {
    if (popups) void openPopup(event as NewWindow, number)
    else event.preventDefault()
  })
  return pane
}

async function decide(event: PermissionRequest, id: number, address: string) {
  event.preventDefault()
  const allowed = await link?.call('~guest.permission', [id, event.permission, event.request.url ?? address]).catch(() => false)
  if (allowed) event.request.allow()
  else event.request.deny()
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
  }
  const admitted = (await link?.call('~guest.popup', [opener, request]).catch(() => null)) as { id: number; session: string } | null
  if (!admitted) return event.window.discard()
  const pane = makePane(admitted.session)
  // Unseen until somebody places it, but within the window: a page off screen stands still.
  pane.element.style.cssText = `position: absolute; inset: 0; width: ${width || 1180}px; height: ${height || 820}px; opacity: 0.001`
  layerOfPopups().append(pane.element)
  pane.become(admitted.id)
  event.window.attach(pane.element)
  link?.post('~guest.card', admitted.id)
}

export const guestPanes: GuestPanes = {
  available: isControlled(),
  async open(address, session, options = {}) {
    if (!isControlled()) return null
    const opened = await ready
    const admitted = (await opened.call('~guest.admit', [address, session])) as { ticket: string; blank: string; address: string } | null
    if (!admitted) return null
    const pane = makePane(session, options)
    expected.set(admitted.ticket, { pane, address: admitted.address })
    pane.element.src = admitted.blank
    return pane
  },
  card: (guest) => panes.get(guest) ?? null,
}
