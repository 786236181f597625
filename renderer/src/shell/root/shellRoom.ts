// How much room the window has in its own pixels, and who gives way when the work would get too little of it.
import { type RefObject, useLayoutEffect } from 'react'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

/** Narrower than this no page, desk or list can be read in peace. */
export const LEAST_WORK = 700
/** The folded sidebar, as `--rail` has it. */
const RAIL = 56

interface ShellRoom {
  window: number
  /** What stands at the right of the work: the assistant, or its narrow edge. */
  assistant: number
}
export const useShellRoom = createWindowStore<ShellRoom>(() => ({ window: Number.POSITIVE_INFINITY, assistant: 0 }))

/** The assistant lies over the work when even a folded sidebar would leave too little beside it. */
export const liesOver = ({ window, assistant }: ShellRoom): boolean => window - RAIL - assistant < LEAST_WORK
/** Narrower than this the top bar has no room for the product's name. */
export const isNarrow = ({ window }: ShellRoom): boolean => window < 900
/** Whether a sidebar of that width leaves the work its room. */
export const fitsBeside = (room: ShellRoom, sidebar: number): boolean =>
  room.window - sidebar - (liesOver(room) ? 0 : room.assistant) >= LEAST_WORK

/** Both are measured before the zoom of the interface, so that a large interface counts as a small window. */
export function useMeasuredRoom(frame: RefObject<HTMLElement | null>, assistant: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const whole = frame.current
    const side = assistant.current
    if (!whole || !side) return
    const measure = () => {
      // Without a layout, as in tests, there is no lack of room either.
      const next = { window: whole.offsetWidth || Number.POSITIVE_INFINITY, assistant: side.offsetWidth }
      const old = useShellRoom.getState()
      if (next.window !== old.window || next.assistant !== old.assistant) useShellRoom.setState(next)
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(whole)
    observer.observe(side)
    return () => observer.disconnect()
  }, [frame, assistant])
}
