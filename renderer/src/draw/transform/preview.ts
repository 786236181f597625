// What a dialog would make of the drawing, shown while it is open. It is no step and is not stored: closed in any way, the drawing is what
// it was.
import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import type { DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import type { DrawEditor } from '../core/editor.ts'

export interface ShownPreview {
  /** The drawing without it. */
  base: DrawDocV2
  /** Nothing shows the drawing as it is. */
  show: (made: DrawDocV2 | undefined) => void
}
export function useShownPreview(editor: DrawEditor): ShownPreview {
  const [base, setBase] = useState(() => editor.doc())
  const real = useRef(base)
  const shown = useRef(base)
  const show = useCallback(
    (made: DrawDocV2 = real.current) => {
      shown.current = made
      if (editor.doc() !== made) editor.set({ doc: made })
    },
    [editor],
  )
  useLayoutEffect(() => {
    // Whatever else comes, such as another person's change, is the drawing from then on.
    const leave = editor.store.subscribe(({ doc }) => {
      if (doc === shown.current) return
      shown.current = doc
      real.current = doc
      setBase(doc)
    })
    return () => {
      leave()
      if (editor.doc() === shown.current && shown.current !== real.current) editor.set({ doc: real.current })
    }
  }, [editor])
  return { base, show }
}
