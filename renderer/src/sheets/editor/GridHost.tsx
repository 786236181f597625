// The grid with the open workbook behind it: every gesture becomes a change, a selection or an edit.
import { type KeyboardEvent, useCallback, useEffect, useMemo, useRef } from 'react'
import { columnLetters } from '../../../../shared/sheets/address.ts'
import type { Line } from '../../../../shared/sheets/structure.ts'
import type { EditorCommand } from '../../editorKit/index.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { followClipboard } from '../../lib/pastePayload/followClipboard.ts'
import { offerMarkedContent } from '../../lib/services/markedContent.ts'
import { useEditorSnippets } from '../../snippets/index.ts'
import { type GridGestures, SheetGrid } from '../grid/SheetGrid.tsx'
import { type Cell, holds } from '../grid/types.ts'
import { setCell } from '../tools/cells.ts'
import { fillCells, fillEnd, fillTarget } from '../tools/fill.ts'
import { cellsTarget, copyCells, pasteData } from './clipboard.ts'
import { beginEdit, cancelEdit, commitEdit, pointAt, pointByArrow, typeText } from './editing.ts'
import { enterHead, fitColumn, pressHead, releaseHead, selectedBand, selectLines, startResize } from './heads.ts'
import { answerKey } from './keys.ts'
import { cellMenu, lineMenu } from './menus.ts'
import { OthersCells } from './OthersCells.tsx'
import { PlacedWidgets } from './PlacedWidgets.tsx'
import { type SheetSession, useSheetSession } from './session.ts'
import { useFocusPlaces } from './useFocusPlaces.ts'

const MOST_MARKED_ROWS = 200

function toggleGroup(session: SheetSession, kind: Line, index: number): void {
  const field = kind === 'row' ? 'rowGroups' : 'colGroups'
  session.change((sheet) => ({
    ...sheet,
    [field]: (sheet[field] ?? []).map((group, at) => (at === index ? { ...group, collapsed: !group.collapsed } : group)),
  }))
}

function gesturesOf(session: SheetSession, commands: () => ReadonlyMap<string, EditorCommand>): GridGestures {
  const { store, readOnly } = session
  const fillTo = (target: ReturnType<typeof fillTarget>) => {
    store.setState({ fillPreview: null })
    const source = session.selection
    if (!target) return
    session.change((sheet) => fillCells(sheet, source, target, { except: session.filteredRows }), {
      anchor: { r: target.r1, c: target.c1 },
      active: { r: target.r0, c: target.c0 },
    })
  }
  const select = (r: number, c: number, shift: boolean) => session.select(shift ? session.state.anchor : { r, c }, { r, c }, false)
  /** Points while a formula waits for a reference; else it ends the edit and selects. */
  let isPointing = false
  /** The column that is selected because somebody went into its name, and what was before. */
  let named: { c: number; anchor: Cell; active: Cell } | null = null
  const headMenu = (kind: Line, index: number, x: number, y: number) => {
    const band = selectedBand(session, kind)
    // Cells that are merely selected across it must not widen what the menu deletes.
    if (!band || index < band[0] || index > band[1]) pressHead(session, kind, index, false)
    openMenu({ x, y }, lineMenu(session, kind, index), { label: kind === 'row' ? 'Row' : 'Column', refocus: () => session.focus() })
  }
  return {
    onSelectAll() {
      commitEdit(session)
      const { rows, columns } = session.sheet
      session.select({ r: rows.length - 1, c: columns.length - 1 }, { r: 0, c: 0 }, false)
    },
    onHeaderContextMenu: (c, x, y) => headMenu('col', c, x, y),
    onRowHeaderContextMenu: (r, x, y) => headMenu('row', r, x, y),
    onToggleColGroup: (index) => toggleGroup(session, 'col', index),
    onToggleRowGroup: (index) => toggleGroup(session, 'row', index),
    onColHeaderMouseDown: (c, shift) => pressHead(session, 'col', c, shift),
    onRowHeaderMouseDown: (r, shift) => pressHead(session, 'row', r, shift),
    onColHeaderMouseEnter: (c) => enterHead(session, 'col', c),
    onRowHeaderMouseEnter: (r) => enterHead(session, 'row', r),
    onHeaderRelease: (isDone) => releaseHead(session, isDone),
    onHeaderRename: (c, text) =>
      void session.change((sheet) => ({ ...sheet, columns: sheet.columns.with(c, text) }), { run: `header ${session.tab} ${c}` }),
    onHeaderNameEntered(c) {
      if (session.state.edit) return
      // From one name into the next, or back into it from the bar.
      const isNamed = named && selectedBand(session, 'col')?.every((at) => at === named?.c)
      const { anchor, active } = (isNamed && named) || session.state
      named = { c, anchor, active }
      selectLines(session, 'col', c, c)
    },
    onHeaderNameEnded() {
      if (named && !session.state.edit) session.select(named.anchor, named.active, false)
      named = null
    },
    onHeaderNameLeft: () => session.endRun(),
    onHeaderNameUndo: (isRedo) => void (isRedo ? session.redo() : session.undo()),
    onColResizeStart: (c, event) => startResize(session, 'col', c, event),
    ...(!readOnly && { onRowResizeStart: (r, event) => startResize(session, 'row', r, event) }),
    onColAutoFit: (c) => fitColumn(session, c),
    onSetColumnFilter: (c, hidden) => void session.change((sheet) => ({ ...sheet, filters: { ...sheet.filters, [c]: hidden } })),
    onCellMouseDown(r, c, shift) {
      isPointing = pointAt(session, { r, c }, shift)
      if (isPointing) return
      commitEdit(session)
      select(r, c, shift)
    },
    onCellMouseEnter(r, c) {
      if (isPointing && session.state.edit) pointAt(session, { r, c }, true)
      else select(r, c, true)
    },
    onCellDoubleClick() {
      if (!session.state.edit) beginEdit(session)
    },
    onCellContextMenu(r, c, x, y) {
      commitEdit(session)
      if (!holds(session.selection, r, c)) session.select({ r, c }, { r, c }, false)
      openMenu({ x, y }, cellMenu(commands()), { label: 'Cells', refocus: () => session.focus() })
    },
    ...(!readOnly && {
      onFillStart: () => store.setState({ fillPreview: null }),
      onFillMove: (r, c) => store.setState({ fillPreview: fillTarget(session.selection, r, c) }),
      onFillEnd: (isDone) => fillTo(isDone ? session.state.fillPreview : null),
      onFillToEnd() {
        const source = session.selection
        const end = fillEnd(session.sheet, source, session.cellText)
        if (end > source.r1) fillTo({ ...source, r1: end })
      },
    }),
    onSetCell: (r, c, text) => void session.change((sheet) => setCell(sheet, r, c, text)),
    onEditValue: (text) => typeText(session, text),
    onCaret: () => store.setState({ point: null }),
    onFormulaArrow: (direction, shift) => pointByArrow(session, direction, shift),
    onCommitEdit: (direction, key) => void commitEdit(session, direction, key),
    onCancelEdit: () => cancelEdit(session),
    onKeyDown(event: KeyboardEvent) {
      const { target } = event
      const isOther = target !== session.field.current && target !== session.scroller.current
      if (isOther || session.state.edit || event.nativeEvent.isComposing) return
      if (!answerKey(session, event, commands().values())) return
      event.preventDefault()
      event.stopPropagation()
    },
  }
}

/** The page's clipboard events, while the focus is in the grid and nothing is being typed. */
function useClipboard(session: SheetSession): void {
  useEffect(() => {
    const isOurs = (event: ClipboardEvent) => {
      const at = document.activeElement
      const isHere = at !== null && (at === session.field.current || at === session.scroller.current)
      return isHere && !session.state.edit && event.clipboardData !== null
    }
    const take = (event: ClipboardEvent, run: (data: DataTransfer) => void) => {
      if (!isOurs(event) || !event.clipboardData) return
      event.preventDefault()
      event.stopPropagation()
      run(event.clipboardData)
    }
    return followClipboard({
      copy: (event) => take(event, (data) => copyCells(session, data, false)),
      cut: (event) => take(event, (data) => copyCells(session, data, !session.readOnly)),
      paste: (event) => take(event, (data) => pasteData(session, data)),
    })
  }, [session])
}

/** For questions about them. A single cell is always selected and says nothing. */
function useMarkedCells(session: SheetSession): void {
  useEffect(
    () =>
      offerMarkedContent(() => {
        const { r0, c0, r1, c1 } = session.selection
        if (r0 === r1 && c0 === c1) return ''
        const rows = session.sheet.rows.slice(r0, Math.min(r1 + 1, r0 + MOST_MARKED_ROWS))
        const cells = rows.map((row, r) => row.slice(c0, c1 + 1).map((_, c) => session.valueText(r0 + r, c0 + c)))
        return `Cells ${columnLetters(c0)}${r0 + 1}:${columnLetters(c1)}${r1 + 1}\n${cells.map((row) => row.join('\t')).join('\n')}`
      }),
    [session],
  )
}

/** One element for good, or the grid would be drawn again for it. */
const PLACED = (
  <>
    <PlacedWidgets />
    <OthersCells />
  </>
)

export function GridHost({ commands }: { commands: ReadonlyMap<string, EditorCommand> }) {
  const session = useSheetSession()
  const latest = useRef(commands)
  latest.current = commands
  const getCommands = useCallback(() => latest.current, [])
  const gestures = useMemo(() => gesturesOf(session, getCommands), [session, getCommands])
  useClipboard(session)
  useMarkedCells(session)
  useFocusPlaces(session)
  useEditorSnippets({ of: session, noun: 'sheet', readOnly: session.readOnly, host: 'sheet', target: () => cellsTarget(session) })
  return <SheetGrid gestures={gestures}>{PLACED}</SheetGrid>
}
