// What the core says of one record, as long as that record is the one asked for.
import { useEffect, useRef, useState } from 'react'

/** undefined: not answered yet. null: there is none, or it could not be read. */
export function useAnswer<T>(id: string | null, ask: (id: string) => Promise<T | null>): T | null | undefined {
  const [answer, setAnswer] = useState<{ id: string; value: T | null } | null>(null)
  const latest = useRef(ask)
  latest.current = ask
  useEffect(() => {
    if (!id) return
    let isWanted = true
    latest.current(id).then(
      (value) => isWanted && setAnswer({ id, value }),
      () => isWanted && setAnswer({ id, value: null }),
    )
    return () => {
      isWanted = false
    }
  }, [id])
  return answer?.id === id ? answer?.value : undefined
}
