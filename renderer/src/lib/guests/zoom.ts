// How large a site is shown, and the wheel over one that is not in use.
import type { Controlled } from './element.ts'

export interface SiteTurn extends Pick<WheelEventInit, 'deltaX' | 'deltaY' | 'deltaMode' | 'ctrlKey'> {
  /** In the site's own lengths; null from a frame within it. */
  at: { x: number; y: number } | null
}

const ZOOMS = [0.25, 0.33, 0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4, 5]
const zooms = new WeakMap<HTMLElement, number>()

/** 0: as large as the site wants to be. */
export async function zoomSite(element: HTMLElement, site: Controlled, step: 1 | 0 | -1): Promise<void> {
  const now = zooms.get(element) ?? 1
  const next = step > 0 ? ZOOMS.find((one) => one > now) : ZOOMS.findLast((one) => one < now)
  const factor = step ? (next ?? now) : 1
  zooms.set(element, factor)
  // Otherwise all that show this site would change.
  await site.setZoomMode('per-view')
  await site.setZoom(factor)
}

/** A point of its element, in the site's own lengths. */
export function pointInSite(element: HTMLElement, { x, y }: { x: number; y: number }): { x: number; y: number } {
  const factor = zooms.get(element) ?? 1
  return { x: x / factor, y: y / factor }
}

/** Where a point of the site lies in the window. */
export function pointOfSite(element: HTMLElement, { x, y }: { x: number; y: number }): { x: number; y: number } {
  const { left, top, width } = element.getBoundingClientRect()
  const scale = (width / element.offsetWidth || 1) * (zooms.get(element) ?? 1)
  return { x: left + x * scale, y: top + y * scale }
}

/** As if the site were not there. */
export function turnWheelOver(element: HTMLElement, { at, ...turn }: SiteTurn): void {
  const { left, top, width, height } = element.getBoundingClientRect()
  const { x: clientX, y: clientY } = at ? pointOfSite(element, at) : { x: left + width / 2, y: top + height / 2 }
  const factor = zooms.get(element) ?? 1
  const by = { deltaX: (turn.deltaX ?? 0) * factor, deltaY: (turn.deltaY ?? 0) * factor }
  element.dispatchEvent(new WheelEvent('wheel', { ...turn, ...by, clientX, clientY, bubbles: true, cancelable: true }))
}
