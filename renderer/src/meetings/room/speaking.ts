/*
 * Asks the room a few times a second who speaks and keeps each speaker a little longer.
 */
import { useEffect, useState } from 'react'
import { speakingMembers } from './roomStore.ts'

const LOOK_MS = 300
/** Short breaths don't make the ring blink. */
const HOLD = 3

/** Who speaks right now, by account. */
export function useSpeaking(): readonly string[] {
  const [speaking, setSpeaking] = useState<readonly string[]>([])
  useEffect(() => {
    const held = new Map<string, number>()
    const clock = setInterval(() => {
      // Heard once, an account counts 3, 2, 1 and goes at the third look after, about 900 ms
      // later.
      for (const [accountId, left] of held) left > 1 ? held.set(accountId, left - 1) : held.delete(accountId)
      for (const accountId of speakingMembers()) held.set(accountId, HOLD)
      const next = [...held.keys()].sort()
      setSpeaking((before) => (before.join() === next.join() ? before : next))
    }, LOOK_MS)
    return () => clearInterval(clock)
  }, [])
  return speaking
}
