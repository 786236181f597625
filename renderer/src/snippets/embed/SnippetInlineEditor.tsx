// The text of a saved piece, changed where it is shown.
import { Editor, type JSONContent } from '@tiptap/core'
import { Selection, TextSelection } from '@tiptap/pm/state'
import { EditorContent } from '@tiptap/react'
import { type KeyboardEvent, useCallback, useEffect, useState } from 'react'
import type { DocNode } from '../../../../shared/interchange/forms.ts'
import { plainTextOfNodes } from '../../../../shared/interchange/nodes.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { type DocTree, prepareTree, restoreTree } from '../../lib/richText/body.ts'
import { buildDocEditorExtensions } from '../../lib/richText/extensions.ts'
import { readOfficeMarkup } from '../../lib/richText/officeMarkup.ts'
import richText from '../../lib/richText/richText.module.css'
import { sanitizeHtml } from '../../lib/services/sanitizeHtml.ts'
import styles from './embed.module.css'

interface SnippetInlineEditorProps {
  content: readonly DocNode[]
  busy: boolean
  onCommit: (content: DocNode[], text: string) => void
  onCancel: () => void
  /** Gives what stands there at that moment. */
  onReady: (read: () => DocNode[]) => void
  onWrite: (content: DocNode[]) => void
}

export default function SnippetInlineEditor({ content, busy, onCommit, onCancel, onReady, onWrite }: SnippetInlineEditorProps) {
  const [editor] = useState(
    () =>
      new Editor({
        extensions: buildDocEditorExtensions({ placeholder: 'Write something…' }),
        editorProps: {
          attributes: { class: richText.text ?? '', 'aria-label': 'Snippet text', role: 'textbox', 'aria-multiline': 'true' },
          transformPastedHTML: (html) => readOfficeMarkup(sanitizeHtml(html), false),
        },
        onBeforeCreate({ editor: own }) {
          own.options.content = prepareTree({ type: 'doc', content: structuredClone(content) as JSONContent[] }, own.schema)
        },
      }),
  )
  const read = useCallback(() => (restoreTree(editor.getJSON() as DocTree).content ?? []) as DocNode[], [editor])
  useEffect(() => {
    editor.commands.focus('end')
    onReady(read)
    const onUpdate = () => onWrite(read())
    editor.on('update', onUpdate)
    return () => {
      editor.off('update', onUpdate)
      editor.destroy()
    }
  }, [editor, onReady, onWrite, read])
  const commit = () => {
    const now = read()
    if (!busy && now.length) onCommit(now, plainTextOfNodes(now))
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // The browser would go to the ends of the text around it.
    if ((event.ctrlKey || event.metaKey) && (event.key === 'Home' || event.key === 'End')) {
      event.preventDefault()
      event.stopPropagation()
      const { doc, selection, tr } = editor.state
      const edge = event.key === 'Home' ? Selection.atStart(doc) : Selection.atEnd(doc)
      const next = event.shiftKey ? TextSelection.between(selection.$anchor, edge.$head) : edge
      editor.view.dispatch(tr.setSelection(next).scrollIntoView())
      return
    }
    const isCommit = event.key === 'Enter' && (event.ctrlKey || event.metaKey)
    if (!isCommit && event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    if (isCommit) commit()
    else onCancel()
  }
  return (
    <div onKeyDownCapture={onKeyDown}>
      {/* A pressed picture leaves the focus to the text around. */}
      <EditorContent editor={editor} className={styles.field} onClick={() => editor.view.hasFocus() || editor.view.focus()} />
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
