// Following the pointer over the cells of one grid.
import type { Cell } from './ranges.ts'

const EDGE = 24
const STEP = 16

export function cellOf(target: EventTarget | null, grid: Element): Cell | null {
  const element = target instanceof Element ? target.closest<HTMLElement>('[data-cell]') : null
  const [r, c] = element?.dataset.cell?.split(' ').map(Number) ?? []
  return element && grid.contains(element) && r !== undefined && c !== undefined ? { r, c } : null
}

/** Calls `onCell` with each cell that the pointer comes to while it is held. Near an edge the grid scrolls. `onEnd` hears false when it was called off. */
export function followCells(grid: HTMLElement, onCell: (cell: Cell) => void, onEnd: (isDone: boolean) => void): () => void {
  let last = ''
  let point = { x: 0, y: 0 }
  let frame = 0
  const look = () => {
    const cell = cellOf(document.elementFromPoint(point.x, point.y), grid)
    if (!cell || last === `${cell.r} ${cell.c}`) return
    last = `${cell.r} ${cell.c}`
    onCell(cell)
  }
  const scroll = () => {
    frame = 0
    const { left, right, top, bottom } = grid.getBoundingClientRect()
    const by = (at: number, from: number, to: number) => (at > to - EDGE ? STEP : at < from + EDGE ? -STEP : 0)
    const [x, y] = [by(point.x, left, right), by(point.y, top, bottom)]
    if (!x && !y) return
    grid.scrollBy(x, y)
    look()
    frame = requestAnimationFrame(scroll)
  }
  const onMove = ({ clientX, clientY }: PointerEvent) => {
    point = { x: clientX, y: clientY }
    look()
    frame ||= requestAnimationFrame(scroll)
  }
  const end = () => {
    cancelAnimationFrame(frame)
    removeEventListener('pointermove', onMove)
    removeEventListener('pointerup', onUp)
    removeEventListener('pointercancel', onUp)
  }
  const onUp = ({ type }: PointerEvent) => {
    end()
    onEnd(type === 'pointerup')
  }
  addEventListener('pointermove', onMove)
  addEventListener('pointerup', onUp)
  addEventListener('pointercancel', onUp)
  return end
}
