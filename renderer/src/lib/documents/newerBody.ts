// An open editor that can take in what somebody else wrote says so here. Any other one begins anew with the newer body.
import { useEffect, useRef } from 'react'

export interface NewerBody {
  body: unknown
  /** What the editor held when it was made. More may have been typed since. */
  shown: unknown
  /** A step of the user's own, made beside the text: its undo takes it back first. */
  own?: boolean
}
type Take = (newer: NewerBody) => void

/** A desk may show the same document twice. */
const editors = new Map<string, Set<Take>>()
const awaited = new Set<string>()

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

/** What is written next in an open document was asked for by its user. */
export function awaitOwnBody(documentId: string): void {
  if (editors.has(documentId)) awaited.add(documentId)
}
export const forgetOwnBody = (documentId: string): void => void awaited.delete(documentId)

/** False when no open editor can. */
export function showNewerBody(documentId: string, newer: NewerBody): boolean {
  const open = editors.get(documentId)
  const own = awaited.delete(documentId)
  for (const take of open ?? []) take({ ...newer, own })
  return open !== undefined
}
