// A list that waits with its new order until one has left it: otherwise the next row slides under the second press of a double-click.
import { type FocusEvent, useRef, useState } from 'react'

const DOUBLE_CLICK_MS = 400

export function useHeldRows(ids: readonly string[]) {
  const [held, setHeld] = useState<readonly string[] | null>(null)
  const latest = useRef({ id: '', at: 0 })
  const release = () => setHeld(null)
  return {
    isHeld: held !== null,
    /** What was there when a row was ticked, and whatever has come since. */
    ids: held ? [...held, ...ids.filter((id) => !held.includes(id))] : ids,
    /** The second press of a double-click means the same tick. */
    tick(id: string, run: () => unknown) {
      const at = performance.now()
      if (latest.current.id === id && at - latest.current.at < DOUBLE_CLICK_MS) return
      latest.current = { id, at }
      setHeld((before) => before ?? ids)
      run()
    },
    release,
    /** For the element around the rows. */
    area: {
      onPointerLeave: release,
      onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => !currentTarget.contains(relatedTarget) && release(),
    },
  }
}
