// Text that was typed and is not saved yet. Whoever needs the stored content to be up to date asks for it here first.
import { useEffect, useRef } from 'react'
import { onFlush } from './link/flush.ts'

type Flush = () => unknown
const drafts = new Map<string, Set<Flush>>()

/** Returns what forgets it. `flush` saves at once, or does nothing when there is nothing to save. */
export function keepDraft(widgetId: string, flush: Flush): () => void {
  const own = drafts.get(widgetId) ?? new Set()
  drafts.set(widgetId, own.add(flush))
  return () => {
    own.delete(flush)
    if (!own.size && drafts.get(widgetId) === own) drafts.delete(widgetId)
  }
}

/** Its text can be seen and written somewhere in this window. */
export const isOpenHere = (widgetId: string): boolean => drafts.has(widgetId)

/** Long enough to think about the next word. */
const WRITING_MS = 60_000
const writtenAt = new Map<string, number>()
export const noteWriting = (widgetId: string): void => void writtenAt.set(widgetId, Date.now())
export const endWriting = (widgetId: string): void => void writtenAt.delete(widgetId)
export const isBeingWritten = (widgetId: string): boolean => Date.now() - (writtenAt.get(widgetId) ?? 0) < WRITING_MS

/** Of one widget, or of all. A draft that cannot be saved does not keep the others from it. */
export async function flushDrafts(widgetId?: string): Promise<void> {
  const wanted = widgetId === undefined ? [...drafts.values()] : [drafts.get(widgetId) ?? new Set<Flush>()]
  await Promise.allSettled(wanted.flatMap((own) => [...own]).map(async (flush) => flush()))
}
onFlush(() => flushDrafts())

/**
 * Saves what is pending when the body goes away, when the page closes, and whenever somebody flushes the widget.
 * A body that goes on with another widget saves for the old one first.
 */
export function useUnmountFlush(widgetId: string, flush: Flush) {
  const newest = useRef(flush)
  // The clean-up for an old widget must run the callback that still knows it, so the newest one moves in after it.
  useEffect(() => {
    const forget = keepDraft(widgetId, () => newest.current())
    return () => {
      forget()
      void newest.current()
    }
  }, [widgetId])
  useEffect(() => {
    newest.current = flush
  })
}
