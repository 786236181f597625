// The page's clipboard events for whoever has the focus. They are heard before anyone else: a desk around an editor pastes too, and
// the browser fires them where the caret was last, not where the focus is.

type Take = (event: ClipboardEvent) => void

/** The answer ends it. */
export function followClipboard({ copy, cut, paste }: { copy: Take; cut: Take; paste: Take }): () => void {
  addEventListener('copy', copy, true)
  addEventListener('cut', cut, true)
  addEventListener('paste', paste, true)
  return () => {
    removeEventListener('copy', copy, true)
    removeEventListener('cut', cut, true)
    removeEventListener('paste', paste, true)
  }
}
