// How wide the sidebar is. Dragging its edge changes the width at once and stores it when the hand lets go.
import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { toStyleLength } from '../../lib/kit/place.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

const key = 'zv.sidebar.width'
export const sidebarLimits = { least: 200, usual: 260, most: 360 }

const clamp = (width: unknown) =>
  typeof width === 'number' && Number.isFinite(width)
    ? Math.round(Math.min(sidebarLimits.most, Math.max(sidebarLimits.least, width)))
    : sidebarLimits.usual

export const storedSidebarWidth = (): number => clamp(readStored(key))

export function useSidebarWidth() {
  const [width, setWidth] = useState(storedSidebarWidth)
  const [resizing, setResizing] = useState(false)
  const start = useRef({ x: 0, width })

  useEffect(() => {
    if (!resizing) writeStored(key, width)
  }, [width, resizing])

  useEffect(() => {
    if (!resizing) return
    const move = (event: globalThis.PointerEvent) => setWidth(clamp(start.current.width + toStyleLength(event.clientX - start.current.x)))
    const end = () => setResizing(false)
    addEventListener('pointermove', move)
    addEventListener('pointerup', end)
    addEventListener('pointercancel', end)
    return () => {
      removeEventListener('pointermove', move)
      removeEventListener('pointerup', end)
      removeEventListener('pointercancel', end)
    }
  }, [resizing])

  return {
    width,
    resizing,
    onResizeStart(event: PointerEvent<HTMLElement>) {
      if (event.button !== 0) return
      event.preventDefault()
      start.current = { x: event.clientX, width }
      event.currentTarget.setPointerCapture?.(event.pointerId)
      setResizing(true)
    },
    nudge: (delta: number) => setWidth((old) => clamp(old + delta)),
  }
}
