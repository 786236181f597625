// Moving a bar by the pointer. It changes the elements themselves: React hears of it only when the bar is let go.
import { toStyleLength } from '../../lib/kit/place.ts'
import { arrowPath, type Line } from './geometry.ts'

/** Less than this is a click. */
const THRESHOLD = 3
const EDGE = 48
const MOST_SPEED = 14

export interface BarDrag {
  bar: HTMLElement
  taskId: string
  /** Called with the distance so far. */
  onMove: (distance: number) => void
  /** The bar keeps its new place until this has settled. */
  onDrop: (distance: number) => Promise<unknown>
}

const numbersOf = (path: Element) => (path.getAttribute('data-line') ?? '').split(' ').map(Number) as unknown as Line

/** The arrows of a task go along with it. */
function followingArrows(chart: Element, taskId: string) {
  const id = CSS.escape(taskId)
  const paths = [...chart.querySelectorAll(`path[data-from="${id}"], path[data-to="${id}"]`)]
  return (distance: number) => {
    for (const path of paths) {
      const [fromX, fromY, toX, toY] = numbersOf(path)
      const moves = path.getAttribute('data-from') === taskId
      path.setAttribute('d', arrowPath(moves ? [fromX + distance, fromY, toX, toY] : [fromX, fromY, toX + distance, toY]))
    }
  }
}

export function beginBarDrag(event: PointerEvent, { bar, taskId, onMove, onDrop }: BarDrag): void {
  const scroller = bar.closest<HTMLElement>('[data-gantt]')
  if (!scroller) return
  const moveArrows = followingArrows(scroller, taskId)
  const startX = event.clientX
  const startScroll = scroller.scrollLeft
  let pointerX = startX
  let distance = 0
  let dragged = false
  const tip = bar.dataset.tip
  let frame = 0
  bar.setPointerCapture(event.pointerId)

  const place = () => {
    distance = toStyleLength(pointerX - startX) + scroller.scrollLeft - startScroll
    if (!dragged && Math.abs(distance) <= THRESHOLD) return
    if (!dragged) {
      dragged = true
      bar.dataset.dragged = ''
      bar.removeAttribute('data-tip')
    }
    bar.style.translate = `${distance}px`
    moveArrows(distance)
    onMove(distance)
  }
  const scrollAtEdge = () => {
    const { left, right } = scroller.getBoundingClientRect()
    const beyond = Math.max(0, pointerX - (right - EDGE)) - Math.max(0, left + EDGE - pointerX)
    if (dragged && beyond) {
      scroller.scrollLeft += Math.max(-MOST_SPEED, Math.min(MOST_SPEED, beyond / 3))
      place()
    }
    frame = requestAnimationFrame(scrollAtEdge)
  }
  const move = (moved: PointerEvent) => {
    pointerX = moved.clientX
    place()
  }
  const restore = () => {
    bar.style.translate = ''
    delete bar.dataset.dragged
    // A task that has moved has a new one already.
    bar.dataset.tip ??= tip
    moveArrows(0)
  }
  const listening = new AbortController()
  const { signal } = listening
  const end = () => {
    listening.abort()
    cancelAnimationFrame(frame)
  }
  const drop = async () => {
    end()
    if (!dragged) return
    // The click that follows the release belongs to the drag.
    bar.addEventListener('click', (click) => click.stopPropagation(), { capture: true, once: true, signal: AbortSignal.timeout(50) })
    await onDrop(distance).catch(() => {})
    restore()
  }
  const cancel = () => {
    end()
    restore()
  }
  bar.addEventListener('pointermove', move, { signal })
  bar.addEventListener('pointerup', () => void drop(), { signal })
  bar.addEventListener('pointercancel', cancel, { signal })
  const onKey = (key: KeyboardEvent) => {
    if (key.key !== 'Escape') return
    key.stopPropagation()
    bar.releasePointerCapture(event.pointerId)
    cancel()
  }
  addEventListener('keydown', onKey, { signal, capture: true })
  frame = requestAnimationFrame(scrollAtEdge)
}
