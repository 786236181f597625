// The written document that is open for editing, as far as others may add to it.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

interface OpenTextStore {
  /** Puts Markdown where the caret is; null while no document is open. */
  insert: ((markdown: string) => void) | null
}
export const useOpenTextStore = createWindowStore<OpenTextStore>(() => ({ insert: null }))

/** The answer takes the offer back. */
export function offerTextInsertion(insert: (markdown: string) => void): () => void {
  useOpenTextStore.setState({ insert })
  return () => {
    if (useOpenTextStore.getState().insert === insert) useOpenTextStore.setState({ insert: null })
  }
}
