// Moves the view while the pointer rests near an edge of the desk, faster the nearer it is.
import { type RefObject, useEffect, useState } from 'react'
import type { Spot } from '../../../../shared/placement/types.ts'
import { type EdgeRegion, edgePanArming, inEdgeZone, isInteractiveTarget } from '../../lib/deskGeometry/edgeZone.ts'
import { EDGE_ZONE_MARGIN } from '../../lib/deskGeometry/view.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'

export interface EdgeIntensities {
  top: number
  right: number
  bottom: number
  left: number
}
export const AT_REST: EdgeIntensities = { top: 0, right: 0, bottom: 0, left: 0 }

const LONGEST_STEP = 0.05
const FIRST_STEP = 16
const VISIBLE_CHANGE = 0.02
const NEAR_FIELD = 40
const FIELDS = 'input, textarea, select, [contenteditable="true"], [contenteditable=""], [contenteditable="plaintext-only"]'

export const edgeIntensities = ({ x, y }: Spot, { width, height }: { width: number; height: number }, margin: number): EdgeIntensities => {
  const near = (distance: number) => Math.min(1, Math.max(0, (margin - distance) / margin))
  return { top: near(y), right: near(width - x), bottom: near(height - y), left: near(x) }
}

interface Options {
  container: RefObject<HTMLElement | null>
  /** Only while something is dragged. */
  disabled: boolean
  hardDisabled?: boolean
  margin?: number
  maxSpeedPerSecond?: number
}

export function useEdgePan({
  container,
  disabled,
  hardDisabled = false,
  margin = EDGE_ZONE_MARGIN,
  maxSpeedPerSecond = 1100,
}: Options): EdgeIntensities {
  const [shown, setShown] = useState(AT_REST)

  useEffect(() => {
    const own = container.current
    if (!own || hardDisabled) return
    const root = document.documentElement
    const arming = edgePanArming()
    let area = { left: 0, top: 0, width: 0, height: 0 }
    let pointer: { clientX: number; clientY: number } | null = null
    let dropping = false
    let wasDragging = false
    let last = 0
    let frame = 0
    let current = AT_REST

    const isDragging = () => dropping || root.classList.contains('zv-canvas-dragging')
    const measure = () => {
      const box = own.getBoundingClientRect()
      const inset = useWidgetStore.getState().dockInset
      area = { left: box.left + inset, top: box.top, width: box.width - inset, height: box.height }
    }
    const pointOf = (at: { clientX: number; clientY: number }): Spot => ({ x: at.clientX - area.left, y: at.clientY - area.top })
    const isInside = ({ x, y }: Spot) => x >= 0 && y >= 0 && x <= area.width && y <= area.height
    const regionOf = (point: Spot): EdgeRegion => (!isInside(point) ? 'off' : inEdgeZone(point, area, margin) ? 'zone' : 'interior')
    const publish = (next: EdgeIntensities) => {
      const changed = (Object.keys(next) as (keyof EdgeIntensities)[]).some((side) => Math.abs(next[side] - current[side]) > VISIBLE_CHANGE)
      if (!changed && !(next === AT_REST && current !== AT_REST)) return
      current = next
      setShown(next)
    }
    const rest = () => {
      publish(AT_REST)
      last = 0
    }
    const isNearField = ({ clientX, clientY }: { clientX: number; clientY: number }) => {
      const field = document.activeElement
      if (!field?.matches(FIELDS) || !own.contains(field)) return false
      const box = field.getBoundingClientRect()
      const beyond = (at: number, from: number, to: number) => Math.max(from - at, 0, at - to)
      return Math.hypot(beyond(clientX, box.left, box.right), beyond(clientY, box.top, box.bottom)) <= NEAR_FIELD
    }

    // The loop runs only while the pointer is armed at an edge; a resting desk costs nothing.
    const step = (time: number) => {
      frame = 0
      // Whoever has just put something down near the edge does not want to travel on.
      if (wasDragging && !isDragging()) arming.disarm()
      wasDragging = isDragging()
      const point = pointer && pointOf(pointer)
      if (!pointer || !point || regionOf(point) !== 'zone') arming.disarm()
      if (!pointer || !point || !arming.armed || (disabled && !isDragging()) || isNearField(pointer)) return rest()
      const seconds = Math.min(LONGEST_STEP, (last ? time - last : FIRST_STEP) / 1000)
      last = time
      const now = edgeIntensities(point, area, margin)
      publish(now)
      const dx = (now.right ** 2 - now.left ** 2) * maxSpeedPerSecond
      const dy = (now.bottom ** 2 - now.top ** 2) * maxSpeedPerSecond
      if (dx || dy) useWidgetStore.getState().panBy(-dx * seconds, -dy * seconds)
      frame = requestAnimationFrame(step)
    }
    const observe = (event: PointerEvent | DragEvent) => {
      const target = event.target instanceof Element ? event.target : null
      const dragging = isDragging()
      // A menu or a panel over the desk is not the desk.
      if (!dragging && (!target || !own.contains(target) || target.closest('[data-edge-pan-quiet]'))) {
        arming.note(event)
        arming.disarm()
        pointer = null
        return rest()
      }
      const region = regionOf(pointOf(event))
      if (region === 'off') {
        arming.observe(event, region)
        if (dragging) return
        pointer = null
        return rest()
      }
      pointer = { clientX: event.clientX, clientY: event.clientY }
      if (arming.observe(event, region, !dragging && isInteractiveTarget(target, own))) frame ||= requestAnimationFrame(step)
    }
    const onDragStart = (event: DragEvent) => {
      dropping = true
      arming.dragBegan(own.contains(event.target as Node))
    }
    const onDragOver = (event: DragEvent) => {
      // A drag that came from another program has no start here.
      if (!dropping) {
        dropping = true
        arming.dragBegan(false)
      }
      observe(event)
    }
    const onDragEnd = () => {
      dropping = false
      pointer = null
      arming.dragEnded()
      rest()
    }
    const onPress = () => !isDragging() && arming.pressed()

    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(own)
    const styled = new MutationObserver(measure)
    styled.observe(root, { attributes: true, attributeFilter: ['style'] })
    const heard: [string, (event: never) => void][] = [
      ['pointermove', observe],
      ['dragstart', onDragStart],
      ['dragover', onDragOver],
      ['dragend', onDragEnd],
      ['drop', onDragEnd],
      ['pointerdown', onPress],
    ]
    for (const [name, run] of heard) addEventListener(name, run as EventListener, { capture: true, passive: true })
    return () => {
      cancelAnimationFrame(frame)
      observer.disconnect()
      styled.disconnect()
      for (const [name, run] of heard) removeEventListener(name, run as EventListener, true)
    }
  }, [container, disabled, hardDisabled, margin, maxSpeedPerSecond])

  return shown
}
