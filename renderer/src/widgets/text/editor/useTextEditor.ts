// A rich-text editor that keeps its widget up to date: typed text is saved by the draft, text from elsewhere comes in without being written back.
import { Editor } from '@tiptap/core'
import { redoDepth, undoDepth } from '@tiptap/pm/history'
import type { EditorState } from '@tiptap/pm/state'
import { useEffect, useRef, useState } from 'react'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { openMentionAddress } from '../../../lib/mentions/openMention.ts'
import type { DocTree } from '../../../lib/richText/body.ts'
import { buildDocEditorExtensions, type RichTextOptions } from '../../../lib/richText/extensions.ts'
import { readOfficeMarkup } from '../../../lib/richText/officeMarkup.ts'
import richText from '../../../lib/richText/richText.module.css'
import { openAddress } from '../../../lib/services/openAddress.ts'
import { sanitizeHtml } from '../../../lib/services/sanitizeHtml.ts'
import { isUndoAround } from '../../../lib/undo/untouched.ts'
import type { WidgetDraft } from '../../kit/draft.ts'
import { focusFresh } from '../../kit/focusFresh.ts'
import { useWidgetDraft } from '../../kit/useDraft.ts'
import { fillEditor } from './fillEditor.ts'
import { isDeskDrop, noteEntered, takePastedFiles } from './insertIntoEditor.ts'
import { LiveSnippet } from './liveSnippet.tsx'

/** The editor marks the undo keys as its own, also where nothing was done in it. What was pasted or ticked is done, though never typed. */
const isLeftToDesk = (state: EditorState, event: KeyboardEvent) => isUndoAround(event) && undoDepth(state) + redoDepth(state) === 0

export interface TextForm {
  /** What the editor shows for stored content. */
  read(editor: Editor, content: string): DocTree
  /** Null: not worth saving. */
  write(editor: Editor, before: string): string | null
  merge?(editor: Editor, base: string, mine: string, theirs: string): string
  /** For a step that is taken back; `merge` unless given. */
  mergeStep?(editor: Editor, from: string, to: string, now: string): string
  delay?: number
}

export interface TextEditorOptions extends RichTextOptions {
  editable: boolean
  label: string
  /** Gets every key first; true when it was for somebody else than the editor. */
  onKey?: (event: KeyboardEvent) => boolean
}

export function useTextEditor(
  widget: Pick<Widget, 'id' | 'content' | 'createdAt'>,
  form: TextForm,
  { editable, label, onKey, ...options }: TextEditorOptions,
): { editor: Editor; draft: WidgetDraft<string> } {
  const current = useRef<Editor | null>(null)
  const keys = useRef(onKey)
  keys.current = onKey
  const extensions = () => buildDocEditorExtensions({ interactive: editable, ...options, more: [LiveSnippet, ...(options.more ?? [])] })
  const mergeBy = (merge: TextForm['merge']) => {
    if (!merge) return undefined
    return (...texts: [string, string, string]) => {
      if (current.current?.schema) return merge(current.current, ...texts)
      // A step can be taken back when the widget is no longer shown. The editor has ended by then, and knows no text any more.
      const other = new Editor({ element: null, extensions: extensions() })
      const merged = merge(other, ...texts)
      other.destroy()
      return merged
    }
  }
  const draft = useWidgetDraft<string>(widget, {
    read: (content) => content,
    write: (before) => (current.current ? form.write(current.current, before) : null),
    merge: mergeBy(form.merge),
    mergeStep: mergeBy(form.mergeStep),
    delay: form.delay,
    hasSteps: true,
  })
  // Made and ended here: the library's own hook gives up an editor that a busy window draws late, and goes on with an empty one.
  const [editor] = useState(() => {
    const made = new Editor({
      // `TextArea` gives it its place.
      element: null,
      extensions: extensions(),
      editable,
      editorProps: {
        attributes: { class: richText.text ?? '', 'aria-label': label, role: 'textbox', 'aria-multiline': 'true' },
        handleKeyDown: (_view, event) => keys.current?.(event) ?? false,
        // Parsed as it came, foreign markup would load its pictures and ask to run its handlers.
        transformPastedHTML: (html) => readOfficeMarkup(sanitizeHtml(html), false),
        handlePaste: (_view, event) => takePastedFiles(current.current, event.clipboardData),
        handleDOMEvents: {
          keydown: ({ state }, event) => isLeftToDesk(state, event),
          drop: (_view, event) => isDeskDrop(event.dataTransfer),
          click(_view, event) {
            const link = event.target instanceof Element ? event.target.closest('a') : null
            if (!link) return false
            // Following it would replace the whole window.
            event.preventDefault()
            const address = link.getAttribute('href') ?? ''
            if ((event.ctrlKey || event.metaKey) && /^(?:https?|mailto):/i.test(address)) void openAddress(address)
            return openMentionAddress(address)
          },
        },
      },
      onBeforeCreate({ editor: own }) {
        own.options.content = form.read(own, draft.value)
      },
      onFocus: ({ editor: own }) => noteEntered(own),
      // The next visit is another step of the desk, and begins from what is stored.
      onBlur: () => void draft.flush(),
      // The line that the editor adds to write on below a list or picture is nobody's change.
      onUpdate: ({ transaction }) => transaction.docChanged && draft.touch(),
    })
    current.current = made
    return made
  })
  // After the draft's own end, which still reads what stands in the editor.
  useEffect(() => () => editor.destroy(), [editor])
  useEffect(
    () =>
      draft.watch(() => {
        if (!editor.isDestroyed) fillEditor(editor, form.read(editor, draft.value))
      }),
    [draft, editor, form],
  )
  useEffect(() => {
    if (editor.isEditable !== editable) editor.setEditable(editable, false)
  }, [editor, editable])
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when it is put on the desk
  useEffect(() => {
    if (editable && editor.isEmpty) focusFresh(widget, editor.view.dom)
  }, [])
  return { editor, draft }
}
