// A text that several people write in, with the comments they share.
import type { Editor } from '@tiptap/core'
import { useEffect, useMemo, useState } from 'react'
import type { LiveDocMeta } from '../../../../shared/service/liveDocuments.ts'
import type { DocumentActions } from '../../lib/documents/actions.ts'
import { hearCaret } from '../../lib/richText/heardCaret.ts'
import { type LiveDocument, liveCarets, liveText } from '../../liveDocuments/index.ts'
import { DocEditor } from '../DocEditor.tsx'
import { useSharedComments } from './useSharedComments.ts'

interface LiveWrittenDocumentProps {
  live: LiveDocument
  meta: LiveDocMeta
  /** Where it is a document of one's own too. */
  documentOps?: DocumentActions | undefined
}

const nothing = () => {}

export default function LiveWrittenDocument({ live, meta, documentOps }: LiveWrittenDocumentProps) {
  const [editor, setEditor] = useState<Editor | null>(null)
  const shared = useMemo(() => [liveText(live.doc), liveCarets(live.connection.awareness, live.user)], [live])
  const editing = useMemo(() => live.editing, [live])
  const commenting = useSharedComments(meta, editor)
  useEffect(() => {
    if (!editor) return
    // The browser tells of a moved caret a moment later; words that come in between would put it back.
    live.beforeFrame = () => {
      if (!editor.isDestroyed) hearCaret(editor.view)
    }
    return () => {
      live.beforeFrame = null
    }
  }, [live, editor])
  return (
    <DocEditor
      documentId={meta.id}
      body={null}
      title={meta.title}
      onChange={nothing}
      documentOps={documentOps}
      readOnly={meta.role === 'viewer'}
      live={editing}
      shared={shared}
      commenting={commenting}
      onEditorReady={setEditor}
    />
  )
}
