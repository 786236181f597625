// A stored document in its editor, with its comments.
import type { Editor } from '@tiptap/core'
import { useState } from 'react'
import type { DocumentEditorProps } from '../lib/documents/editors.tsx'
import { useDocComments } from './comments/useDocComments.ts'
import { DocEditor } from './DocEditor.tsx'

export default function WrittenDocument(props: DocumentEditorProps) {
  const [editor, setEditor] = useState<Editor | null>(null)
  const commenting = useDocComments(props.documentId, editor)
  return <DocEditor {...props} commenting={commenting} onEditorReady={setEditor} />
}
