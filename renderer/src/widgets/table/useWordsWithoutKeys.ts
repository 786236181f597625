// An emoji panel, dictation and input methods write only where text is edited. A chosen cell takes their words as it takes letters.
import { type RefObject, useEffect, useRef, useState } from 'react'

/** Of the browser, which the library of types does not know yet. */
interface EditContext extends EventTarget {
  readonly text: string
  updateText(start: number, end: number, text: string): void
  updateSelection(start: number, end: number): void
  updateControlBounds(bounds: DOMRect): void
  updateSelectionBounds(bounds: DOMRect): void
}
const { EditContext } = globalThis as { EditContext?: new () => EditContext }

/** What an input method is still at work on, for the chosen cell, where it opens its list. */
export function useWordsWithoutKeys(
  grid: RefObject<HTMLElement | null>,
  cell: RefObject<Element | null>,
  editable: boolean,
  write: (words: string) => void,
) {
  const [composed, setComposed] = useState('')
  const latest = useRef(write)
  latest.current = write
  useEffect(() => {
    const own = grid.current as (HTMLElement & { editContext?: EditContext | null }) | null
    if (!own || !editable || !EditContext) return
    const context = new EditContext()
    let isComposing = false
    const take = () => {
      const { text } = context
      context.updateText(0, text.length, '')
      context.updateSelection(0, 0)
      setComposed('')
      if (text && document.activeElement === own) latest.current(text)
    }
    context.addEventListener('textupdate', () => (isComposing ? setComposed(context.text) : take()))
    context.addEventListener('compositionstart', () => {
      isComposing = true
      const place = (cell.current ?? own).getBoundingClientRect()
      context.updateControlBounds(place)
      context.updateSelectionBounds(place)
    })
    context.addEventListener('compositionend', () => {
      isComposing = false
      take()
    })
    own.editContext = context
    return () => {
      own.editContext = null
    }
  }, [grid, cell, editable])
  return composed
}
