// The text of a saved piece, changed where it is shown.
import { Editor, type JSONContent } from '@tiptap/core'
import { EditorContent } from '@tiptap/react'
import { type KeyboardEvent, useEffect, useState } from 'react'
import type { DocNode } from '../../../../shared/interchange/forms.ts'
import { plainTextOfNodes } from '../../../../shared/interchange/nodes.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { type DocTree, prepareTree, restoreTree } from '../../lib/richText/body.ts'
import { buildDocEditorExtensions } from '../../lib/richText/extensions.ts'
import richText from '../../lib/richText/richText.module.css'
import { sanitizeHtml } from '../../lib/services/sanitizeHtml.ts'
import styles from './embed.module.css'

interface SnippetInlineEditorProps {
  content: readonly DocNode[]
  busy: boolean
  onCommit: (content: DocNode[], text: string) => void
  onCancel: () => void
}

export default function SnippetInlineEditor({ content, busy, onCommit, onCancel }: SnippetInlineEditorProps) {
  const [editor] = useState(
    () =>
      new Editor({
        extensions: buildDocEditorExtensions({ placeholder: 'Write something…' }),
        editorProps: {
          attributes: { class: richText.text ?? '', 'aria-label': 'Snippet text', role: 'textbox', 'aria-multiline': 'true' },
          transformPastedHTML: sanitizeHtml,
        },
        onBeforeCreate({ editor: own }) {
          own.options.content = prepareTree({ type: 'doc', content: structuredClone(content) as JSONContent[] }, own.schema)
        },
      }),
  )
  useEffect(() => {
    editor.commands.focus('end')
    return () => editor.destroy()
  }, [editor])
  const commit = () => {
    const { content: now = [] } = restoreTree(editor.getJSON() as DocTree)
    if (!busy && now.length) onCommit(now as DocNode[], plainTextOfNodes(now as DocNode[]))
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const isCommit = event.key === 'Enter' && (event.ctrlKey || event.metaKey)
    if (!isCommit && event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    if (isCommit) commit()
    else onCancel()
  }
  return (
    <div onKeyDownCapture={onKeyDown}>
      <EditorContent editor={editor} className={styles.field} />
      <footer className={styles.foot}>
        <Button small tone="primary" disabled={busy} onClick={commit}>
          {busy ? 'Saving…' : 'Save to snippet'}
        </Button>
        <Button small disabled={busy} onClick={onCancel}>
          Cancel
        </Button>
        <small>{api.platform === 'darwin' ? '⌘↩' : 'Ctrl+↩'} saves · Esc cancels</small>
      </footer>
    </div>
  )
}
