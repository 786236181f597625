// Dragging a column or a row to another place among its kind.
import { type PointerEvent, useState } from 'react'

interface Drag {
  id: string
  over: number | null
}

/** `attribute` marks the elements and holds their index. Only those inside the grid count: another table may lie beside it. */
export function useDragReorder(attribute: string, axis: 'x' | 'y', onDrop: (id: string, overIndex: number) => void) {
  const [drag, setDrag] = useState<Drag | null>(null)
  const start = (event: PointerEvent, id: string) => {
    if (event.button !== 0) return
    event.preventDefault()
    event.stopPropagation()
    const grid = event.currentTarget.closest('[role=grid]')
    let over: number | null = null
    setDrag({ id, over })
    const onMove = ({ clientX, clientY }: globalThis.PointerEvent) => {
      const hit = [...(grid?.querySelectorAll(`[${attribute}]`) ?? [])].find((element) => {
        const { left, right, top, bottom } = element.getBoundingClientRect()
        return axis === 'x' ? clientX >= left && clientX < right : clientY >= top && clientY < bottom
      })
      const next = hit ? Number(hit.getAttribute(attribute)) : null
      if (next === over) return
      over = next
      setDrag({ id, over })
    }
    const end = (isDropped: boolean) => {
      removeEventListener('pointermove', onMove)
      removeEventListener('pointerup', onUp)
      removeEventListener('pointercancel', onCancel)
      removeEventListener('keydown', onKey, true)
      setDrag(null)
      if (isDropped && over !== null) onDrop(id, over)
    }
    const onUp = () => end(true)
    const onCancel = () => end(false)
    const onKey = (pressed: KeyboardEvent) => {
      if (pressed.key !== 'Escape') return
      pressed.preventDefault()
      pressed.stopPropagation()
      end(false)
    }
    addEventListener('pointermove', onMove)
    addEventListener('pointerup', onUp)
    addEventListener('pointercancel', onCancel)
    addEventListener('keydown', onKey, true)
  }
  return { dragId: drag?.id ?? null, overIndex: drag?.over ?? null, start }
}

/** The list with one entry moved to the place of another; null when nothing changes. */
export function moveTo<T extends { id: string }>(list: readonly T[], id: string, to: number): T[] | null {
  const from = list.findIndex((entry) => entry.id === id)
  const entry = list[from]
  if (!entry || from === to || to < 0 || to >= list.length) return null
  const rest = list.toSpliced(from, 1)
  return rest.toSpliced(to, 0, entry)
}
