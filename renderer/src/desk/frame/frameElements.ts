// The elements of the frames on the screen. A gesture moves these directly; React hears of it when the gesture is over.
import type { Rect, Spot } from '../../../../shared/placement/types.ts'

const elements = new Map<string, HTMLElement>()

/** Returns what forgets it. */
export function addFrameElement(id: string, element: HTMLElement): () => void {
  elements.set(id, element)
  return () => {
    if (elements.get(id) === element) elements.delete(id)
  }
}

export const frameElement = (id: string): HTMLElement | undefined => elements.get(id)

export const translateOf = ({ x, y }: Spot) => `${x}px ${y}px`

export function moveFrame(id: string, spot: Spot) {
  const element = elements.get(id)
  if (element) element.style.translate = translateOf(spot)
}

export function placeFrame(id: string, { width, height, ...spot }: Rect) {
  const element = elements.get(id)
  if (!element) return
  element.style.translate = translateOf(spot)
  element.style.width = `${width}px`
  element.style.height = `${height}px`
}

const SETTLE = 240
/** Lets these frames glide to where they are put next, so that the eye can follow what was pushed aside. */
export function settleFrames(ids: Iterable<string>) {
  for (const id of ids) {
    const element = elements.get(id)
    if (!element) continue
    element.dataset.settling = ''
    setTimeout(() => delete element.dataset.settling, SETTLE)
  }
}
