// For a line that Enter sends: it is free for the next words at once, not when the answer has come and would wipe them away.
import type { Dispatch, SetStateAction } from 'react'

/** For words that stay to be read until the answer has come: only they go then, and nothing that was written in their place since. */
export const spent =
  <Words>(sent: Words, empty: Words) =>
  (now: Words): Words =>
    now === sent ? empty : now

/** `send` tells whether it went well. What could not be sent stands in the line again, before what was written meanwhile. */
export async function sendLine(words: string, setWords: Dispatch<SetStateAction<string>>, send: () => Promise<boolean>): Promise<boolean> {
  setWords('')
  let isSent = false
  try {
    isSent = await send()
    return isSent
  } finally {
    if (!isSent) setWords((newer) => [words, newer].filter(Boolean).join(' '))
  }
}
