// Moving a card by hand: it follows the pointer, and the others flow around it.
import { type PointerEvent as Press, type RefObject, useRef, useState } from 'react'
import { toStyleLength } from '../../lib/kit/place.ts'
import { commitMoved, homeSlots, showLayout } from '../layout/layoutStore.ts'
import { homeCellAt, homeInsertIndex } from '../layout/packing.ts'
import type { DashboardId } from '../layout/storedLayout.ts'
import type { HomeGridGeometry, HomeWidgetSlot } from '../types.ts'
import { cellFor, GAP } from './measure.ts'

const ACTIVATION = 6
const SETTLE_MS = 240

interface Drag {
  key: string
  /** Dropped, and on its way to its cell. */
  settling: boolean
}
interface Options {
  dashboard: DashboardId
  grid: RefObject<HTMLElement | null>
  cols: number
  onBegin: () => void
}

/** In lengths of the window, as it lies there now: the page may have been scrolled. */
function geometryOf(grid: HTMLElement, cols: number): HomeGridGeometry {
  const { left, top, width } = grid.getBoundingClientRect()
  const zoom = width / (toStyleLength(width) || 1) || 1
  const cell = cellFor(width / zoom, cols) * zoom
  return { originX: left, originY: top, cellW: cell, cellH: cell, gap: GAP * zoom, cols }
}

export function useTileDrag({ dashboard, grid, cols, onBegin }: Options) {
  const [drag, setDrag] = useState<Drag | null>(null)
  const justEnded = useRef(false)

  const beginDrag = (press: Press<HTMLElement>, slot: HomeWidgetSlot) => {
    const own = grid.current
    if (drag || !own || press.button !== 0 || (press.target as Element).closest('button')) return
    const tile = press.currentTarget
    const { key } = slot
    const before = homeSlots(dashboard)
    const from = { x: press.clientX, y: press.clientY }
    const box = tile.getBoundingClientRect()
    let active = false
    let lastCell = ''

    const follow = ({ clientX, clientY }: PointerEvent) => {
      const { left, top } = own.getBoundingClientRect()
      tile.style.setProperty('--held-x', `${toStyleLength(box.left + clientX - from.x - left)}px`)
      tile.style.setProperty('--held-y', `${toStyleLength(box.top + clientY - from.y - top)}px`)
    }
    const makeRoom = ({ clientX, clientY }: PointerEvent) => {
      const geometry = geometryOf(own, cols)
      const cell = homeCellAt(clientX, clientY, geometry)
      const name = `${cell.col} ${cell.row}`
      if (name === lastCell) return
      lastCell = name
      const slots = homeSlots(dashboard)
      const moved = slots.find((one) => one.key === key)
      if (!moved) return
      const others = slots.filter((one) => one !== moved)
      const index = homeInsertIndex(others, moved, clientX, clientY, geometry)
      if (index !== slots.indexOf(moved)) showLayout(dashboard, others.toSpliced(index, 0, moved))
    }
    const onMove = (event: PointerEvent) => {
      if (!active) {
        if (Math.hypot(event.clientX - from.x, event.clientY - from.y) < ACTIVATION) return
        active = true
        onBegin()
        follow(event)
        setDrag({ key, settling: false })
      }
      follow(event)
      makeRoom(event)
    }
    const end = (commit: boolean) => {
      for (const [name, run] of listeners) removeEventListener(name, run as EventListener, true)
      if (!active) return
      justEnded.current = commit
      setTimeout(() => {
        justEnded.current = false
      })
      // Stored before the card has settled: a window that closes now has lost nothing.
      if (commit) commitMoved(dashboard, before)
      else showLayout(dashboard, before)
      setDrag({ key, settling: true })
      setTimeout(() => setDrag(null), SETTLE_MS)
    }
    const listeners: [string, (event: never) => void][] = [
      ['pointermove', onMove],
      ['pointerup', () => end(true)],
      ['pointercancel', () => end(false)],
      [
        'keydown',
        (event: KeyboardEvent) => {
          if (event.key !== 'Escape' || !active) return
          event.preventDefault()
          end(false)
        },
      ],
    ]
    for (const [name, run] of listeners) addEventListener(name, run as EventListener, true)
  }
  /** True for the click that only ended a drag. */
  return { drag, beginDrag, endedDrag: () => justEnded.current }
}
