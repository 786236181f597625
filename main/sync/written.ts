// One row as another device has left it here.
import type { RowValues, SyncItemType } from '../../shared/sync/items.ts'

export interface Written {
  type: SyncItemType
  id: string
  values: RowValues
  before: RowValues | null
  /** It came with a shared desk, which brings no documents. */
  fromDesk: boolean
  /** A single edit of a widget: that of its file comes beside it or with the rows. The file as it is would take it back. */
  isAhead?: boolean
  /** The file that is to get the words of this widget, and not the other way round. */
  fileBehind?: string | null
  /** What others wrote in it, from the text that both had, before they heard that it was carried off their desk. */
  othersWords?: { text: string; base: string }
  /** Words of two people did not go together, which has not been told here yet. */
  isApart?: boolean
  /** Somebody deleted the widget, and it stays for what was written in it here. */
  isKept?: boolean
  /** What was written here in a document while its desk was not shared with the person: the others' version stands in its place. */
  isOwnCopy?: boolean
}

/** What two people wrote in one text. */
export interface Joined {
  /** Null when the later one holds as it is. */
  text: string | null
  /** Somebody's words gave way, or stand beside others that were to take their place: people should know. */
  areApart: boolean
}
