// The cards that float in the lower right corner: one above the other, clear of the corner's own controls.
import { type RefObject, useEffect, useSyncExternalStore } from 'react'
import { toStyleLength } from '../kit/place.ts'

/** The lowest stands nearest the corner. */
export const CARD_PRIORITY = { call: 0, toast: 1, featureSpotlight: 2 } as const
const RIGHT = 16
const GAP = 12
const TOP_MARGIN = 16
const LOWEST = 24

interface Slot {
  priority: number
  width: number
  height: number
}
export interface CardPlace {
  bottom: number
  right: number
  visible: boolean
}
const slots = new Map<string, Slot>()
const subscribers = new Set<() => void>()
let places: ReadonlyMap<string, CardPlace> = new Map()
let frame: number | null = null

const isSame = (one: CardPlace | undefined, other: CardPlace) =>
  one?.bottom === other.bottom && one.right === other.right && one.visible === other.visible

export function layOut(cards: ReadonlyMap<string, Slot>, lowest: number, height: number): Map<string, CardPlace> {
  const next = new Map<string, CardPlace>()
  let bottom = lowest
  for (const [id, slot] of [...cards].sort(([, one], [, other]) => one.priority - other.priority)) {
    const visible = bottom + slot.height + TOP_MARGIN <= height
    next.set(id, { bottom, right: RIGHT, visible })
    if (visible) bottom += slot.height + GAP
  }
  return next
}

function pass() {
  frame = null
  const corner = Number.parseFloat(document.documentElement.style.getPropertyValue('--zv-corner-stack-bottom'))
  const next = layOut(slots, Number.isFinite(corner) ? corner : LOWEST, toStyleLength(innerHeight))
  if (next.size === places.size && [...next].every(([id, place]) => isSame(places.get(id), place))) return
  places = next
  for (const run of subscribers) run()
}
/** Once a frame at most. */
const soon = () => {
  if (frame === null) frame = requestAnimationFrame(pass)
}

let stopWatching: (() => void) | undefined
function watch() {
  // The corner's controls tell their height there.
  const observer = new MutationObserver(soon)
  observer.observe(document.documentElement, { attributes: true, attributeFilter: ['style'] })
  addEventListener('resize', soon)
  stopWatching = () => {
    observer.disconnect()
    removeEventListener('resize', soon)
    stopWatching = undefined
  }
}
function put(id: string, slot: Slot | null) {
  if (slot) slots.set(id, slot)
  else slots.delete(id)
  if (slots.size && !stopWatching) watch()
  if (!slots.size) stopWatching?.()
  soon()
}

const subscribe = (run: () => void) => {
  subscribers.add(run)
  return () => void subscribers.delete(run)
}
const FIRST: CardPlace = { bottom: 0, right: RIGHT, visible: true }
const HIDDEN: CardPlace = { ...FIRST, visible: false }

export function useFloatingCardSlot(id: string, priority: number, enabled: boolean, element: RefObject<HTMLElement | null>): CardPlace {
  const place = useSyncExternalStore(subscribe, () => places.get(id))
  useEffect(() => {
    const card = element.current
    if (!enabled || !card) return
    const measure = () => {
      const { width, height } = card.getBoundingClientRect()
      put(id, { priority, width: Math.ceil(toStyleLength(width)), height: Math.ceil(toStyleLength(height)) })
    }
    const observer = new ResizeObserver(measure)
    observer.observe(card)
    measure()
    return () => {
      observer.disconnect()
      put(id, null)
    }
  }, [id, priority, enabled, element])
  return enabled ? (place ?? FIRST) : HIDDEN
}
