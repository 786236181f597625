// A press beside a field may choose another thing before the field is left. What was typed is of the one that was chosen until then.
import { useEffect, useRef } from 'react'

/** `keep` takes what is typed, and `showStored` puts back what is there. Answers what the field needs for it. */
export function useTypedFigure(keep: () => void, showStored: () => void) {
  const field = useRef<HTMLInputElement>(null)
  const newest = useRef({ keep, showStored })
  newest.current = { keep, showStored }
  /** By a press: the blur that follows may come before the field has heard of it. */
  const isKept = useRef(false)
  useEffect(() => {
    const onPress = ({ target }: PointerEvent) => {
      if (!field.current || field.current !== document.activeElement || target === field.current || isKept.current) return
      // What is marked in a text stays so until the field is left, and larger words would move from under the press.
      if (target instanceof Element && target.closest('textarea, [contenteditable="true"], [data-words]')) return
      newest.current.keep()
      newest.current.showStored()
      isKept.current = true
    }
    addEventListener('pointerdown', onPress, true)
    return () => removeEventListener('pointerdown', onPress, true)
  }, [])
  return {
    ref: field,
    onInput: () => {
      isKept.current = false
    },
    onBlur: () => {
      if (!isKept.current) newest.current.keep()
      isKept.current = false
    },
  }
}
