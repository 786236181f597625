// An open editor that can take in what somebody else wrote says so here. Any other one begins anew with the newer body.
export interface NewerBody {
  body: unknown
  /** What the editor held when it was made. More may have been typed since. */
  shown: unknown
}
type Take = (newer: NewerBody) => void

const editors = new Map<string, Take>()

export function takeNewerBodies(documentId: string, take: Take): () => void {
  editors.set(documentId, take)
  return () => {
    if (editors.get(documentId) === take) editors.delete(documentId)
  }
}

/** False when no open editor can. */
export function showNewerBody(documentId: string, newer: NewerBody): boolean {
  const take = editors.get(documentId)
  take?.(newer)
  return take !== undefined
}
