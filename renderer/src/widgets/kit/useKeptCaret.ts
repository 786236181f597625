import { type RefObject, useLayoutEffect } from 'react'
import { movedCaret } from './GrowingText.tsx'

/** For a field whose value React sets: words that others write in it meanwhile leave the caret where it was, or the next letters would go astray. */
export function useKeptCaret(field: RefObject<HTMLInputElement | HTMLTextAreaElement | null>, value: string): void {
  const box = field.current
  const { selectionStart: start = null, selectionEnd: end = null, value: before = value } = box && document.activeElement === box ? box : {}
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caret as it was before this value
  useLayoutEffect(() => {
    if (box && start !== null && end !== null && before !== value)
      box.setSelectionRange(movedCaret(before, value, start), movedCaret(before, value, end))
  }, [value])
}
