// Groups as PowerPoint has them: without tables, and with nothing between their elements.
import { boxOf } from './arrange.ts'
import type { Box, SlideElement } from './types.ts'

/** Turned, it may reach as far as its diagonal. */
function roomOf(element: SlideElement): Box {
  const { x, y, w, h } = boxOf(element)
  const more = element.rotation ? (Math.hypot(w, h) - Math.min(w, h)) / 2 : 0
  return { x: x - more, y: y - more, w: w + 2 * more, h: h + 2 * more }
}
const touch = (one: Box, other: Box) =>
  one.x <= other.x + other.w && other.x <= one.x + one.w && one.y <= other.y + other.h && other.y <= one.y + one.h

/** From back to front, each group side by side. One that would look different then, or that has a table, is none any more. */
export function gatherGroups(elements: readonly SlideElement[]): SlideElement[] {
  let order = [...elements]
  for (const group of new Set(elements.flatMap(({ groupId }) => groupId ?? []))) {
    const isOwn = ({ groupId }: SlideElement) => groupId === group
    const [first, last] = [order.findIndex(isOwn), order.findLastIndex(isOwn)]
    const own = order.filter(isOwn)
    const between = order.slice(first, last).filter((one) => !isOwn(one))
    const isLoose = own.some((one) => one.type === 'table' || between.some((other) => touch(roomOf(one), roomOf(other))))
    if (isLoose) order = order.map((one) => (isOwn(one) ? { ...one, groupId: undefined } : one))
    else order = [...order.slice(0, first), ...between, ...own, ...order.slice(last + 1)]
  }
  return order
}
