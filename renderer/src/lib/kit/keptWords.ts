// What was begun and not used yet, in a dialog that was closed too early or in a line that one left: it is there again next time, also
// after the window was closed or has crashed.
import { type Dispatch, type SetStateAction, useCallback, useEffect, useRef, useState } from 'react'
import { isObject } from '../../../../shared/records/common.ts'
import { onFlush } from '../link/flush.ts'
import { SavePause } from '../savePause.ts'
import { forgetStored, readStored, writeStored } from '../storeKit/stored.ts'

const PREFIX = 'zv.words.'
const kept = new Map<string, unknown>()
/** Null for words that were used or taken back. */
const unwritten = new Map<string, unknown>()

function write(): void {
  pause.clear()
  for (const [name, words] of unwritten) {
    if (words === null) forgetStored(PREFIX + name)
    else writeStored(PREFIX + name, words)
  }
  unwritten.clear()
}
const pause = new SavePause(write)
onFlush(write)

/** Another version may have stored something else under the same name. */
function isAlike(stored: unknown, pattern: unknown): boolean {
  if (Array.isArray(pattern)) return Array.isArray(stored)
  if (!isObject(pattern)) return stored !== null && typeof stored === typeof pattern
  return isObject(stored) && Object.keys(pattern).every((key) => isAlike(stored[key], pattern[key]))
}

function recall<State>(name: string, initial: State): State {
  if (kept.has(name)) return kept.get(name) as State
  const stored = unwritten.has(name) ? null : readStored(PREFIX + name)
  return isAlike(stored, initial) ? (stored as State) : initial
}

/** Something was begun under this name. */
export const hasKeptWords = (name: string): boolean => kept.has(name) || (!unwritten.has(name) && readStored(PREFIX + name) !== null)

export interface KeptWordsOptions {
  /** For what may be a password or a code: it is forgotten with the window, since what outlives that lies readable on the disk. */
  isSecret?: boolean
}

/** As the `ref` of a field for a name: the one that was kept gives way to what is typed next, and does not run into it. */
export const selectKept = (field: HTMLInputElement | null): void => field?.select()

/**
 * A state that outlives its dialog under this name; null keeps nothing. `forget` once it is used or called off: from then on nothing is
 * kept any more.
 */
export function useKeptWords<State>(name: string | null, initial: State, { isSecret = false }: KeptWordsOptions = {}) {
  const [words, setWords] = useState<State>(() => (name === null ? initial : recall(name, initial)))
  const [first] = useState(initial)
  const [isOver] = useState({ current: false })
  const isGone = useRef(false)
  const keep = useCallback(
    (next: State) => {
      if (name === null || isOver.current) return
      const isBegun = JSON.stringify(next) !== JSON.stringify(first)
      // What it begins with may be another text next time.
      if (isBegun) kept.set(name, next)
      else kept.delete(name)
      if (isSecret) return
      if (!isBegun && !unwritten.has(name) && readStored(PREFIX + name) === null) return
      unwritten.set(name, isBegun ? next : null)
      pause.touch()
    },
    [name, isSecret, isOver, first],
  )
  useEffect(() => keep(words), [keep, words])
  useEffect(() => {
    isGone.current = false
    return () => {
      isGone.current = true
    }
  }, [])
  const change: Dispatch<SetStateAction<State>> = useCallback(
    (next) => {
      if (!isGone.current || name === null) return setWords(next)
      // What could not be saved comes back although its line has been left meanwhile.
      keep(typeof next === 'function' ? (next as (before: State) => State)(recall(name, first)) : next)
    },
    [name, keep, first],
  )
  /** For words that have been used and stay on the screen: what is written after them is kept again. */
  const spend = () => {
    if (name === null) return
    kept.delete(name)
    unwritten.set(name, null)
    write()
  }
  const forget = () => {
    isOver.current = true
    spend()
  }
  return [words, change, forget, spend] as const
}
