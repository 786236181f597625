// Sliders and colour pickers report all the way: what comes while one press lasts is one step of undo.
import { type KeyboardEvent, useMemo, useRef } from 'react'
import type { DrawEditor } from '../core/editor.ts'

/** `whole` goes around the controls, `change` around what they change. */
export function useOnePress(editor: DrawEditor) {
  const press = useRef<object>({})
  return useMemo(() => {
    const begin = () => {
      press.current = {}
    }
    const onKeyDownCapture = (event: KeyboardEvent) => {
      // A word that is typed is one change, however many keys it takes.
      if (!event.repeat && !(event.target as Element).matches('input[type=text]')) begin()
    }
    return {
      whole: { onPointerDownCapture: begin, onFocusCapture: begin, onKeyDownCapture },
      change: (change: () => void) => editor.history.together(press.current, change),
    }
  }, [editor])
}
