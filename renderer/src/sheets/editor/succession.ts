// When a newer version of the document was stored elsewhere, a new editor takes the place of the one on the screen. It goes on where
// that one stood, with what is just being typed: written into the older version, the text would take the newer one back.
import type { SheetBody } from '../../../../shared/sheets/body.ts'
import { sameBody } from '../../lib/documentSaver/sameBody.ts'
import type { Cell } from '../grid/types.ts'
import { withEveryCell } from './files.ts'
import type { SheetSession } from './session.ts'
import type { Edit } from './state.ts'

interface Place {
  session: SheetSession
  sheetId: string
  anchor: Cell
  active: Cell
  edit: Edit | null
  editText: string
  hadFocus: boolean
}

/** Documents whose new editor is drawn, but not on the screen yet. */
const expected = new Set<string>()
const left = new Map<string, Place>()

export const announceEditor = (documentId: string): unknown => expected.add(documentId)

/** Leaves the place to the editor that comes in the same moment; false when none does. */
export function leaveTo(documentId: string, session: SheetSession): boolean {
  if (!expected.has(documentId)) return false
  // The same document may stand on a desk twice; only one of them is typed into.
  if (left.get(documentId)?.edit) return true
  const { anchor, active, edit, editText } = session.state
  const hadFocus = session.field.current !== null && session.field.current === document.activeElement
  left.set(documentId, { session, sheetId: session.sheet.id, anchor, active, edit, editText, hadFocus })
  return true
}

/** Nobody came after all: the place is still the session's. */
export const takeBack = (documentId: string, session: SheetSession): boolean =>
  left.get(documentId)?.session === session && left.delete(documentId)

export function succeed(documentId: string, session: SheetSession): void {
  expected.delete(documentId)
  const place = left.get(documentId)
  left.delete(documentId)
  if (!place) return
  const tab = session.state.body.sheets.findIndex((sheet) => sheet.id === place.sheetId)
  // Text for a tab that is gone has nowhere to go on.
  if (tab < 0) return
  session.switchTab(tab)
  session.select(place.anchor, place.active)
  if (place.edit && !session.readOnly) session.store.setState({ edit: place.edit, editText: place.editText, point: null })
  if (place.hadFocus) session.focus()
}

const places = new Map<string, Map<string, Cell>>()

/** Where somebody is in each tab, for as long as the window is open. */
export function placesIn(documentId: string): Map<string, Cell> {
  const known = places.get(documentId) ?? new Map<string, Cell>()
  places.set(documentId, known)
  return known
}

type Memory = SheetSession['memory']

/** Sheets that were open a moment ago: whoever looks at another item and comes back can still undo. */
const remembered = new Map<string, Memory>()
const MOST_REMEMBERED = 4

export function rememberSteps(documentId: string, session: SheetSession): void {
  const { memory } = session
  remembered.delete(documentId)
  if (!memory.history.canUndo && !memory.history.canRedo) return
  remembered.set(documentId, memory)
  const [oldest] = remembered.keys()
  if (remembered.size > MOST_REMEMBERED && oldest !== undefined) remembered.delete(oldest)
}

/** Only when nobody has changed the sheet since: a step back would take their changes along. */
export function recallSteps(documentId: string, body: SheetBody): Memory['history'] | null {
  const memory = remembered.get(documentId)
  remembered.delete(documentId)
  const before = memory && withEveryCell(memory.body)
  return before && sameBody({ ...before, activeSheet: 0 }, { ...body, activeSheet: 0 }) ? memory.history : null
}
