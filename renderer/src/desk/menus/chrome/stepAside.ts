// Where the pill stands when something else floats over the same place: below it.
import { type RefObject, useEffect, useState } from 'react'
import { toStyleLength } from '../../../lib/kit/place.ts'

/** What stays. A menu goes again with the next press, and the pill would jump for it. */
const OTHERS = '[data-floating-menu]:not([data-context-menu], [role="menu"]), [data-floating-panel]'
const GAP = 8

interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

/** The first free top from the wanted one downwards; the wanted one where there is none. */
export function stepAside({ left, top, right, bottom }: Box, others: readonly Box[], lowest: number): number {
  let free = top
  // Each step passes one of them for good.
  for (let step = 0; step <= others.length; step++) {
    const low = free + bottom - top
    const inWay = others.find((other) => other.left < right && other.right > left && other.top < low && other.bottom > free)
    if (!inWay) return free <= lowest ? free : top
    free = inWay.bottom + GAP
  }
  return top
}

/** Not while the hand is on it. `moves` is what may have brought something else into its place. */
export function useStepAside(pill: RefObject<HTMLElement | null>, top: number, isHeld: boolean, moves: unknown) {
  const [aside, setAside] = useState(top)
  // biome-ignore lint/correctness/useExhaustiveDependencies: `moves` says when to look again
  useEffect(() => {
    if (isHeld) return
    const look = () => {
      const own = pill.current
      const room = own?.offsetParent?.getBoundingClientRect()
      if (!own || !room) return
      const boxOf = (element: Element): Box => {
        const box = element.getBoundingClientRect()
        const [x, y] = [toStyleLength(box.left - room.left), toStyleLength(box.top - room.top)]
        return { left: x, top: y, right: x + toStyleLength(box.width), bottom: y + toStyleLength(box.height) }
      }
      const { left, right } = boxOf(own)
      const others = [...document.querySelectorAll(OTHERS)].filter(
        (other) => !own.contains(other) && other.getBoundingClientRect().width > 0,
      )
      const wanted = { left, right, top, bottom: top + own.offsetHeight }
      setAside(Math.round(stepAside(wanted, others.map(boxOf), toStyleLength(room.height) - own.offsetHeight)))
    }
    look()
    // What opens together with the desk has its place by then.
    const timer = setTimeout(look, 350)
    addEventListener('resize', look)
    return () => {
      clearTimeout(timer)
      removeEventListener('resize', look)
    }
  }, [pill, top, isHeld, moves])
  return [aside, setAside] as const
}
