// Where elements stand towards each other. Nothing here changes its input.
import { movedTogether } from '../movedTogether.ts'
import { newId } from '../newId.ts'
import type { Box, LineElement, SlideElement } from './types.ts'

type Elements = readonly SlideElement[]
type Chosen = ReadonlySet<string>

export interface Ends {
  x: number
  y: number
  x2: number
  y2: number
}
export const endsOf = ({ x, y, w, h, x2 = x + w, y2 = y + h }: LineElement): Ends => ({ x, y, x2, y2 })

/** The room an element takes: a line may run up or to the left from where it begins. */
export function boxOf(element: SlideElement): Box {
  if (element.type !== 'line') return { x: element.x, y: element.y, w: element.w, h: element.h }
  const { x, y, x2, y2 } = endsOf(element)
  return { x: Math.min(x, x2), y: Math.min(y, y2), w: Math.abs(x2 - x), h: Math.abs(y2 - y) }
}

export function boundsOf(elements: readonly SlideElement[]): Box | null {
  const boxes = elements.map(boxOf)
  if (!boxes.length) return null
  const left = Math.min(...boxes.map(({ x }) => x))
  const top = Math.min(...boxes.map(({ y }) => y))
  const right = Math.max(...boxes.map(({ x, w }) => x + w))
  const bottom = Math.max(...boxes.map(({ y, h }) => y + h))
  return { x: left, y: top, w: right - left, h: bottom - top }
}

/** A line has an end of its own, which goes with it. */
export function moveElement<E extends SlideElement>(element: E, dx: number, dy: number): E {
  if (!dx && !dy) return element
  const moved = { ...element, x: Math.round(element.x + dx), y: Math.round(element.y + dy) }
  if (moved.type !== 'line') return moved
  return {
    ...moved,
    ...(moved.x2 !== undefined && { x2: Math.round(moved.x2 + dx) }),
    ...(moved.y2 !== undefined && { y2: Math.round(moved.y2 + dy) }),
  }
}

export function placeLine(line: LineElement, ends: Ends): LineElement {
  const [x, y, x2, y2] = [ends.x, ends.y, ends.x2, ends.y2].map(Math.round) as [number, number, number, number]
  return { ...line, x, y, x2, y2, w: Math.abs(x2 - x), h: Math.abs(y2 - y) }
}

export function resizeElement<E extends SlideElement>(element: E, box: Box): E
export function resizeElement(element: SlideElement, box: Box): SlideElement {
  if (element.type !== 'line') {
    return { ...element, x: Math.round(box.x), y: Math.round(box.y), w: Math.round(box.w), h: Math.round(box.h) }
  }
  const old = boxOf(element)
  const ends = endsOf(element)
  const across = (at: number, isEnd: boolean) => box.x + (old.w ? (at - old.x) / old.w : Number(isEnd)) * box.w
  const down = (at: number, isEnd: boolean) => box.y + (old.h ? (at - old.y) / old.h : Number(isEnd)) * box.h
  return placeLine(element, { x: across(ends.x, false), y: down(ends.y, false), x2: across(ends.x2, true), y2: down(ends.y2, true) })
}

export const moveElements = (elements: Elements, ids: Chosen, dx: number, dy: number): SlideElement[] =>
  elements.map((element) => (ids.has(element.id) ? moveElement(element, dx, dy) : element))

export type AlignKind = 'left' | 'centerX' | 'right' | 'top' | 'middleY' | 'bottom'
type Way = readonly [dx: number, dy: number]

/** Each unit of the chosen ones by its own way. */
function moveUnits(elements: Elements, ids: Chosen, ways: (boxes: readonly Box[], bounds: Box) => readonly Way[]): SlideElement[] {
  const units = movedTogether(elements.filter(({ id }) => ids.has(id)))
  const boxes = units.map((unit) => boundsOf(unit) as Box)
  const bounds = boundsOf(units.flat())
  if (!bounds) return [...elements]
  const found = ways(boxes, bounds)
  const byId = new Map(units.flatMap((unit, at) => unit.map(({ id }) => [id, found[at]] as const)))
  return elements.map((element) => {
    const [dx, dy] = byId.get(element.id) ?? [0, 0]
    return moveElement(element, dx, dy)
  })
}

export const alignElements = (elements: Elements, ids: Chosen, kind: AlignKind): SlideElement[] =>
  moveUnits(elements, ids, (boxes, { x, y, w, h }) =>
    boxes.map((box) => {
      const offsets: Readonly<Record<AlignKind, Way>> = {
        left: [x - box.x, 0],
        centerX: [x + w / 2 - box.x - box.w / 2, 0],
        right: [x + w - box.x - box.w, 0],
        top: [0, y - box.y],
        middleY: [0, y + h / 2 - box.y - box.h / 2],
        bottom: [0, y + h - box.y - box.h],
      }
      return offsets[kind]
    }),
  )

/** The same room between each two, from the outermost on either side. */
export const distributeElements = (elements: Elements, ids: Chosen, axis: 'h' | 'v'): SlideElement[] =>
  moveUnits(elements, ids, (boxes, bounds) => {
    const [at, size] = axis === 'h' ? (['x', 'w'] as const) : (['y', 'h'] as const)
    if (boxes.length < 3) return []
    const gap = (bounds[size] - boxes.reduce((sum, box) => sum + box[size], 0)) / (boxes.length - 1)
    let next = bounds[at]
    const ways = new Map(
      boxes
        .toSorted((a, b) => a[at] - b[at])
        .map((box) => {
          const by = next - box[at]
          next += box[size] + gap
          return [box, axis === 'h' ? ([by, 0] as const) : ([0, by] as const)]
        }),
    )
    return boxes.map((box) => ways.get(box) ?? [0, 0])
  })

export const inFront = (elements: Elements): SlideElement[] => [...elements].sort((a, b) => a.z - b.z)
/** In front of everything, and never behind what the first decks placed. */
export const topZ = (elements: Elements): number => Math.max(10, ...elements.map(({ z }) => z))

export type Order = 'front' | 'forward' | 'back' | 'backmost'
/** The chosen ones keep their order among themselves. */
export function reorderElements(elements: Elements, ids: Chosen, where: Order): SlideElement[] {
  const order = inFront(elements).map(({ id }) => id)
  const chosen = order.filter((id) => ids.has(id))
  const others = order.filter((id) => !ids.has(id))
  if (!chosen.length || !others.length) return [...elements]
  // How many of the others lie behind the chosen ones now, counted at the one that has to pass.
  const behind = (id: string | undefined) => order.slice(0, order.indexOf(id ?? '')).filter((one) => !ids.has(one)).length
  const places = { front: others.length, backmost: 0, forward: behind(chosen.at(-1)) + 1, back: behind(chosen[0]) - 1 }
  const at = Math.max(0, Math.min(others.length, places[where]))
  const next = [...others.slice(0, at), ...chosen, ...others.slice(at)]
  if (next.every((id, index) => id === order[index])) return [...elements]
  const ranks = new Map(next.map((id, index) => [id, index + 1]))
  return elements.map((element) => ({ ...element, z: ranks.get(element.id) ?? element.z }))
}

/** What belongs to one group is chosen together. */
export function withGroups(elements: Elements, ids: Chosen): Set<string> {
  const groups = new Set(elements.flatMap(({ id, groupId }) => (groupId && ids.has(id) ? [groupId] : [])))
  return new Set(elements.flatMap(({ id, groupId }) => (ids.has(id) || (groupId && groups.has(groupId)) ? [id] : [])))
}
export function groupElements(elements: Elements, ids: Chosen): SlideElement[] {
  const groupId = newId()
  return elements.map((element) => (ids.has(element.id) ? { ...element, groupId } : element))
}
export const ungroupElements = (elements: Elements, ids: Chosen): SlideElement[] =>
  elements.map((element) => {
    if (!ids.has(element.id) || !element.groupId) return element
    const { groupId: _, ...free } = element
    return free as SlideElement
  })

/** A little aside, and not off the page. What is as wide or high as the page stays as it was there, over both edges. */
export function besides({ x, y, w, h }: Box, page: { w: number; h: number }): { x: number; y: number } {
  const shift = (at: number, length: number, limit: number) => {
    const free = limit - length
    const wanted = free <= 0 ? at : at + (at + 20 <= free ? 20 : -20)
    return Math.max(Math.min(0, free), Math.min(wanted, Math.max(0, free))) - at
  }
  return { x: shift(x, w, page.w), y: shift(y, h, page.h) }
}

/** With ids and groups of their own, a little aside, and in front of what is there. */
export function copyElements(source: Elements, present: Elements, by: { x: number; y: number }): SlideElement[] {
  const groups = new Map<string, string>()
  const top = topZ(present)
  return inFront(source).map((element, index) => {
    const groupId = element.groupId && (groups.get(element.groupId) ?? newId())
    if (element.groupId && groupId) groups.set(element.groupId, groupId)
    return { ...moveElement(element, by.x, by.y), id: newId(), z: top + 1 + index, ...(groupId && { groupId }) }
  })
}
