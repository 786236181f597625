// Dragging in the grid: drawing new time into a day, and moving or resizing a block. The preview is the only thing that changes on the way.
import { type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { blockEnd, type TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { LEAST_MIN, minuteOfDay, SNAP_MIN, snapMinute, timeAt } from './geometry.ts'

export type DragMode = 'move' | 'resize' | 'resize-top'
export interface Preview {
  blockId: string
  startMs: number
  durationMin: number
}
export interface Selection {
  dayStart: number
  from: number
  to: number
}
/** Fewer pixels than that are a press with an unsteady hand. */
const SLACK = 5
const DAY_MIN = 1440

interface Ends {
  days: readonly number[]
  onCreate: (startMs: number, durationMin?: number) => void
  onChange: (block: TimeBlock, change: Pick<TimeBlock, 'startMs' | 'durationMin'>) => void
  onDragOut?: (block: TimeBlock, x: number, y: number) => boolean
  onDragActive?: (active: boolean) => void
}

const minuteIn = (column: Element, y: number) => {
  const { top, height } = column.getBoundingClientRect()
  return ((y - top) / height) * DAY_MIN
}

export function useGridDrag(body: RefObject<HTMLElement | null>, ends: Ends) {
  const [preview, setPreview] = useState<Preview | null>(null)
  const [selection, setSelection] = useState<Selection | null>(null)
  const latest = useRef(ends)
  latest.current = ends
  const stop = useRef<(() => void) | null>(null)
  const ended = useRef(0)
  useEffect(() => () => stop.current?.(), [])

  const columns = () => [...(body.current?.querySelectorAll('[data-day]') ?? [])]

  const follow = (move: (event: globalThis.PointerEvent) => void, finish: (event: globalThis.PointerEvent | null) => void) => {
    stop.current?.()
    const listeners = new AbortController()
    const end = (event: globalThis.PointerEvent | null) => {
      listeners.abort()
      stop.current = null
      finish(event)
    }
    const on = <K extends 'pointermove' | 'pointerup' | 'pointercancel' | 'keydown'>(name: K, run: (event: WindowEventMap[K]) => void) =>
      addEventListener(name, run, { signal: listeners.signal, capture: true })
    on('pointermove', move)
    on('pointerup', end)
    on('pointercancel', () => end(null))
    on('keydown', (event) => {
      if (event.key !== 'Escape') return
      event.stopPropagation()
      end(null)
    })
    stop.current = () => end(null)
  }

  const [start] = useState(() => ({
    create(event: PointerEvent, dayStart: number) {
      const target = event.target as Element
      // What hangs beside the grid, such as the details of an event, is no part of a day.
      if (event.button !== 0 || !event.currentTarget.contains(target) || target.closest('[data-block], button:not([data-draws])')) return
      const isOnEvent = target.closest('[data-draws]') !== null
      const column = event.currentTarget
      const anchor = snapMinute(minuteIn(column, event.clientY))
      let minute = anchor
      follow(
        (at) => {
          minute = snapMinute(minuteIn(column, at.clientY))
          const [from, to] = [Math.min(anchor, minute), Math.max(anchor, minute)]
          setSelection(to > from ? { dayStart, from, to } : null)
        },
        (at) => {
          setSelection(null)
          if (!at) return
          const first = Math.min(anchor, minute, DAY_MIN - SNAP_MIN)
          const length = Math.abs(minute - anchor)
          if (length) ended.current = performance.now()
          else if (isOnEvent) return
          latest.current.onCreate(timeAt(dayStart, first), length ? Math.max(LEAST_MIN, length) : undefined)
        },
      )
    },

    block(event: PointerEvent, block: TimeBlock, mode: DragMode) {
      if (event.button !== 0) return
      event.stopPropagation()
      const origin = { x: event.clientX, y: event.clientY }
      const home = event.currentTarget.closest('[data-day]')
      if (!home) return
      const grabbed = minuteIn(home, event.clientY)
      const startMinute = minuteOfDay(block.startMs)
      const { days, onDragActive } = latest.current
      const homeDay = days[columns().indexOf(home)] ?? days[0] ?? block.startMs
      let moved = false
      let now: Preview = { blockId: block.id, startMs: block.startMs, durationMin: block.durationMin }

      const targetDay = (x: number) => {
        const all = columns()
        const at = all.findIndex((column) => {
          const { left, right } = column.getBoundingClientRect()
          return x >= left && x < right
        })
        // Beyond the edges it stays in the last column it crossed.
        if (at < 0) return null
        return days[at] ?? null
      }
      let day = homeDay
      follow(
        (at) => {
          if (!moved && Math.abs(at.clientX - origin.x) < SLACK && Math.abs(at.clientY - origin.y) < SLACK) return
          // Not with the press: most presses are no drags.
          if (!moved && mode === 'move') onDragActive?.(true)
          moved = true
          const by = minuteIn(home, at.clientY) - grabbed
          if (mode === 'move') {
            day = targetDay(at.clientX) ?? day
            now = { ...now, startMs: timeAt(day, Math.min(DAY_MIN - SNAP_MIN, snapMinute(startMinute + by))) }
          } else if (mode === 'resize') {
            now = { ...now, durationMin: Math.max(LEAST_MIN, Math.round((block.durationMin + by) / LEAST_MIN) * LEAST_MIN) }
          } else {
            const end = blockEnd(block)
            const startMs = Math.min(timeAt(homeDay, snapMinute(startMinute + by)), end - LEAST_MIN * 60_000)
            now = { ...now, startMs, durationMin: Math.round((end - startMs) / 60_000) }
          }
          setPreview(now)
        },
        (at) => {
          setPreview(null)
          if (!moved) return
          if (mode === 'move') latest.current.onDragActive?.(false)
          ended.current = performance.now()
          if (!at || (mode === 'move' && latest.current.onDragOut?.(block, at.clientX, at.clientY))) return
          const { startMs, durationMin } = now
          if (startMs !== block.startMs || durationMin !== block.durationMin) latest.current.onChange(block, { startMs, durationMin })
        },
      )
    },

    /** Whether the click that comes now is only the end of a drag. */
    justDragged: () => performance.now() - ended.current < 50,
  }))
  return { preview, selection, start }
}
