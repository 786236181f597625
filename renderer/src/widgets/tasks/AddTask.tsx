// The line that adds to a list. A pasted list becomes one task a line.
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { inputOf, isDrawnCopy } from '../../lib/pastePayload/clipboardForms.ts'
import { shownText } from '../../lib/pastePayload/plainText.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import styles from './TaskRows.module.css'
import { parseTaskLines, type TaskLine } from './taskLines.ts'

const NO_PICTURES = 'Tasks are words, and a picture or file was copied. Paste it on the desk instead.'

export interface AddTaskProps {
  placeholder: string
  /** What is typed into the widget goes here. The details of an open task, which stand above, have fields too. */
  isMain?: boolean
  /** Of which list: a line that was begun is there again when one comes back. */
  listId: string
  /** False: it could not be added, and the words come back. */
  onAdd: (title: string) => unknown
  onAddLines?: (lines: TaskLine[]) => unknown
}

export function AddTask({ placeholder, isMain = false, listId, onAdd, onAddLines }: AddTaskProps) {
  const [text, setText] = useKeptWords(`new task ${listId}`, '')
  const add = async () => {
    const title = text.trim()
    if (!title) return
    setText('')
    if ((await onAdd(title)) === false) setText((newer) => newer || title)
  }
  return (
    <label className={styles.add}>
      <SymbolIcon name="add" size={16} />
      <input
        value={text}
        placeholder={placeholder}
        aria-label={placeholder}
        data-primary-input={isMain || undefined}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={(event) => {
          // An empty field has nothing of its own to take back: the key means the tasks just added.
          if (!text && (event.ctrlKey || event.metaKey) && !event.altKey && event.key.toLowerCase() === 'z') {
            event.preventDefault()
            event.stopPropagation()
            const { undo, redo } = useUndoStore.getState()
            return void (event.shiftKey ? redo() : undo())
          }
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
          event.preventDefault()
          void add()
        }}
        onPaste={(event) => {
          const pasted = inputOf(event.clipboardData)
          if (!pasted.text && (pasted.pictures.length || isDrawnCopy(pasted.own))) showNotice({ text: NO_PICTURES, icon: 'info' }, 8000)
          const lines = onAddLines && parseTaskLines(pasted.text)
          if (!lines) return
          event.preventDefault()
          // What comes from here may show less, or something else, than its plain text, which has no ticks.
          const hasTicks = pasted.html.includes('data-type="taskItem"')
          if (pasted.own?.cells || pasted.own?.widgets || hasTicks)
            void shownText(pasted).then((text) => onAddLines(parseTaskLines(text) ?? lines))
          else void onAddLines(lines)
        }}
      />
    </label>
  )
}
