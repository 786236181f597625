// Live sites of a desk. Each lies in a layer over the slot that its widget leaves free, since whatever React makes anew would load its
// site anew. One whose slot is gone waits, and is taken over with all its state, in another layer as well.
import { provideDeskPages } from '../../lib/guests/deskLayer.ts'
import { moveInto } from '../../lib/guests/holder.ts'
import type { GuestPane, PaneOptions } from '../../lib/guests/panes.ts'
import { guestPanes } from '../../lib/guests/panes.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { onWidgetChange } from '../../lib/stores/widgetChanges.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { isDriven } from '../agent/runs.ts'
import { endFilmingNotice, tellOfFilming } from './filming.ts'
import { isPlaying, type Place, readPlace, restAfter, returnTo } from './rest.ts'

export interface LayerPage {
  readonly partition: string
  /** null when the core refuses the site. */
  readonly pane: Promise<GuestPane | null>
  /** Addresses that it has shown: one that comes back from the widget's record is no new wish. */
  readonly visited: Set<string>
}
interface Kept extends LayerPage {
  readonly slotId: string
  /** The address that it began with. */
  readonly first: string
  layer: Element
  readonly wrapper: HTMLElement
  /** The newest is shown. */
  claims: HTMLElement[]
  parkedAt: number | null
  /** When its widget was removed. */
  removedAt: number | null
  /** Ends the wait for its sleep. */
  stopResting: () => void
  placed: string
  /** How the frames around its slot stood when it was placed. */
  frames: string
  passesWheel: boolean
}

const MOST_PARKED = 8
const MOST_VISITED = 50
const HANDED_MS = 5000
const REMOVED_MS = 10 * 60_000
const ANSWERS_MS = 2000
type Left = Place & { first: string }
/** Where sites were that have ended while they waited. */
const left = new Map<string, Left>()
const pages = new Map<string, Kept>()
provideDeskPages(() => [...pages.values()].some(({ layer }) => layer !== onScreen))

let onScreen: HTMLElement | null = null
/** For sites that fill a screen: above it, and below all that lies over screens. */
function screenLayer(): HTMLElement {
  if (!onScreen) {
    onScreen = document.createElement('div')
    onScreen.style.cssText = 'position: fixed; inset: 0; z-index: 1; pointer-events: none; overflow: clip'
    document.body.append(onScreen)
  }
  return onScreen
}

/** null where the slot stands in no such layer. */
export function claimWebLayerPage(
  slotId: string,
  slot: HTMLElement,
  src: string,
  partition: string,
  options: PaneOptions = {},
): LayerPage | null {
  const layer = slot.closest('[data-canvas-world]')?.querySelector('[data-web-layer]') ?? (slot.closest('main') && screenLayer())
  if (!layer) return null
  const known = pages.get(slotId)
  const isUsable = known?.partition === partition && known.wrapper.isConnected
  if (known && !isUsable) destroy(known)
  const page = known && isUsable ? known : make(slotId, layer, src, partition, options)
  moveTo(layer, page)
  page.claims = [...page.claims.filter((one) => one !== slot && one.isConnected), slot]
  slotSizes.observe(slot)
  if (page.parkedAt !== null) void page.pane.then((pane) => pane?.sleep(false)).catch(() => {})
  page.parkedAt = null
  page.removedAt = null
  page.stopResting()
  endFilmingNotice(slotId)
  page.placed = ''
  settleWheel(page)
  wake()
  return page
}

/** Over a widget that is not in use, the wheel moves the desk. Tiles scroll as any page does. */
function settleWheel(page: Kept): void {
  const { layer, slotId, claims } = page
  const isInUse = useWidgetStore.getState().activeWidgetId === slotId
  const passes = claims.length > 0 && layer !== onScreen && !isInUse && !layer.closest('[data-tiled]')
  if (page.passesWheel === passes) return
  page.passesWheel = passes
  void page.pane.then((pane) => pane?.passWheel(page.passesWheel))
}

export function releaseWebLayerPage(slotId: string, slot: HTMLElement): void {
  const page = pages.get(slotId)
  if (!page) return
  page.claims = page.claims.filter((one) => one !== slot)
  slotSizes.unobserve(slot)
  if (page.claims.length) return
  page.parkedAt = Date.now()
  page.wrapper.style.visibility = 'hidden'
  void page.pane.then(async (pane) => {
    if (pane) tellOfFilming(slotId, pane, () => page.parkedAt !== null && pages.get(slotId) === page)
    // A page that nobody sees draws nothing, and whoever works on it would wait for that.
    if (pane && isDriven(await pane.id) && page.parkedAt !== null)
      page.wrapper.style.cssText += '; visibility: visible; opacity: 0.001; pointer-events: none'
  })
  page.stopResting = restAfter(page.pane, {
    isBusy: async (pane) => isDriven(await pane.id) || countsUnread(page.slotId) || (await isPlaying(pane)),
    end: (place) => end(page, place),
  })
  void endOldest()
}

/** Asleep, a connected application could not tell that something has come. */
const countsUnread = (slotId: string) =>
  useConnectedAppStore.getState().apps.some(({ id, notifications }) => notifications && slotId === `connected-app-${id}`)

/** The oldest that is silent, holds nothing that was typed and is not worked on. */
async function endOldest(): Promise<void> {
  const parked = [...pages.values()].filter(({ parkedAt }) => parkedAt !== null).sort((a, b) => (a.parkedAt ?? 0) - (b.parkedAt ?? 0))
  let tooMany = parked.length - MOST_PARKED
  for (const page of parked) {
    if (tooMany <= 0) return
    const pane = await page.pane
    if (!pane) destroy(page)
    else {
      if (isDriven(await pane.id) || (await isPlaying(pane).catch(() => false))) continue
      const place = await readPlace(pane)
      if (!place && page.parkedAt !== null) void pane.sleep(true).catch(() => {})
      if (!place || page.parkedAt === null) continue
      end(page, place)
    }
    tooMany--
  }
}

function end(page: Kept, place: Place): void {
  if (page.parkedAt === null) return
  left.set(page.slotId, { ...place, first: page.first })
  destroy(page)
}

/** Moved and not inserted, it goes on as it is, with its words and its way back. */
function moveTo(layer: Element, page: Kept): void {
  if (page.layer === layer) return
  page.layer = layer
  moveInto(layer, page.wrapper)
}

let handed: { pane: GuestPane; src: string; partition: string } | null = null
/** The next widget that wants this address here gets this very page, whatever becomes of its place until then. */
export function handOver(pane: GuestPane, src: string, partition: string): void {
  const waiting = document.createElement('div')
  waiting.style.cssText = 'position: absolute; width: 600px; height: 400px; visibility: hidden'
  screenLayer().append(waiting)
  moveInto(waiting, pane.element)
  handed = { pane, src, partition }
  setTimeout(() => {
    if (handed?.pane === pane) handed = null
    // By now it is somewhere else, or nobody has wanted it.
    waiting.remove()
  }, HANDED_MS)
}

function make(slotId: string, layer: Element, src: string, partition: string, options: PaneOptions): Kept {
  const wrapper = document.createElement('div')
  wrapper.dataset.webFor = slotId
  wrapper.style.cssText = 'position: absolute; top: 0; left: 0; overflow: clip; visibility: hidden; pointer-events: auto'
  layer.append(wrapper)
  const ended = left.get(slotId)
  left.delete(slotId)
  const visited = new Set([src])
  const given = handed?.src === src && handed.partition === partition ? handed.pane : null
  if (given) {
    handed = null
    moveInto(wrapper, given.element)
  }
  const open = async () => {
    // Where it was, unless somebody has since wished for another page.
    const isSame = ended && (ended.first === src || ended.address === src)
    const opened = given ?? (await guestPanes.open(isSame ? ended.address : src, partition, options))
    if (!opened || !wrapper.isConnected) return null
    opened.element.style.cssText = 'display: block; width: 100%; height: 100%'
    opened.onMove((address) => {
      visited.delete(address)
      visited.add(address)
      const [oldest] = visited
      if (visited.size > MOST_VISITED && oldest) visited.delete(oldest)
    })
    opened.on('closed', () => destroy(page))
    if (given) return opened
    if (isSame) returnTo(opened, ended)
    wrapper.append(opened.element)
    return opened
  }
  const pane = open()
  const stopResting = () => {}
  const page: Kept = {
    slotId,
    first: src,
    layer,
    wrapper,
    partition,
    pane,
    visited,
    claims: [],
    parkedAt: null,
    removedAt: null,
    stopResting,
    placed: '',
    frames: '',
    passesWheel: false,
  }
  pages.set(slotId, page)
  return page
}

function destroy(page: Kept): void {
  page.stopResting()
  page.wrapper.remove()
  if (pages.get(page.slotId) === page) pages.delete(page.slotId)
}
/** Undone, the removal of a widget gives back the very page, with what was typed there. Until then it must not go on with anything. */
async function setAside(page: Kept): Promise<void> {
  const removedAt = Date.now()
  page.removedAt = removedAt
  const pane = await page.pane
  // One in an endless loop says nothing at all.
  const silence = new Promise<boolean>((done) => setTimeout(done, ANSWERS_MS, true))
  const goesOn = !pane || pane.films() || isDriven(await pane.id) || (await Promise.race([isPlaying(pane).catch(() => true), silence]))
  if (page.removedAt !== removedAt) return
  if (goesOn) return destroy(page)
  await pane.sleep(true).catch(() => {})
  // It may have come back in that very moment.
  if (page.removedAt !== removedAt) return void pane.sleep(false).catch(() => {})
  setTimeout(() => page.removedAt === removedAt && destroy(page), REMOVED_MS)
}
onWidgetChange(({ id }, { type }) => {
  const page = type === 'removed' ? pages.get(id) : undefined
  if (page) void setAside(page)
})

// That of a removed application ends before its data is cleared.
useConnectedAppStore.subscribe(({ apps }, before) => {
  for (const { id } of before.apps) {
    const page = apps.some((app) => app.id === id) ? undefined : pages.get(`connected-app-${id}`)
    if (page) destroy(page)
  }
})

// ── placing ──────────────────────────────────────────────────────────────────
/** In the layer's own lengths: it pans and zooms with the desk, and the pages with it. */
function place({ claims, layer, wrapper }: Kept): string {
  const slot = claims.at(-1)
  const frame = slot?.closest<HTMLElement>('[data-widget-id]')
  if (!slot?.isConnected || !slot.offsetWidth || !slot.offsetHeight) return 'visibility: hidden'
  // That of a pinned widget lies above the desk, and would lie above what covers the desk as well.
  if (layer === onScreen && slot.closest('[inert]')) return 'visibility: hidden'
  const [own, world] = [slot.getBoundingClientRect(), layer.getBoundingClientRect()]
  const scale = own.width / slot.offsetWidth || 1
  const [left, top] = [Math.round((own.left - world.left) / scale), Math.round((own.top - world.top) / scale)]
  const { borderBottomLeftRadius: radius } = getComputedStyle(slot)
  const z = frame ? getComputedStyle(frame).zIndex : '1'
  wrapper.inert = getComputedStyle(slot).pointerEvents === 'none'
  return `translate: ${left}px ${top}px; width: ${slot.offsetWidth}px; height: ${slot.offsetHeight}px; z-index: ${z}; border-radius: 0 0 ${radius} ${radius}`
}

/** Who moves a widget writes it into its frame's own style. To read that lays nothing out, unlike a measurement. */
function framesAround({ claims }: Kept): string {
  let written = ''
  let frame = claims.at(-1)?.closest<HTMLElement>('[data-widget-id]')
  for (; frame; frame = frame.parentElement?.closest<HTMLElement>('[data-widget-id]')) written += frame.style.cssText
  return written
}

const AWAKE_MS = 500
let until = 0
let frame = 0
let held = false

function step(): void {
  frame = 0
  const claimed = [...pages.values()].filter(({ claims }) => claims.length)
  const isAwake = performance.now() < until
  const moved = claimed.filter((page) => {
    const before = page.frames
    page.frames = framesAround(page)
    return isAwake || page.frames !== before
  })
  // All is measured before anything is written.
  const next = moved.map((page) => [page, place(page)] as const)
  for (const [page, placed] of next) {
    if (page.placed === placed) continue
    page.placed = placed
    settleWheel(page)
    page.wrapper.style.cssText = `position: absolute; top: 0; left: 0; overflow: clip; pointer-events: auto; ${placed}`
    until = performance.now() + AWAKE_MS
  }
  if (claimed.length && (held || performance.now() < until)) frame = requestAnimationFrame(step)
}

/** Follows the slots for a moment. While nothing moves, nothing is measured. */
export function wake(): void {
  until = performance.now() + AWAKE_MS
  if (!frame && pages.size) frame = requestAnimationFrame(step)
}
/** What stands beside a site may take room from it at any time. */
const slotSizes = new ResizeObserver(wake)
const press = (down: boolean) => () => {
  held = down
  wake()
}
addEventListener('pointerdown', press(true), true)
for (const event of ['pointerup', 'pointercancel', 'dragend', 'blur']) addEventListener(event, press(false), true)
// A desk pans without scrolling, and its sites go along by themselves.
for (const event of ['resize', 'scroll', 'keydown', 'transitionend']) addEventListener(event, wake, true)
useWidgetStore.subscribe((state, before) => {
  if (state.widgets !== before.widgets || state.layoutVersion !== before.layoutVersion) wake()
  if (state.activeWidgetId !== before.activeWidgetId) for (const page of pages.values()) settleWheel(page)
})
