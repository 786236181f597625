// A page of paper that is wider than its room is drawn smaller, so that nobody scrolls to and fro along each line.
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'

/** Below it nobody could read. */
const LEAST = 0.6
/** Left free at the sides, with room for the scroll bar: the page may not depend on whether there is one. */
const SIDES = 44

export function useFit(width: number, isPaper: boolean): [RefObject<HTMLDivElement | null>, number] {
  const room = useRef<HTMLDivElement>(null)
  const [fit, setFit] = useState(1)
  useLayoutEffect(() => {
    const own = room.current
    if (!own || !isPaper) return
    const look = () => own.offsetWidth && setFit(Math.min(1, Math.max(LEAST, (own.offsetWidth - SIDES) / width)))
    look()
    const observer = new ResizeObserver(look)
    observer.observe(own)
    return () => observer.disconnect()
  }, [width, isPaper])
  return [room, fit]
}
