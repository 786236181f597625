// The field of the active cell. It always has the focus, invisibly, so that the first key already belongs to it: accents and input
// methods need a field before they begin.
import { type KeyboardEvent, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { hearLeaving, isSearched } from '../../lib/kit/focusBack.ts'
import { join } from '../../lib/kit/join.ts'
import styles from './grid.module.css'
import type { Direction, LeavingKey } from './types.ts'

export interface CellEditorProps {
  fieldRef: RefObject<HTMLTextAreaElement | null>
  editing: boolean
  value: string
  place: { left: number; top: number; width: number; height: number }
  /** Over the frozen panes instead of below them. */
  above: boolean
  label: string
  readOnly: boolean
  commitOnArrow: boolean
  align: 'left' | 'center' | 'right'
  onEditValue: (text: string) => void
  /** A press into the text ends pointing at cells. */
  onCaret: (() => void) | undefined
  onFormulaArrow: ((direction: Direction, shift: boolean) => boolean) | undefined
  onCommitEdit: (direction: Direction | 'none', key?: LeavingKey) => void
  onCancelEdit: () => void
}

const ARROWS: Readonly<Record<string, Direction>> = { ArrowDown: 'down', ArrowUp: 'up', ArrowLeft: 'left', ArrowRight: 'right' }

export function CellEditor(props: CellEditorProps) {
  const { fieldRef, editing, value, place, above, label, readOnly, commitOnArrow, align } = props
  const wasEditing = useRef(false)
  const leave = useRef(() => {})
  leave.current = () => {
    if (editing) props.onCommitEdit('none')
  }
  useEffect(() => hearLeaving(fieldRef.current, () => leave.current()), [fieldRef])

  useLayoutEffect(() => {
    const field = fieldRef.current
    if (editing && !wasEditing.current && field) {
      field.focus({ preventScroll: true })
      if (field.selectionStart !== field.value.length) field.setSelectionRange(field.value.length, field.value.length)
    }
    wasEditing.current = editing
  }, [editing, fieldRef])

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (!editing || event.nativeEvent.isComposing) return
    // While a cell is edited the keys are its own.
    event.stopPropagation()
    const arrow = ARROWS[event.key]
    if (arrow && !event.ctrlKey && !event.metaKey && !event.altKey) {
      const taken = props.onFormulaArrow?.(arrow, event.shiftKey) ?? false
      if (!taken && (!commitOnArrow || event.shiftKey || value.startsWith('='))) return
      event.preventDefault()
      if (!taken) props.onCommitEdit(arrow, 'Arrow')
    } else if (event.key === 'Enter' && event.altKey) {
      event.preventDefault()
      const { selectionStart: from, selectionEnd: to } = event.currentTarget
      event.currentTarget.setRangeText('\n', from, to, 'end')
      props.onEditValue(event.currentTarget.value)
    } else if (event.key === 'Enter' || event.key === 'Tab') {
      event.preventDefault()
      if (event.key === 'Enter') props.onCommitEdit(event.shiftKey ? 'up' : 'down')
      else props.onCommitEdit(event.shiftKey ? 'left' : 'right', 'Tab')
    } else if (event.key === 'Escape') {
      event.preventDefault()
      props.onCancelEdit()
    }
  }

  return (
    <textarea
      ref={fieldRef}
      className={join(styles.field, editing && styles.editing, above && styles.above)}
      style={{ left: place.left, top: place.top, minWidth: place.width, minHeight: place.height, textAlign: align }}
      aria-label={label}
      value={editing ? value : ''}
      readOnly={readOnly}
      rows={1}
      autoComplete="off"
      spellCheck={false}
      data-cell-field=""
      data-editing={editing ? '' : undefined}
      onChange={({ target, nativeEvent }) => {
        // Who takes back all that was typed over a cell wants what stood there, not an empty one.
        const isTakenBack = commitOnArrow && !target.value && (nativeEvent as InputEvent).inputType === 'historyUndo'
        if (isTakenBack) props.onCancelEdit()
        else props.onEditValue(target.value)
      }}
      onPointerDown={() => editing && props.onCaret?.()}
      onKeyDown={onKeyDown}
      onBlur={(event) => isSearched(event) || leave.current()}
    />
  )
}
