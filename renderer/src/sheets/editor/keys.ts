// The keys of the grid while no cell is edited.
import type { KeyboardEvent } from 'react'
import { shiftFormulaRefs } from '../../../../shared/sheets/language/rewrite.ts'
import { type EditorCommand, runCommandShortcut } from '../../editorKit/index.ts'
import type { Cell, Direction } from '../grid/types.ts'
import { writeArea } from '../tools/cells.ts'
import { clearCells } from './clipboard.ts'
import { beginEdit, goAcross, startOfEntries, stepFrom } from './editing.ts'
import { selectLines } from './heads.ts'
import type { SheetSession } from './session.ts'
import { showTab } from './tabs.ts'

const ARROWS: Readonly<Record<string, Direction>> = { ArrowDown: 'down', ArrowUp: 'up', ArrowLeft: 'left', ArrowRight: 'right' }

/** The active cell goes on; with Shift the other corner stays. */
function moveTo(session: SheetSession, to: Cell, extend: boolean): void {
  session.select(extend ? session.state.anchor : to, to)
}

/** Where a block of filled cells ends, or the next one begins. */
function edgeOfData(session: SheetSession, from: Cell, direction: Direction): Cell {
  const filled = ({ r, c }: Cell) => session.cellText(r, c) !== ''
  let at = from
  let next = stepFrom(session, at, direction)
  const inBlock = filled(at) && filled(next)
  while (next.r !== at.r || next.c !== at.c) {
    if (inBlock && !filled(next)) return at
    at = next
    if (!inBlock && filled(at)) return at
    next = stepFrom(session, at, direction)
  }
  return at
}

const shifted = (text: string, rows: number, columns: number) =>
  text.trimStart().startsWith('=') ? shiftFormulaRefs(text, rows, columns) : text

/** Copies within the selection: everywhere, down from its first row, or right from its first column. */
function spread(session: SheetSession, way: 'all' | 'down' | 'right'): void {
  const { r0, c0 } = session.selection
  const { active } = session.state
  const hidden = session.filteredRows
  session.change((sheet) =>
    writeArea(sheet, session.selection, (r, c) => {
      if (hidden.has(r)) return undefined
      const from = { all: active, down: { r: r0, c }, right: { r, c: c0 } }[way]
      return shifted(sheet.rows[from.r]?.[from.c] ?? '', r - from.r, c - from.c)
    }),
  )
}

function pageOf(session: SheetSession, step: 1 | -1): Cell {
  const { active } = session.state
  const height = session.scroller.current?.clientHeight ?? 600
  const place = session.rows.start(active.r) + step * Math.max(48, height - 96)
  return { r: session.rows.at(Math.max(0, place)), c: active.c }
}

/** Whether the key meant something here. */
export function answerKey(session: SheetSession, event: KeyboardEvent, commands: Iterable<EditorCommand>): boolean {
  const { key, shiftKey, altKey } = event
  const mod = event.ctrlKey || event.metaKey
  const { active } = session.state
  const arrow = ARROWS[key]
  if (mod && !altKey) {
    switch (key.toLowerCase()) {
      case 'z':
        // Words that were taken back before they were written come again by the field itself.
        if (shiftKey && !session.state.canRedo) return false
        if (shiftKey) session.redo()
        else session.undo()
        return true
      case 'y':
        session.redo()
        return true
      case 'enter':
        spread(session, 'all')
        return true
      case 'd':
        spread(session, 'down')
        return true
      case 'r':
        spread(session, 'right')
        return true
      case 'home':
        moveTo(session, { r: 0, c: 0 }, shiftKey)
        return true
      case 'end': {
        const r = session.sheet.rows.findLastIndex((row) => row.some((text) => text !== ''))
        const c = session.sheet.rows.reduce(
          (last, row) =>
            Math.max(
              last,
              row.findLastIndex((text) => text !== ''),
            ),
          0,
        )
        moveTo(session, { r: Math.max(0, r), c }, shiftKey)
        return true
      }
      case 'pagedown':
      case 'pageup':
        showTab(session, session.tab + (key === 'PageDown' ? 1 : -1))
        return true
      // The page's own clipboard events follow.
      case 'v':
        session.pastesValues = shiftKey
        return false
      case 'c':
      case 'x':
        return false
    }
    if (arrow) {
      moveTo(session, edgeOfData(session, active, arrow), shiftKey)
      return true
    }
  }
  if (!mod && !altKey) {
    if (arrow) {
      moveTo(session, stepFrom(session, active, arrow), shiftKey)
      return true
    }
    switch (key) {
      case 'Tab':
        {
          const to = stepFrom(session, active, shiftKey ? 'left' : 'right')
          goAcross(session, active, to)
          moveTo(session, to, false)
        }
        return true
      // Alone it begins an entry.
      case ' ':
        if (!shiftKey) return false
        selectLines(session, 'row', active.r, active.r)
        return true
      case 'Enter': {
        const start = startOfEntries(session, active)
        const isLast = start !== active && !session.sheet.rows[active.r]?.[active.c]
        // After the last entry of a row the next one begins.
        if (isLast) moveTo(session, stepFrom(session, start, 'down'), false)
        else beginEdit(session)
        return true
      }
      case 'F2':
        beginEdit(session)
        return true
      case 'Delete':
      case 'Backspace':
        clearCells(session)
        return true
      case 'PageDown':
      case 'PageUp':
        moveTo(session, pageOf(session, key === 'PageDown' ? 1 : -1), shiftKey)
        return true
      case 'Home':
        moveTo(session, { r: active.r, c: 0 }, shiftKey)
        return true
      case 'End':
        moveTo(session, { r: active.r, c: Math.max(0, session.sheet.rows[active.r]?.findLastIndex((text) => text !== '') ?? 0) }, shiftKey)
        return true
    }
  }
  return runCommandShortcut(commands, event.nativeEvent)
}
