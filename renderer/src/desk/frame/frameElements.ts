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

// At rest a frame stands by its offsets: each transform would be one more thing for the browser to keep apart when it paints.
const resting = new WeakMap<HTMLElement, Spot>()

export const restingStyle = ({ x, y, width, height }: Rect) => ({ left: x, top: y, width, height })

export function placeFrame(id: string, { x, y, width, height }: Rect) {
  const element = elements.get(id)
  if (!element) return
  const { style } = element
  resting.set(element, { x, y })
  style.translate = ''
  style.left = `${x}px`
  style.top = `${y}px`
  style.width = `${width}px`
  style.height = `${height}px`
}

/** For as long as a gesture lasts; `placeFrame` ends it. */
export function moveFrame(id: string, { x, y }: Spot) {
  const element = elements.get(id)
  if (!element) return
  const rest = resting.get(element) ?? { x: element.offsetLeft, y: element.offsetTop }
  resting.set(element, rest)
  element.style.translate = `${x - rest.x}px ${y - rest.y}px`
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
