// The line that adds to a list. A pasted list becomes one task a line.
import { CELLS_TYPE } from '../../../../shared/interchange/cells/block.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { shownText } from '../../lib/pastePayload/plainText.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import styles from './TaskRows.module.css'
import { parseTaskLines, type TaskLine } from './taskLines.ts'

export interface AddTaskProps {
  placeholder: string
  /** Of which list: a line that was begun is there again when one comes back. */
  listId: string
  /** False: it could not be added, and the words come back. */
  onAdd: (title: string) => unknown
  onAddLines?: (lines: TaskLine[]) => unknown
}

export function AddTask({ placeholder, listId, onAdd, onAddLines }: AddTaskProps) {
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
          const pasted = event.clipboardData.getData('text/plain')
          const lines = onAddLines && parseTaskLines(pasted)
          if (!lines) return
          event.preventDefault()
          const cells = event.clipboardData.getData(CELLS_TYPE)
          if (cells) void shownText(pasted, cells).then((text) => onAddLines(parseTaskLines(text) ?? lines))
          else void onAddLines(lines)
        }}
      />
    </label>
  )
}
