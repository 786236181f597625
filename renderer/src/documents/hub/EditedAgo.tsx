import { useEffect, useReducer } from 'react'
import { everyMinute } from '../../lib/everyMinute.ts'
import { editedAgo } from './kinds.ts'

/** How long ago something was changed, also while the page stays open. */
export function EditedAgo({ time }: { time: number }) {
  const [, lookAgain] = useReducer((count: number) => count + 1, 0)
  useEffect(() => everyMinute(lookAgain), [])
  return editedAgo(time)
}
