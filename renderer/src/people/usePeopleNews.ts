// Runs when somebody came to an organisation or left it. What happened while the line was down is heard once it is back.
import { useEffect, useRef } from 'react'
import { onRealtime } from '../lib/realtime/handlers.ts'

/** Null: any organisation. */
export function usePeopleNews(orgId: string | null, run: () => void): void {
  const newest = useRef(run)
  newest.current = run
  useEffect(() => {
    const ends = [
      onRealtime('orgPeople', (changed) => {
        if (orgId === null || changed === orgId) newest.current()
      }),
      onRealtime('reconnect', () => newest.current()),
    ]
    return () => {
      for (const end of ends) end()
    }
  }, [orgId])
}
