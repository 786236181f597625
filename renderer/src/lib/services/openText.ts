// The written document that is open for editing, as far as others may add to it or lead to a passage of it.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export interface OpenText {
  documentId: string
  /** Puts Markdown where the caret is; absent where nothing may be changed. */
  insert?: (markdown: string) => void
  /** Marks what a claim rests on, or else the passage, and brings it into view; false when neither is there. */
  reveal(passage: string, claim?: string): boolean
}
export const useOpenTextStore = createWindowStore<{ open: OpenText | null }>(() => ({ open: null }))

/** The answer takes the offer back. */
export function offerOpenText(open: OpenText): () => void {
  useOpenTextStore.setState({ open })
  return () => {
    if (useOpenTextStore.getState().open === open) useOpenTextStore.setState({ open: null })
  }
}

const PATIENCE_MS = 6000
const SETTLE_MS = 250
/** Waits for a document that was just asked for. */
export function revealInDocument(documentId: string, passage: string, claim = ''): void {
  if (!passage.trim() && !claim) return
  const show = () => {
    const { open } = useOpenTextStore.getState()
    if (open?.documentId !== documentId) return false
    // A document that opens first goes to where it was left.
    setTimeout(() => open.reveal(passage, claim), SETTLE_MS)
    return true
  }
  if (show()) return
  const stop = () => {
    clearTimeout(timer)
    unsubscribe()
  }
  const unsubscribe = useOpenTextStore.subscribe(() => show() && stop())
  const timer = setTimeout(stop, PATIENCE_MS)
}
