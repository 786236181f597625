// The day that the screen goes by, for whatever says "today" or leaves out the day of what is from today.
import { useEffect, useState } from 'react'
import { startOfDay } from '../../../shared/workItems/due.ts'
import { everyMinute } from './everyMinute.ts'

/** The midnight with which today began. Drawn anew once a day: when the night is over, or the computer wakes on another day. */
export function useToday(): number {
  const [today, setToday] = useState(() => startOfDay(Date.now()))
  useEffect(() => everyMinute(() => setToday(startOfDay(Date.now()))), [])
  return today
}
