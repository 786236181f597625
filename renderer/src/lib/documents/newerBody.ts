// An open editor that can take in what somebody else wrote says so here. Any other one begins anew with the newer body.
import { createContext, useContext, useEffect, useRef } from 'react'

export interface NewerBody {
  body: unknown
  /** What the editor held when it was made. More may have been typed since. */
  shown: unknown
  /** A step of the user's own, made beside the text: its undo takes it back first. */
  own?: boolean
}
type Take = (newer: NewerBody) => void

/**
 * Whatever opens an editor and saves its text, where a screen may show the same document twice. Each editor hears only from its own: told by
 * the other one, it would take in once more what was typed in it.
 */
export const DocumentHost = createContext('')

const editors = new Map<string, Set<{ host: string; take: Take }>>()
const awaited = new Set<string>()

/** Null for an editor of a live document, which hears of every change by itself. */
export function useNewerBodies(documentId: string, take: Take | null): void {
  const latest = useRef(take)
  latest.current = take
  const host = useContext(DocumentHost)
  const takes = take !== null
  useEffect(() => {
    if (!takes) return
    const open = editors.get(documentId) ?? new Set()
    const editor = { host, take: (newer: NewerBody) => latest.current?.(newer) }
    editors.set(documentId, open.add(editor))
    return () => {
      open.delete(editor)
      if (!open.size && editors.get(documentId) === open) editors.delete(documentId)
    }
  }, [documentId, host, takes])
}

/** What is written next in an open document was asked for by its user. */
export function awaitOwnBody(documentId: string): void {
  if (editors.has(documentId)) awaited.add(documentId)
}
export const forgetOwnBody = (documentId: string): void => void awaited.delete(documentId)

/** False when the host has no open editor that can. */
export function showNewerBody(documentId: string, newer: NewerBody, host = ''): boolean {
  const own = awaited.delete(documentId)
  const open = [...(editors.get(documentId) ?? [])].filter((editor) => editor.host === host)
  for (const { take } of open) take({ ...newer, own })
  return open.length > 0
}
