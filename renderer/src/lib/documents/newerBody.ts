// An open editor that can take in what somebody else wrote says so here. Any other one begins anew with the newer body.
import { useEffect, useRef } from 'react'

export interface NewerBody {
  body: unknown
  /** What the editor held when it was made. More may have been typed since. */
  shown: unknown
}
type Take = (newer: NewerBody) => void

/** A desk may show the same document twice. */
const editors = new Map<string, Set<Take>>()

export function takeNewerBodies(documentId: string, take: Take): () => void {
  const open = editors.get(documentId) ?? new Set()
  editors.set(documentId, open.add(take))
  return () => {
    open.delete(take)
    if (!open.size && editors.get(documentId) === open) editors.delete(documentId)
  }
}

/** Null for an editor of a live document, which hears of every change by itself. */
export function useNewerBodies(documentId: string, take: Take | null): void {
  const latest = useRef(take)
  latest.current = take
  const takes = take !== null
  useEffect(() => (takes ? takeNewerBodies(documentId, (newer) => latest.current?.(newer)) : undefined), [documentId, takes])
}

/** False when no open editor can. */
export function showNewerBody(documentId: string, newer: NewerBody): boolean {
  const open = editors.get(documentId)
  for (const take of open ?? []) take(newer)
  return open !== undefined
}
