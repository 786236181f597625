// Whatever comes by itself has its place in one column in the lower right corner: short messages on the last line, left of the
// assistant's button, and the cards above both.
import { type RefObject, useEffect, useLayoutEffect, useSyncExternalStore } from 'react'
import { toStyleLength } from '../kit/place.ts'

/** The lowest stands nearest the corner. */
export const CARD_PRIORITY = { toast: 0, call: 1, question: 2, featureSpotlight: 3 } as const
/** What the column keeps clear of carries this attribute. */
const OBSTACLES = '[data-card-obstacle]'
/** Bars of controls, and the buttons of dialogs: nothing may lie on them. */
const FLOORS = '[data-card-floor], [aria-modal="true"] footer'
const MARGIN = 16
const GAP = 12
const BARS = ['--bar-tray', '--bar-footer']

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
interface Room {
  width: number
  height: number
  /** Where the short messages begin: beside the assistant. */
  line: Corner
  /** Where the cards begin: above its button. */
  cards: Corner
}
interface Corner {
  right: number
  bottom: number
}
const slots = new Map<string, Slot>()
const subscribers = new Set<() => void>()
let places: ReadonlyMap<string, CardPlace> = new Map()
let frame: number | null = null

const isSame = (one: CardPlace | undefined, other: CardPlace) =>
  one?.bottom === other.bottom && one.right === other.right && one.visible === other.visible

/** Where the window is too low for all cards, they go on in a second column to the left. */
export function layOut(cards: ReadonlyMap<string, Slot>, { width: wide, height: high, line, cards: corner }: Room): Map<string, CardPlace> {
  const next = new Map<string, CardPlace>()
  let top = line.bottom
  let begin = corner.bottom
  let { right, bottom } = corner
  let widest = 0
  for (const [id, { priority, width, height }] of [...cards].sort(([, one], [, other]) => one.priority - other.priority)) {
    if (priority === CARD_PRIORITY.toast) {
      next.set(id, { right: line.right, bottom: top, visible: true })
      top += height + GAP
      // One short message moves no card.
      begin = bottom = Math.max(begin, top)
      continue
    }
    if (widest && bottom + height + MARGIN > high) {
      right += widest + GAP
      bottom = begin
      widest = 0
    }
    next.set(id, { right, bottom, visible: right === corner.right || right + width + MARGIN <= wide })
    bottom += height + GAP
    widest = Math.max(widest, width)
  }
  return next
}

function findRoom(): Room {
  const [width, height] = [toStyleLength(innerWidth), toStyleLength(innerHeight)]
  const bars = getComputedStyle(document.documentElement)
  const bottom = BARS.reduce((sum, name) => sum + (Number.parseFloat(bars.getPropertyValue(name)) || 0), GAP)
  const widest = Math.max(0, ...[...slots.values()].map((slot) => slot.width))
  const line = { right: MARGIN, bottom }
  const cards = { right: MARGIN, bottom }
  for (const obstacle of document.querySelectorAll(OBSTACLES)) {
    const box = obstacle.getBoundingClientRect()
    sizes?.observe(obstacle)
    const beside = width - toStyleLength(box.left) + GAP
    // What fills the window leaves nothing beside it: the cards lie over it.
    if (!box.width || beside + widest + MARGIN > width) continue
    line.right = Math.max(line.right, beside)
    const above = height - toStyleLength(box.top) + GAP
    if (above < height / 2) cards.bottom = Math.max(cards.bottom, above)
    else cards.right = Math.max(cards.right, beside)
  }
  const messages = [...slots.values()].filter(({ priority }) => priority === CARD_PRIORITY.toast)
  const tall = messages.reduce((sum, slot) => sum + slot.height + GAP, 0)
  for (const floor of document.querySelectorAll(FLOORS)) {
    const box = floor.getBoundingClientRect()
    const above = height - toStyleLength(box.top) + GAP
    sizes?.observe(floor)
    // The buttons of a dialog that grows move without another size.
    if (floor.parentElement) sizes?.observe(floor.parentElement)
    const isBeside =
      toStyleLength(box.left) > width - line.right ||
      toStyleLength(box.right) < width - line.right - widest ||
      height - toStyleLength(box.bottom) > line.bottom + tall
    if (above > height / 2 || isBeside) continue
    line.bottom = Math.max(line.bottom, above)
    cards.bottom = Math.max(cards.bottom, above)
  }
  return { width, height, line, cards }
}

function pass() {
  if (frame !== null) cancelAnimationFrame(frame)
  frame = null
  const next = layOut(slots, findRoom())
  if (next.size === places.size && [...next].every(([id, place]) => isSame(places.get(id), place))) return
  places = next
  for (const run of [...subscribers]) run()
}
/** Once a frame at most. */
const soon = () => {
  frame ??= requestAnimationFrame(pass)
}
/** For a panel of the corner that has come, gone or changed its place: a card would lie on what is written there. */
export const placeCardsAnew = soon
/** For whatever carries `data-card-floor`. */
export function useCardFloor() {
  useEffect(() => {
    placeCardsAnew()
    return placeCardsAnew
  }, [])
}

let sizes: ResizeObserver | undefined
let stopWatching: (() => void) | undefined
function watch() {
  sizes = new ResizeObserver(soon)
  // The assistant's button tells there that it comes, goes and moves.
  const observer = new MutationObserver(soon)
  observer.observe(document.documentElement, { attributes: true, attributeFilter: ['style'] })
  // Dialogs open and close there.
  observer.observe(document.body, { childList: true })
  addEventListener('resize', soon)
  stopWatching = () => {
    observer.disconnect()
    sizes?.disconnect()
    removeEventListener('resize', soon)
    stopWatching = undefined
  }
}
function put(id: string, slot: Slot | null) {
  const isNew = !slots.has(id)
  if (slot) slots.set(id, slot)
  else slots.delete(id)
  document.documentElement.classList.toggle('zv-cards-shown', slots.size > 0)
  if (slots.size && !stopWatching) watch()
  if (!slots.size) stopWatching?.()
  // A new card is never seen anywhere but in its place.
  if (slot && isNew) pass()
  else soon()
}

const subscribe = (run: () => void) => {
  subscribers.add(run)
  return () => void subscribers.delete(run)
}
const FIRST: CardPlace = { bottom: 0, right: MARGIN, visible: true }
const HIDDEN: CardPlace = { ...FIRST, visible: false }

export function useFloatingCardSlot(id: string, priority: number, enabled: boolean, element: RefObject<HTMLElement | null>): CardPlace {
  const place = useSyncExternalStore(subscribe, () => places.get(id))
  useLayoutEffect(() => {
    const card = element.current
    if (!enabled || !card) return
    let known = ''
    const measure = () => {
      const { width, height } = card.getBoundingClientRect()
      const slot = { priority, width: Math.ceil(toStyleLength(width)), height: Math.ceil(toStyleLength(height)) }
      if (known === `${slot.width} ${slot.height}`) return
      known = `${slot.width} ${slot.height}`
      put(id, slot)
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

/** How much of a list's end lies under a card that stays, such as the one of a meeting. Kept free there, it can be scrolled above the card. */
export function useCardsOver(list: RefObject<HTMLElement | null>): number {
  return useSyncExternalStore(subscribe, () => {
    const staying = [...slots].flatMap(([id, slot]) => {
      const place = places.get(id)
      return slot.priority === CARD_PRIORITY.call && place?.visible ? [{ ...slot, ...place }] : []
    })
    const box = staying.length && list.current?.getBoundingClientRect()
    if (!box) return 0
    const [right, below] = [toStyleLength(innerWidth - box.right), toStyleLength(innerHeight - box.bottom)]
    const over = staying.filter((card) => card.right + card.width > right)
    return Math.round(Math.max(0, ...over.map((card) => card.bottom + card.height + GAP - below)))
  })
}
