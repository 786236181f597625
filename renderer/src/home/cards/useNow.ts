// The time for cards: taken anew every minute and with every change of the work items, so that "today" never grows old on the screen.
import { useEffect, useMemo, useState } from 'react'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'

export function useNow(): number {
  const items = useWorkItemStore((state) => state.items)
  const [minute, setMinute] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => setMinute((count) => count + 1), 60_000)
    return () => clearInterval(timer)
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: both say when to look at the clock again
  return useMemo(() => Date.now(), [items, minute])
}
