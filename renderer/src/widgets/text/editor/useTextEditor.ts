// A rich-text editor that keeps its widget up to date: typed text is saved by the draft, text from elsewhere comes in without being written back.
import type { Content, Editor } from '@tiptap/core'
import { type UseEditorOptions, useEditor } from '@tiptap/react'
import { useEffect, useRef, useState } from 'react'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { openMentionAddress } from '../../../lib/mentions/openMention.ts'
import { buildDocEditorExtensions, type RichTextOptions } from '../../../lib/richText/extensions.ts'
import richText from '../../../lib/richText/richText.module.css'
import { sanitizeHtml } from '../../../lib/services/sanitizeHtml.ts'
import type { WidgetDraft } from '../../kit/draft.ts'
import { useWidgetDraft } from '../../kit/useDraft.ts'
import { isDeskDrop, takeOfferedFiles, takePastedFiles } from './insertIntoEditor.ts'

export interface TextForm {
  /** What the editor shows for stored content. */
  read(editor: Editor, content: string): Content
  /** Null: not worth saving. */
  write(editor: Editor, before: string): string | null
  merge?(base: string, mine: string, theirs: string): string
  delay?: number
}

export interface TextEditorOptions extends RichTextOptions {
  editable: boolean
  label: string
  /** Gets every key first; true when it was for somebody else than the editor. */
  onKey?: (event: KeyboardEvent) => boolean
}

export function useTextEditor(
  widget: Pick<Widget, 'id' | 'content'>,
  form: TextForm,
  { editable, label, onKey, ...options }: TextEditorOptions,
): { editor: Editor; draft: WidgetDraft<string> } {
  const current = useRef<Editor | null>(null)
  const keys = useRef(onKey)
  keys.current = onKey
  const draft = useWidgetDraft<string>(widget, {
    read: (content) => content,
    write: (before) => (current.current ? form.write(current.current, before) : null),
    merge: form.merge,
    delay: form.delay,
  })
  // The same object at each drawing: the editor would take new ones over every time.
  const [setUp] = useState<UseEditorOptions>(() => ({
    extensions: buildDocEditorExtensions({ interactive: editable, ...options }),
    editable,
    shouldRerenderOnTransaction: false,
    editorProps: {
      attributes: { class: richText.text ?? '', 'aria-label': label, role: 'textbox', 'aria-multiline': 'true' },
      handleKeyDown: (_view, event) => keys.current?.(event) ?? false,
      // Parsed as it came, foreign markup would load its pictures and ask to run its handlers.
      transformPastedHTML: sanitizeHtml,
      handlePaste: (_view, event) => takePastedFiles(current.current, event.clipboardData),
      handleDOMEvents: {
        drop: (_view, event) => isDeskDrop(event.dataTransfer),
        click(_view, event) {
          const link = event.target instanceof Element ? event.target.closest('a') : null
          if (!link) return false
          // Following it would replace the whole window.
          event.preventDefault()
          return openMentionAddress(link.getAttribute('href') ?? '')
        },
      },
    },
    onBeforeCreate({ editor: made }) {
      current.current = made
    },
    onCreate({ editor: made }) {
      current.current = made
    },
    onUpdate: () => draft.touch(),
  }))
  const editor = useEditor(setUp) as Editor
  const isFilled = useRef(false)
  if (!isFilled.current) {
    isFilled.current = true
    fill(editor, form.read(editor, draft.value))
  }
  useEffect(
    () =>
      draft.watch(() => {
        if (!editor.isDestroyed) fill(editor, form.read(editor, draft.value))
      }),
    [draft, editor, form],
  )
  useEffect(() => takeOfferedFiles(editor), [editor])
  useEffect(() => {
    if (editor.isEditable !== editable) editor.setEditable(editable, false)
  }, [editor, editable])
  return { editor, draft }
}

/** Replaces the text without a step to undo, and leaves the caret about where it was. */
function fill(editor: Editor, content: Content) {
  const { from, to } = editor.state.selection
  editor
    .chain()
    .setMeta('addToHistory', false)
    .setContent(content, { emitUpdate: false })
    .command(({ tr, commands }) => {
      const end = tr.doc.content.size
      return !editor.isFocused || commands.setTextSelection({ from: Math.min(from, end), to: Math.min(to, end) })
    })
    .run()
}
