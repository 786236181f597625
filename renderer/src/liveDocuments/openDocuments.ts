// Which live documents this window has open: they send their own edits.
const open = new Map<string, number>()

export const isDocumentOpen = (docId: string): boolean => open.has(docId)

export function noteOpen(docId: string): () => void {
  open.set(docId, (open.get(docId) ?? 0) + 1)
  return () => {
    const count = (open.get(docId) ?? 1) - 1
    if (count) open.set(docId, count)
    else open.delete(docId)
  }
}
