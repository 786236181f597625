// What small pictures show of widgets whose content is kept elsewhere. Asked for together, kept, and asked for again when they are looked at anew.
import { useEffect } from 'react'
import {
  GLIMPSED_KINDS,
  type Glimpse,
  type GlimpseQuestion,
  LONGEST_GLIMPSED_CONTENT,
  MOST_GLIMPSES_AT_ONCE,
} from '../../../../shared/records/glimpse.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../api/index.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'

/** Long enough for the live bodies of a desk that opens to come first: most of its widgets then need no picture. */
const GATHER_MS = 120
const FRESH_MS = 4000
const MOST_KEPT = 600

const useGlimpses = createWindowStore<{ known: ReadonlyMap<string, Glimpse | null> }>(() => ({ known: new Map() }))
const askedAt = new Map<string, number>()
const wanted = new Map<string, GlimpseQuestion>()
let timer: ReturnType<typeof setTimeout> | undefined

const keyOf = ({ kind, taskId, content }: GlimpseQuestion) => `${kind} ${taskId} ${content}`

async function ask() {
  timer = undefined
  const questions = [...wanted].slice(0, MOST_GLIMPSES_AT_ONCE)
  for (const [key] of questions) {
    wanted.delete(key)
    askedAt.set(key, Date.now())
  }
  if (wanted.size) timer = setTimeout(ask, 0)
  if (!questions.length) return
  try {
    const answers = await api.glimpses.read(questions.map(([, question]) => question))
    useGlimpses.setState(({ known }) => {
      const next = new Map(known)
      for (const [at, [key]] of questions.entries()) next.set(key, answers[at] ?? null)
      for (const key of next.keys()) {
        if (next.size <= MOST_KEPT) break
        next.delete(key)
      }
      return { known: next }
    })
  } catch {
    // The picture stays as it was: the icon and name of the kind say enough.
    for (const [key] of questions) askedAt.delete(key)
  }
}

/** Undefined until it is known, null when there is nothing to be seen. */
export function useGlimpse({ id, taskId, kind, content }: Widget): Glimpse | null | undefined {
  const isGlimpsed = GLIMPSED_KINDS.has(kind) && content.length <= LONGEST_GLIMPSED_CONTENT
  const key = isGlimpsed ? keyOf({ id, taskId, kind, content }) : ''
  useEffect(() => {
    if (!key || Date.now() - (askedAt.get(key) ?? 0) < FRESH_MS) return
    wanted.set(key, { id, taskId, kind, content })
    if (!timer) timer = setTimeout(ask, GATHER_MS)
    return () => {
      wanted.delete(key)
    }
  }, [key, id, taskId, kind, content])
  return useGlimpses(({ known }) => known.get(key))
}

/** The same in a line, for places too small for a picture. */
export function wordsOfGlimpse(glimpse: Glimpse): string {
  const joined = (parts: readonly string[]) => parts.filter((part) => part.trim()).join(' · ')
  if (glimpse.form === 'grid') return joined(glimpse.rows.map((row) => row.find((cell) => cell.trim()) ?? ''))
  if (glimpse.form === 'text') return glimpse.lines.map(({ text }) => text).join(' ')
  if (glimpse.form === 'list') return joined(glimpse.items.map(({ text }) => text))
  return joined(glimpse.form === 'chart' ? glimpse.labels : glimpse.boxes.map(({ label }) => label))
}
