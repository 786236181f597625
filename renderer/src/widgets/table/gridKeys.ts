// The keys of the grid. What they do not use goes on to the browser, but never to the desk, where letters add widgets.
import type { KeyboardEvent } from 'react'
import { flushSync } from 'react-dom'
import { takesText } from '../../../../shared/fieldTypes.ts'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { api } from '../../lib/api/index.ts'
import { takesAccent } from '../../lib/deadKey.ts'
import { typeInto } from '../../lib/services/textField.ts'
import type { Cell } from './ranges.ts'
import type { GridSelection } from './useGridSelection.ts'

export interface GridKeys {
  selection: GridSelection
  columns: readonly TableColumn[]
  rowCount: number
  editable: boolean
  clear: () => void
  /** Adds a row below the last one and goes to that column in it. False when it would stand elsewhere. */
  goOnBelow: (column: number) => boolean
  /** In a row that was just added to groups and is written in: the one below it is an old one. */
  isNew: (cell: Cell, isWritten: boolean) => boolean
  /** Whether typing with no cell chosen may begin in the first one. */
  isFirstBlank: boolean
  /** Letters went nowhere, since no cell is chosen. */
  tellAstray: () => void
  /** Check boxes are switched and buttons pressed in place. */
  press: (cell: Cell) => boolean
  scrollTo: (cell: Cell) => void
  focus: () => void
  /** The same, from a cell that was edited. */
  leaveEditor: () => void
}

const ARROWS: Readonly<Record<string, readonly [number, number]>> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
}
const TYPED: ReadonlySet<string | undefined> = new Set(['text-short', 'text-long', 'text-rich', 'number'])
export const isTyped = (type: string | undefined) => TYPED.has(type)
const isTyping = (target: EventTarget | null): target is HTMLInputElement | HTMLTextAreaElement =>
  !!(target as Element | null)?.matches('input:not([type=checkbox]), textarea')

/** True when the key was used. */
export function pressGridKey(event: KeyboardEvent, grid: GridKeys): boolean {
  const { selection, columns, rowCount, editable } = grid
  const { active, focus, range, editing, begun } = selection
  const { key, shiftKey, altKey } = event
  const mod = event.ctrlKey || event.metaKey
  const isWriting = isTyping(event.target)
  const isAccented = takesAccent(event)
  if (event.nativeEvent.isComposing || !rowCount || !columns.length) return false
  /** At once, since the next key may be only a moment away. Leaving a field also stores what is in it. */
  const leaveField = () => editing && grid.leaveEditor()
  /** Who writes a list goes on below it: left on this cell, or outside the table, the next word would do harm. */
  const isListing = () => editing && !shiftKey && isWriting && !!(event.target as HTMLInputElement).value.trim()
  const go = (cell: Cell, isAlong = false) => {
    const isWritten = !!isListing()
    leaveField()
    const next = selection.within(cell)
    if (isAlong) selection.goAlong(next, isWritten)
    else selection.select(next)
    grid.scrollTo(next)
    return true
  }
  const first = { r: 0, c: 0 }

  if (key === 'Escape') {
    if (!active) return false
    if (!editing) selection.clear()
    else {
      grid.focus()
      selection.stopEditing()
    }
    return true
  }
  if (key === 'Enter') {
    if (isWriting && (mod || altKey)) {
      if (event.target instanceof HTMLTextAreaElement) typeInto(event.target, '\n')
      return true
    }
    if (mod) return false
    // The editor of files consists of buttons.
    if (editing && active && columns[active.c]?.type === 'attachment' && (event.target as Element).closest('a, button')) return false
    if (editing && active) {
      const isNew = grid.isNew(active, !!isListing())
      if (shiftKey || (active.r < rowCount - 1 && !isNew)) return go({ r: active.r + (shiftKey ? -1 : 1), c: begun })
      // In the column where it was begun the next word would take the place of the row's first.
      if (!isListing() && !selection.hasWritten && !isNew) return go(active)
      if (grid.goOnBelow(begun)) return true
      leaveField()
      selection.clear()
      return true
    }
    // The next word of a list would take the place of the first row's.
    if (!active) return !!selection.astray.current || go(first)
    if (editable && !grid.press(active)) selection.edit(active)
    return true
  }
  if (key === 'F2' && active && !editing) {
    if (editable) selection.edit(active)
    return true
  }
  if (key === 'Tab') {
    if (!active) {
      // Behind a word it does not lead out yet: around the table the next letters would be commands.
      const isBehindWord = selection.astray.current === 'word'
      if (isBehindWord) selection.astray.current = 'list'
      return isBehindWord
    }
    const at = active.r * columns.length + active.c + (shiftKey ? -1 : 1)
    if (!shiftKey && active.c === columns.length - 1 && grid.isNew(active, !!isListing()) && grid.goOnBelow(0)) return true
    // Past the last cell the key leaves the grid, or nobody could get out of it by keyboard.
    if (at < 0 || at >= rowCount * columns.length) {
      // The last column of a new row is often left empty.
      if ((isListing() || (!shiftKey && selection.hasWritten)) && grid.goOnBelow(0)) return true
      selection.stopEditing()
      return false
    }
    return go({ r: Math.floor(at / columns.length), c: at % columns.length }, true)
  }
  if (isWriting || editing) return false
  const step = ARROWS[key]
  if (step) {
    if (!active || !focus) return go(first)
    // With the command key as far as the table goes.
    const by = mod ? Math.max(rowCount, columns.length) : 1
    const from = shiftKey ? focus : active
    const next = selection.within({ r: from.r + step[0] * by, c: from.c + step[1] * by })
    if (!shiftKey) return go(next)
    selection.extend(next)
    grid.scrollTo(next)
    return true
  }
  if (key === 'Home' || key === 'End') {
    const end = key === 'End'
    // With the command key to the first or the last row as well.
    const r = mod ? (end ? rowCount - 1 : 0) : ((shiftKey ? focus : active)?.r ?? 0)
    const next = { r, c: end ? columns.length - 1 : 0 }
    if (!shiftKey || !active) return go(next)
    selection.extend(next)
    grid.scrollTo(next)
    return true
  }
  if (mod && !altKey && !shiftKey && key.toLowerCase() === 'a') {
    selection.selectRange({ r0: 0, c0: 0, r1: rowCount - 1, c1: columns.length - 1 })
    return true
  }
  if (mod || !editable) return false
  if (range && (key === 'Delete' || key === 'Backspace')) {
    grid.clear()
    return true
  }
  // On a Mac the key writes signs: "@" and "[" on a German one.
  if (key.length !== 1 || (altKey && api.platform !== 'darwin')) return false
  return beginCell(key, grid, isAccented)
}

/** With a letter, or with words that come without keys. False: the browser types it into the field that is there now. */
export function beginCell(words: string, grid: GridKeys, isAccented = false): boolean {
  const { selection, columns } = grid
  const { active } = selection
  const first = { r: 0, c: 0 }
  // Nobody means to write over a cell that they did not choose.
  if (!active && !grid.isFirstBlank) {
    selection.astray.current = 'word'
    grid.tellAstray()
    return true
  }
  const cell = active ?? first
  const column = columns[cell.c]
  if (!column || (words === ' ' && grid.press(cell))) return true
  if (isAccented && isTyped(column.type)) {
    flushSync(() => selection.edit(cell))
    const field = document.activeElement
    // What the browser types now takes the place of what is marked.
    if (isTyping(field)) field.select()
    return false
  }
  const isListed = column.type === 'relation'
  if (isListed || (takesText(column) && column.type !== 'checkbox')) selection.edit(cell, column.type === 'date' ? undefined : words)
  // A date field has the keyboard by now, and takes the digit itself.
  return column.type !== 'date'
}
