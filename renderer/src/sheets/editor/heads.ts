// Whole rows and columns: chosen by their heads, dragged to another place, resized at their edges.
import type { PointerEvent } from 'react'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { bandOrder, insertLines, type Line, moveLines } from '../../../../shared/sheets/structure.ts'
import { cancelByEscape } from '../../lib/kit/cancelByEscape.ts'
import { scaleOf } from '../grid/gridPointer.ts'
import { Painter } from '../grid/painter.ts'
import { textWidth } from '../grid/textWidth.ts'
import type { Cell } from '../grid/types.ts'
import { filteredRows } from '../tools/hidden.ts'
import { commitEdit } from './editing.ts'
import type { SheetSession } from './session.ts'
import type { SheetState } from './state.ts'

const lastOf = (session: SheetSession, kind: Line) => (kind === 'row' ? session.sheet.rows : session.sheet.columns).length - 1

/** The selected band, when the selection covers whole lines of that kind. */
export function selectedBand(session: SheetSession, kind: Line): readonly [number, number] | null {
  const { r0, c0, r1, c1 } = session.selection
  const [first, last, from, to] = kind === 'col' ? [c0, c1, r0, r1] : [r0, r1, c0, c1]
  return from === 0 && to === lastOf(session, kind === 'col' ? 'row' : 'col') ? [first, last] : null
}

/** A whole row or column as the selection. Its first cell is the active one: what is typed next belongs there, not out of sight. */
export function wholeLines(session: SheetSession, kind: Line, from: number, to = from): { anchor: Cell; active: Cell } {
  const across = lastOf(session, kind === 'col' ? 'row' : 'col')
  return kind === 'col'
    ? { anchor: { r: across, c: from }, active: { r: 0, c: to } }
    : { anchor: { r: from, c: across }, active: { r: to, c: 0 } }
}
export function selectLines(session: SheetSession, kind: Line, from: number, to: number): void {
  const { anchor, active } = wholeLines(session, kind, from, to)
  session.select(anchor, active, false)
}

/** The filters as they are, but for blank cells: those they let through, unless that would bring back rows that they hide. */
function lettingBlanksThrough(sheet: Sheet, shown: SheetSession['cellText']): Sheet {
  const listed = Object.entries(sheet.filters ?? {})
  if (!listed.some(([, hidden]) => hidden.includes(''))) return sheet
  const filters = Object.fromEntries(listed.map(([c, hidden]) => [c, hidden.filter((text) => text !== '')]))
  const open = { ...sheet, filters }
  return filteredRows(open, shown).size === filteredRows(sheet, shown).size ? open : sheet
}

/** A new row is blank, and has to be in sight all the same. */
export function insertLine(session: SheetSession, kind: Line, at: number, chosen: Partial<SheetState>): void {
  const { sheet, tab, cellText } = session
  const { body } = session.state
  const before = kind === 'row' ? { ...body, sheets: body.sheets.with(tab, lettingBlanksThrough(sheet, cellText)) } : body
  const next = insertLines(before, tab, kind, at)
  if (next === before) return
  session.changeBody(next, chosen)
  if (kind === 'row' && session.filteredRows.has(at)) session.tell('A filter hides the new row, as it hides what is blank.')
}

export function pressHead(session: SheetSession, kind: Line, index: number, shift: boolean): void {
  commitEdit(session)
  const band = selectedBand(session, kind)
  if (!shift && band && index >= band[0] && index <= band[1] && !session.readOnly) {
    session.store.setState({ headerDrag: { kind, band, moved: false, over: index } })
    return
  }
  const { headerAnchor } = session
  const from = shift && headerAnchor?.kind === kind ? headerAnchor.index : index
  session.headerAnchor = { kind, index: from }
  session.store.setState({ headerDrag: null })
  selectLines(session, kind, from, index)
  session.focus()
}

export function enterHead(session: SheetSession, kind: Line, index: number): void {
  const { headerDrag } = session.state
  if (headerDrag) session.store.setState({ headerDrag: { ...headerDrag, moved: true, over: index } })
  else if (session.headerAnchor?.kind === kind) selectLines(session, kind, session.headerAnchor.index, index)
}

/** The button is let go: a dragged band lands before the head it is over. */
export function releaseHead(session: SheetSession, isDone = true): void {
  const { headerDrag, body } = session.state
  session.store.setState({ headerDrag: null })
  if (!headerDrag?.moved || !isDone) return
  const { kind, band, over } = headerDrag
  const order = bandOrder(lastOf(session, kind) + 1, band, over)
  if (!order) return
  const move = moveLines(body, session.tab, kind, order)
  if (move.affectsFormulas) session.store.setState({ pendingMove: { ...move, kind, of: body } })
  else session.changeBody(move.moved)
}

/** How the lines go after all; null leaves them. The move knows nothing of what others have written since it was asked about. */
export function answerMove(session: SheetSession, way: 'fixed' | 'moved' | null): void {
  const { pendingMove, body } = session.state
  session.store.setState({ pendingMove: null })
  if (!pendingMove || !way) return
  if (pendingMove.of === body) session.changeBody(pendingMove[way])
  else session.tell('Somebody has changed the sheet meanwhile. Please move it again.')
}

const LEAST = { col: 48, row: 20 }

export function startResize(session: SheetSession, kind: Line, index: number, event: PointerEvent): void {
  if (session.readOnly) return
  const axis = kind === 'col' ? session.columns : session.rows
  const before = axis.size(index)
  const scale = session.scroller.current ? scaleOf(session.scroller.current) : 1
  const at = ({ clientX, clientY }: { clientX: number; clientY: number }) => (kind === 'col' ? clientX : clientY)
  const start = at(event)
  const sizeAt = (now: globalThis.PointerEvent) => Math.max(LEAST[kind], Math.round(before + (at(now) - start) / scale))
  const onMove = (now: globalThis.PointerEvent) => session.store.setState({ resize: { kind, index, size: sizeAt(now) } })
  const end = () => {
    removeEventListener('pointermove', onMove)
    removeEventListener('pointerup', onUp)
    removeEventListener('pointercancel', end)
    session.store.setState({ resize: null })
  }
  const onUp = (now: globalThis.PointerEvent) => {
    end()
    const size = sizeAt(now)
    if (size !== before) setSize(session, kind, index, size)
  }
  addEventListener('pointermove', onMove)
  addEventListener('pointerup', onUp)
  addEventListener('pointercancel', end)
  cancelByEscape()
}

const setSize = (session: SheetSession, kind: Line, index: number, size: number) =>
  session.change((sheet) =>
    kind === 'col'
      ? { ...sheet, colWidths: { ...sheet.colWidths, [index]: size } }
      : { ...sheet, rowHeights: { ...sheet.rowHeights, [index]: size } },
  )

const WIDEST = 480
const SEARCHED = 2000

/** As wide as the longest text of the column; of a long sheet the first rows and those in view are measured. */
export function fitColumn(session: SheetSession, c: number): void {
  const { scroller, sheet } = session
  if (!scroller.current) return
  const painter = new Painter(session.calculator, session.tab, sheet)
  const drawn = [...scroller.current.querySelectorAll<HTMLElement>(`[data-cell$=" ${c}"]`)].map((cell) =>
    Number(cell.dataset.cell?.split(' ')[0]),
  )
  const rows = new Set([...Array.from({ length: Math.min(SEARCHED, sheet.rows.length) }, (_, r) => r), ...drawn])
  let widest = textWidth(sheet.columns[c] ?? '')
  for (const r of rows) {
    const { text, format } = painter.look(r, c)
    for (const line of text ? text.split('\n') : []) widest = Math.max(widest, textWidth(line, format))
  }
  setSize(session, 'col', c, Math.min(WIDEST, Math.max(LEAST.col, Math.ceil(widest) + 16)))
}
