// The field in which a message is written: text with mentions. Enter sends.
import { Editor, type JSONContent } from '@tiptap/core'
import { Placeholder } from '@tiptap/extensions'
import { StarterKit } from '@tiptap/starter-kit'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { MentionCandidate } from '../../lib/mentions/candidates.ts'
import { HeardCaret } from '../../lib/richText/heardCaret.ts'
import type { ComposerDocument } from '../store/chatState.ts'
import styles from './composer.module.css'
import { MentionPicker, type PickerKeys } from './MentionPicker.tsx'
import { MentionNode } from './mentionNode.ts'
import { serializeComposer } from './serialize.ts'

export interface MentionComposerProps {
  placeholder: string
  /** What it begins with. */
  initial: ComposerDocument | null
  hooks: {
    /** Keys of what the conversation refers to already. */
    current: ReadonlySet<string>
    conversationKey: string
    /** False when there is no room for another one. */
    onPick: (candidate: MentionCandidate) => boolean
  }
  onTextChange: (text: string, tree: ComposerDocument) => void
  onSubmit: () => void
  onReady: (editor: Editor | null) => void
  onFiles: (files: readonly File[]) => void
}

const REACH = 120
interface Query {
  from: number
  to: number
  text: string
  at: { left: number; top: number; bottom: number }
}

/** The "@" at the caret and what was typed behind it. */
function findQuery(editor: Editor): Query | null {
  const { selection, doc } = editor.state
  if (!selection.empty || !editor.isFocused) return null
  const { $from, from } = selection
  const start = Math.max($from.start(), from - REACH)
  const before = doc.textBetween(start, from, '\n', '\ufffc')
  const at = before.lastIndexOf('@')
  if (at < 0 || (at > 0 ? !/\s/.test(before[at - 1] ?? '') : start > $from.start())) return null
  const text = before.slice(at + 1)
  if (/[\n\ufffc]/.test(text) || text.startsWith(' ')) return null
  const position = start + at
  const { left, top, bottom } = editor.view.coordsAtPos(position)
  return { from: position, to: from, text, at: { left, top, bottom } }
}

export default function MentionComposer(props: MentionComposerProps) {
  const { placeholder, initial, hooks } = props
  const latest = useRef(props)
  latest.current = props
  const [query, setQuery] = useState<Query | null>(null)
  const dismissed = useRef(-1)
  const keys = useRef<PickerKeys>(null)
  const open = useRef(false)
  open.current = query !== null

  const look = (editor: Editor) => {
    const next = findQuery(editor)
    if (!next) dismissed.current = -1
    setQuery(next && next.from === dismissed.current ? null : next)
  }
  // Made and ended here: the library's own hook gives up an editor that a busy window draws late.
  const [editor] = useState(
    () =>
      new Editor({
        element: null,
        extensions: [
          StarterKit.configure({
            heading: false,
            bulletList: false,
            orderedList: false,
            listItem: false,
            listKeymap: false,
            blockquote: false,
            codeBlock: false,
            horizontalRule: false,
            link: false,
          }),
          MentionNode,
          HeardCaret,
          Placeholder.configure({ placeholder: () => latest.current.placeholder, showOnlyWhenEditable: false }),
        ],
        content: initial as JSONContent | null,
        // What is sent is plain text: signs that became a look would be missing from it.
        enableInputRules: false,
        enablePasteRules: false,
        editorProps: {
          attributes: { role: 'textbox', 'aria-multiline': 'true', 'aria-label': 'Message', 'data-testid': 'assistant-input' },
          handleKeyDown(_view, event) {
            // While a word is being composed, Enter belongs to it.
            if (event.isComposing || event.keyCode === 229) return false
            if (open.current && event.key === 'Escape') {
              dismissed.current = findQuery(editor)?.from ?? -1
              setQuery(null)
              event.stopPropagation()
              return true
            }
            if (open.current && keys.current?.onKey(event.key)) return true
            if (event.key !== 'Enter' || (event.shiftKey && !event.metaKey && !event.ctrlKey)) return false
            latest.current.onSubmit()
            return true
          },
          handlePaste: (_view, event) => take(event.clipboardData),
          handleDrop: (_view, event) => take(event.dataTransfer),
        },
        onUpdate({ editor: own }) {
          const tree = own.getJSON() as ComposerDocument
          latest.current.onTextChange(serializeComposer(tree).text, tree)
          look(own)
        },
        onSelectionUpdate: ({ editor: own }) => look(own),
        onBlur: () => setQuery(null),
      }),
  )

  function take(data: DataTransfer | null): boolean {
    const files = [...(data?.files ?? [])]
    if (files.length) latest.current.onFiles(files)
    return files.length > 0
  }

  const place = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (!place.current) return
    editor.mount(place.current)
    latest.current.onReady(editor)
    return () => {
      latest.current.onReady(null)
      editor.unmount()
    }
  }, [editor])
  useEffect(() => () => editor.destroy(), [editor])
  // The placeholder is drawn with the editor's state.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new text asks for a new drawing
  useEffect(() => {
    if (!editor.isDestroyed) editor.view.dispatch(editor.state.tr.setMeta('placeholder', true))
  }, [editor, placeholder])

  const choose = (candidate: MentionCandidate) => {
    if (!query) return
    if (candidate.kind !== 'capture' && !hooks.onPick(candidate)) return
    const { kind, id, title, icon, taskId } = candidate
    const attrs = { kind, id, title, icon, taskId: taskId || null, conversationKey: hooks.conversationKey }
    const follows = editor.state.doc.textBetween(query.to, Math.min(query.to + 1, editor.state.doc.content.size))
    editor
      .chain()
      .focus()
      .insertContentAt({ from: query.from, to: query.to }, [
        { type: 'mention', attrs },
        ...(follows === ' ' ? [] : [{ type: 'text', text: ' ' }]),
      ])
      .run()
    setQuery(null)
  }
  return (
    <>
      <div ref={place} className={styles.field} />
      {query && <MentionPicker query={query.text} at={query.at} taken={hooks.current} keys={keys} onChoose={choose} />}
    </>
  )
}
