// When a newer version of the document was stored elsewhere, a new editor takes the place of the one on the screen. It goes on where
// that one stood, with what is just being typed: written into the older version, the text would take the newer one back.
import type { Cell } from '../grid/types.ts'
import type { Edit, SheetSession } from './session.ts'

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
