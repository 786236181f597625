// Live sites of a desk. Moving such an element within the document would load its site anew, so each keeps its place in one layer
// and is laid over the slot that its widget leaves free. A site whose slot is gone waits, and is taken over with all its state.
import { provideDeskPages } from '../../lib/guests/deskLayer.ts'
import type { GuestPane } from '../../lib/guests/panes.ts'
import { guestPanes } from '../../lib/guests/panes.ts'
import { onWidgetChange } from '../../lib/stores/widgetChanges.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'

export interface LayerPage {
  readonly partition: string
  /** null when the core refuses the site. */
  readonly pane: Promise<GuestPane | null>
  /** Addresses that it has shown: one that comes back from the widget's record is no new wish. */
  readonly visited: Set<string>
}
interface Kept extends LayerPage {
  readonly slotId: string
  readonly layer: Element
  readonly wrapper: HTMLElement
  /** The newest is shown. */
  claims: HTMLElement[]
  parkedAt: number | null
  placed: string
}

const MOST_PARKED = 6
const MOST_VISITED = 50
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
export function claimWebLayerPage(slotId: string, slot: HTMLElement, src: string, partition: string): LayerPage | null {
  const layer = slot.closest('[data-canvas-world]')?.querySelector('[data-web-layer]') ?? (slot.closest('main') && screenLayer())
  if (!layer) return null
  let page = pages.get(slotId)
  if (page && (page.partition !== partition || page.layer !== layer || !page.wrapper.isConnected)) {
    destroy(page)
    page = undefined
  }
  page ??= make(slotId, layer, src, partition)
  page.claims = [...page.claims.filter((one) => one !== slot && one.isConnected), slot]
  page.parkedAt = null
  page.placed = ''
  wake()
  return page
}

export function releaseWebLayerPage(slotId: string, slot: HTMLElement): void {
  const page = pages.get(slotId)
  if (!page) return
  page.claims = page.claims.filter((one) => one !== slot)
  if (page.claims.length) return
  page.parkedAt = Date.now()
  page.wrapper.style.visibility = 'hidden'
  const parked = [...pages.values()].filter(({ parkedAt }) => parkedAt !== null).sort((a, b) => (a.parkedAt ?? 0) - (b.parkedAt ?? 0))
  for (const old of parked.slice(0, -MOST_PARKED)) destroy(old)
}

function make(slotId: string, layer: Element, src: string, partition: string): Kept {
  const wrapper = document.createElement('div')
  wrapper.dataset.webFor = slotId
  wrapper.style.cssText = 'position: absolute; top: 0; left: 0; overflow: clip; visibility: hidden; pointer-events: auto'
  layer.append(wrapper)
  const visited = new Set([src])
  const pane = guestPanes.open(src, partition).then((opened) => {
    if (!opened || !wrapper.isConnected) return null
    opened.element.style.cssText = 'display: block; width: 100%; height: 100%'
    opened.onMove((address) => {
      visited.delete(address)
      visited.add(address)
      const [oldest] = visited
      if (visited.size > MOST_VISITED && oldest) visited.delete(oldest)
    })
    wrapper.append(opened.element)
    return opened
  })
  const page: Kept = { slotId, layer, wrapper, partition, pane, visited, claims: [], parkedAt: null, placed: '' }
  pages.set(slotId, page)
  return page
}

function destroy(page: Kept): void {
  page.wrapper.remove()
  if (pages.get(page.slotId) === page) pages.delete(page.slotId)
}
// A site that waits goes on sounding, so that of a deleted widget must not.
onWidgetChange(({ id }, { type }) => {
  const page = type === 'removed' ? pages.get(id) : undefined
  if (page) destroy(page)
})

// ── placing ──────────────────────────────────────────────────────────────────
/** In the layer's own lengths: it pans and zooms with the desk, and the pages with it. */
function place({ claims, layer, wrapper }: Kept): string {
  const slot = claims.at(-1)
  const frame = slot?.closest<HTMLElement>('[data-widget-id]')
  if (!slot?.isConnected || !slot.offsetWidth || !slot.offsetHeight) return 'visibility: hidden'
  const [own, world] = [slot.getBoundingClientRect(), layer.getBoundingClientRect()]
  const scale = own.width / slot.offsetWidth || 1
  const [left, top] = [Math.round((own.left - world.left) / scale), Math.round((own.top - world.top) / scale)]
  const { borderBottomLeftRadius: radius } = getComputedStyle(slot)
  const z = frame ? getComputedStyle(frame).zIndex : '1'
  wrapper.inert = getComputedStyle(slot).pointerEvents === 'none'
  return `translate: ${left}px ${top}px; width: ${slot.offsetWidth}px; height: ${slot.offsetHeight}px; z-index: ${z}; border-radius: 0 0 ${radius} ${radius}`
}

const AWAKE_MS = 500
let until = 0
let frame = 0
let held = false

function step(): void {
  frame = 0
  const claimed = [...pages.values()].filter(({ claims }) => claims.length)
  // All is measured before anything is written.
  const next = claimed.map((page) => [page, place(page)] as const)
  for (const [page, placed] of next) {
    if (page.placed === placed) continue
    page.placed = placed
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
const press = (down: boolean) => () => {
  held = down
  wake()
}
addEventListener('pointerdown', press(true), true)
for (const event of ['pointerup', 'pointercancel', 'dragend', 'blur']) addEventListener(event, press(false), true)
for (const event of ['resize', 'wheel', 'keydown', 'transitionend']) addEventListener(event, wake, true)
useWidgetStore.subscribe((state, before) => {
  if (state.widgets !== before.widgets || state.layoutVersion !== before.layoutVersion) wake()
})
