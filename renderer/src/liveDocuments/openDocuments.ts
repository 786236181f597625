// Which live documents this window has open: they send their own edits. A window takes part in each of them once.
const open = new Map<string, number>()
const inBackground = new Map<string, () => void>()

export const isDocumentOpen = (docId: string): boolean => open.has(docId)

export function noteOpen(docId: string): () => void {
  inBackground.get(docId)?.()
  open.set(docId, (open.get(docId) ?? 0) + 1)
  return () => {
    const count = (open.get(docId) ?? 1) - 1
    if (count) open.set(docId, count)
    else open.delete(docId)
  }
}

/** What follows a document without showing it ends as soon as an editor opens the same one. */
export function giveWay(docId: string, end: () => void): () => void {
  inBackground.set(docId, end)
  return () => void (inBackground.get(docId) === end && inBackground.delete(docId))
}
