// The page's clipboard events, while the focus is on the canvas of a drawing or on a button around it.
import { type RefObject, useEffect } from 'react'
import { inputOf } from '../../lib/pastePayload/clipboardForms.ts'
import { followClipboard } from '../../lib/pastePayload/followClipboard.ts'
import { FILES_OFFERED, filesOfEvent } from '../../lib/services/pastedFiles.ts'
import { hasWords } from '../../lib/widgetFrame/bodyHelpers.ts'
import type { DrawEditor } from '../core/editor.ts'
import { AROUND } from '../shell/cycleFocus.ts'
import { copyDrawingSelection, cutDrawingSelection, pasteIntoDrawing } from './clipboard.ts'

const READY_MS = 1500

export function useDrawClipboard(root: RefObject<HTMLElement | null>, editor: DrawEditor): void {
  useEffect(() => {
    const own = root.current
    if (!own) return
    const isHere = (at: EventTarget | null = document.activeElement) =>
      at instanceof Element && at.matches('[data-draw-canvas]') && own.contains(at)
    /** All other keys pressed there mean the drawing too, unless somebody writes or has marked words. */
    const isAround = () => {
      const at = document.activeElement
      return !!at?.closest(AROUND) && own.contains(at) && !hasWords(at) && !getSelection()?.toString()
    }
    const take = (run: (data: DataTransfer) => unknown) => (event: ClipboardEvent) => {
      if (event.defaultPrevented || !(isHere() || isAround()) || !event.clipboardData) return
      // Without an answer of ours the browser would empty what was copied before.
      if (event.type !== 'paste' && !editor.get().selection.length) return
      event.preventDefault()
      event.stopPropagation()
      run(event.clipboardData)
    }
    const onCopy = take((data) => copyDrawingSelection(editor, data))
    const onCut = take((data) => cutDrawingSelection(editor, data))
    // Read at once: the browser empties it when the event is over.
    const onPaste = take((data) => pasteIntoDrawing(editor, 'paste', inputOf(data)))
    const onFiles = (event: Event) => {
      const files = filesOfEvent(event)
      const place = editor.viewport.visibleRect()
      if (!files || editor.get().readOnly || !isHere(event.target)) return
      event.preventDefault()
      event.stopPropagation()
      const corner = { x: (place?.x ?? 0) + (place?.w ?? 0) / 4, y: (place?.y ?? 0) + (place?.h ?? 0) / 4 }
      void import('../files/place.ts').then(({ placeFilesAt }) => placeFilesAt(editor, files, corner))
    }
    // What reads foreign content is at hand before the first paste, and after everything else.
    const soon = setTimeout(() => void import('./prepare.ts'), READY_MS)
    const endClipboard = followClipboard({ copy: onCopy, cut: onCut, paste: onPaste })
    own.addEventListener(FILES_OFFERED, onFiles)
    return () => {
      clearTimeout(soon)
      endClipboard()
      own.removeEventListener(FILES_OFFERED, onFiles)
    }
  }, [root, editor])
}
