// A drawing that several people work on. The studio keeps its picture to itself: what others drew is shown whenever the hand rests.
import { useCallback, useEffect, useRef, useState } from 'react'
import { mergeBodies } from '../../../../shared/liveDocuments/mergeBodies.ts'
import type { LiveDocMeta } from '../../../../shared/service/liveDocuments.ts'
import { documentEditorOf } from '../../lib/documents/editors.tsx'
import type { LiveDocument } from '../../liveDocuments/index.ts'

type Body = Readonly<Record<string, unknown>>
/**
 * Restarted by each change, so a quick series of strokes becomes one write.
 */
const WRITE_AFTER_MS = 300
const REST_MS = 1500

export function DrawingTogether({ live, meta }: { live: LiveDocument; meta: LiveDocMeta }) {
  const Editor = documentEditorOf('draw')?.component
  const [shown, setShown] = useState(() => ({ body: live.body.body, turn: 0 }))
  // Kept in a ref because none of it is drawn. base is what the editor began from, read fetches a
  // change not yet written, and at is the time of the last change.
  const work = useRef({ base: shown.body, read: null as (() => Body) | null, isWriting: false, at: 0 })
  const timers = useRef<{ write?: ReturnType<typeof setTimeout>; show?: ReturnType<typeof setTimeout> }>({})

  const write = useCallback(() => {
    const now = work.current
    clearTimeout(timers.current.write)
    if (!now.read) return
    const mine = now.read()
    const { base } = now
    // Cleared first, so the same change is not written twice.
    now.read = null
    // Keeps the listener below from taking this write for somebody else's.
    now.isWriting = true
    // Beside what the others drew since this one was shown.
    live.body.change((shared) => mergeBodies(base, mine, shared))
    now.isWriting = false
    // Not the merged body: the editor has not been shown the others' part yet, so its next change
    // must be compared with its own.
    now.base = mine
  }, [live])
  useEffect(() => {
    const { current: own } = timers
    const show = () => {
      const now = work.current
      clearTimeout(own.show)
      // Last change at 10,000 and now 10,400 leaves 1,100 ms to wait. If the rest is over but a
      // change is still unwritten, it looks again after 300 ms.
      const left = now.at + REST_MS - Date.now()
      if (left > 0 || now.read) {
        own.show = setTimeout(show, Math.max(left, WRITE_AFTER_MS))
        return
      }
      now.base = live.body.body
      // The new turn is the editor's key and mounts it afresh with this body.
      setShown(({ turn }) => ({ body: live.body.body, turn: turn + 1 }))
    }
    const stop = live.body.onChange(() => !work.current.isWriting && show())
    return () => {
      // The listener goes first; the final write then saves what is still pending without starting
      // show again.
      stop()
      clearTimeout(own.show)
      write()
    }
  }, [live, write])
  const onChange = useCallback(
    (body: unknown) => {
      // Read when it is written, not at every stroke; a later change replaces an unread one.
      work.current.read = () => (typeof body === 'function' ? body() : body) as Body
      work.current.at = Date.now()
      clearTimeout(timers.current.write)
      timers.current.write = setTimeout(write, WRITE_AFTER_MS)
    },
    [write],
  )
  if (!Editor) return null
  const readOnly = meta.role === 'viewer'
  return <Editor key={shown.turn} documentId={meta.id} body={shown.body} title={meta.title} onChange={onChange} readOnly={readOnly} />
}
