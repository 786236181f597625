import { useEffect, useState } from 'react'
import { everyMinute } from '../../lib/everyMinute.ts'

/** The present, renewed every minute: what was put off comes back, and "tomorrow" becomes "today". */
export function useMinute(): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => everyMinute(() => setNow(Date.now())), [])
  return now
}
