// What was typed into a dialog that was closed before it was done, by a press beside it or by Escape: the next opening has it again.
import { useEffect, useState } from 'react'

const kept = new Map<string, unknown>()

/**
 * A state that outlives its dialog under this name; null keeps nothing. `forget` once it is used or called off: from then on nothing is
 * kept any more.
 */
export function useKeptWords<State>(name: string | null, initial: State) {
  const [words, setWords] = useState<State>(() => (name !== null && kept.has(name) ? (kept.get(name) as State) : initial))
  const [isOver] = useState({ current: false })
  useEffect(() => {
    if (name !== null && !isOver.current) kept.set(name, words)
  }, [name, isOver, words])
  const forget = () => {
    isOver.current = true
    if (name !== null) kept.delete(name)
  }
  return [words, setWords, forget] as const
}
