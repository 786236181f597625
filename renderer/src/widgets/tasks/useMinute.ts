import { useEffect, useState } from 'react'

/** The present, renewed every minute: what was put off comes back, and "tomorrow" becomes "today". */
export function useMinute(): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 60_000)
    return () => clearInterval(timer)
  }, [])
  return now
}
