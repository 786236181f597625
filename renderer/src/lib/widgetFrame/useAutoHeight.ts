// Lets a widget grow with what is written in it, until it is as high as its kind may be.
// One whose text scrolls already stays as it is: somebody has made it that small, and it must not cover its neighbours.
import { type RefObject, useEffect, useRef } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { isFreeStanding } from '../deskGeometry/deviceLayout.ts'
import { useWidgetStore, widgetById } from '../stores/widgets.ts'
import { usePresentation } from './surroundings.ts'

const HIGHEST = 1200
/** A widget just made grows to what it offers, though it never fitted: nobody has chosen its size yet. */
const JUST_MADE_MS = 10_000
const grownFrom = new Map<string, { from: number; to: number }>()

/** Once something has been chosen in a new widget, its list of choices needs no room any more. A size the user has given it stays. */
export function giveBackHeight(widgetId: string) {
  const grown = grownFrom.get(widgetId)
  grownFrom.delete(widgetId)
  if (!grown || widgetById(widgetId)?.height !== grown.to) return
  useWidgetStore
    .getState()
    .update(widgetId, { height: grown.from }, { record: false })
    .catch(() => {})
}

/** Smaller differences come from rounding and would never come to rest. */
const LEAST = 4

/** The height the content asks for, or null when the present one will do. It never shrinks. */
export function neededHeight(height: number, scrollHeight: number, clientHeight: number, maxHeight = HIGHEST): number | null {
  const wanted = Math.min(maxHeight, Math.round(height + Math.max(0, scrollHeight - clientHeight)))
  return wanted > height + LEAST ? wanted : null
}

const GAP = 16
/** How high it can be before it covers what stands below it. */
export function heightAbove(own: Widget, widgets: readonly Widget[]): number {
  const bottom = own.y + own.height
  const below = widgets.filter(
    (other) =>
      other.taskId === own.taskId &&
      !other.archived &&
      isFreeStanding(other) &&
      other.y >= bottom &&
      other.x < own.x + own.width &&
      own.x < other.x + other.width,
  )
  return Math.min(...below.map(({ y }) => y - GAP - own.y))
}

export function useAutoHeight(
  widget: Widget,
  element: RefObject<HTMLElement | null>,
  { maxHeight = HIGHEST, disabled = false }: { maxHeight?: number; disabled?: boolean } = {},
) {
  const { surface, editable } = usePresentation()
  const isOff = disabled || surface === 'embedded' || !editable || !isFreeStanding(widget)
  const { id, content } = widget
  const fits = useRef(Date.now() - widget.createdAt < JUST_MADE_MS)
  // biome-ignore lint/correctness/useExhaustiveDependencies: new content may need more room without changing the element's own size
  useEffect(() => {
    const own = element.current
    if (isOff || !own) return
    let frame = 0
    const measure = () => {
      frame = 0
      const current = widgetById(id)
      const couldGrow = fits.current
      fits.current = own.scrollHeight - own.clientHeight <= LEAST
      // While the user resizes it, the size is theirs.
      if (!current || !couldGrow || document.documentElement.classList.contains('zv-canvas-dragging')) return
      const most = Math.min(maxHeight, heightAbove(current, useWidgetStore.getState().widgets))
      const height = neededHeight(current.height, own.scrollHeight, own.clientHeight, most)
      fits.current ||= !!height && height < most
      if (height) {
        grownFrom.set(id, { from: grownFrom.get(id)?.from ?? current.height, to: height })
        useWidgetStore
          .getState()
          .update(id, { height }, { record: false })
          .catch(() => {})
      }
    }
    const soon = () => {
      frame ||= requestAnimationFrame(measure)
    }
    soon()
    const observer = new ResizeObserver(soon)
    observer.observe(own)
    for (const child of own.children) observer.observe(child)
    return () => {
      observer.disconnect()
      cancelAnimationFrame(frame)
    }
  }, [id, element, isOff, maxHeight, content])
}
