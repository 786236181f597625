// Words of others that show in a note here before its row has brought them. Whoever wrote them sends them: went they out from here too, they
// would stand there twice. This lives as long as the process; after a restart they count as written here.
import { carryOver } from '../../shared/carryOver.ts'
import { mergeUnlessClashing } from '../../shared/liveDocuments/mergeBodies.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { EditTimes, StoredValue, SyncItemType } from '../../shared/sync/items.ts'
import { WRITTEN_KINDS } from '../../shared/sync/mergeContent.ts'
import { onDatabaseClose } from '../db/database.ts'
import { baseOf, forgetBase, keepBase, textColumn } from './bases.ts'
import type { Row } from './rows.ts'

interface Ahead {
  /** The text with the words of others. Without them it was as the service has it. */
  shown: string
  shownAt: number
  /** When the text of the service was last edited. */
  baseAt: number
  /** The latest edit of somebody else in it. */
  othersAt: number
  /** It holds for this revision of the row alone. */
  rev: number
}
const ahead = new Map<string, Ahead>()
onDatabaseClose(() => ahead.clear())

/** The text of a widget, and of the file in which it is kept. */
const isWritten = (type: SyncItemType, { kind, doc_type }: Row) =>
  type === 'widget' ? WRITTEN_KINDS.includes(String(kind)) : doc_type === 'widget'
function aheadOf(type: SyncItemType, row: Row, base: string | undefined): Ahead | undefined {
  const known = ahead.get(row.id)
  return base !== undefined && known?.rev === row.sync_rev && isWritten(type, row) ? known : undefined
}

/** What was changed from one to the other is done in the third. Null where that has changed the same. */
function carry(from: string, now: string, onto: string): string | null {
  const [old, own, other] = [from, now, onto].map((text) => (text.startsWith('{') ? parseJson(text) : text))
  if (typeof old === 'string' && typeof own === 'string' && typeof other === 'string') return carryOver(old, own, other)
  if (!isObject(old) || !isObject(own) || !isObject(other)) return null
  if (typeof old.content !== 'string' || typeof own.content !== 'string' || typeof other.content !== 'string') {
    // A mind map, by its ideas.
    const merged = mergeUnlessClashing(old, own, other)
    return merged && JSON.stringify(merged)
  }
  // A file holds the text beside its colour.
  const content = carry(old.content, own.content, other.content)
  return content === null ? null : JSON.stringify({ ...own, content })
}

export interface OwnWords {
  text: StoredValue
  editedAt: number
}
const wordsOf = (type: SyncItemType, row: Row, times: EditTimes): OwnWords => {
  const column = textColumn(type) ?? ''
  return { text: row[column] ?? null, editedAt: times[column] ?? 0 }
}
/** What is to be sent of a text. */
export function ownWords(type: SyncItemType, row: Row, times: EditTimes): OwnWords {
  const all = wordsOf(type, row, times)
  const base = baseOf(type, row.id)
  const known = aheadOf(type, row, base)
  if (!known || base === undefined) return all
  const { shown, shownAt, baseAt } = known
  if (all.text === shown) return { text: base, editedAt: all.editedAt === shownAt ? baseAt : all.editedAt }
  return { ...all, text: carry(shown, String(all.text ?? ''), base) ?? all.text }
}

/** Whether something of a widget's text was written here since the service has it. */
export function hasOwnWords(widget: Row): boolean {
  const base = baseOf('widget', widget.id)
  return base !== undefined && ownWords('widget', widget, {}).text !== base
}

/** Others' edit takes the place of the text, of which nothing was left to send. */
export function noteAhead(type: SyncItemType, row: Row, times: EditTimes, shown: StoredValue, at: number): void {
  if (!isWritten(type, row)) return
  const { editedAt } = ownWords(type, row, times)
  ahead.set(row.id, { shown: String(shown ?? ''), shownAt: at, baseAt: editedAt, othersAt: at, rev: row.sync_rev })
}

export interface SentWords {
  own: OwnWords
  shown: OwnWords
  known: Ahead | undefined
}
export const wordsToSend = (type: SyncItemType, row: Row, times: EditTimes): SentWords => ({
  own: ownWords(type, row, times),
  shown: wordsOf(type, row, times),
  known: aheadOf(type, row, baseOf(type, row.id)),
})
/** The service has them, as this revision. */
export function noteSentWords(type: SyncItemType, id: string, { own, shown, known }: SentWords, rev: number, isUnchanged: boolean): void {
  const now = ahead.get(id)
  if (now && now !== known) {
    // Others wrote on meanwhile, which they can only where nothing of the text was on its way.
    ahead.set(id, { ...now, rev })
    return
  }
  if (now && own.text !== shown.text) {
    keepBase(type, id, own.text)
    ahead.set(id, { ...now, shown: String(shown.text ?? ''), shownAt: shown.editedAt, baseAt: own.editedAt, rev })
    return
  }
  ahead.delete(id)
  if (isUnchanged) forgetBase(type, id)
  else if (baseOf(type, id) !== undefined) keepBase(type, id, own.text)
}

/** What of a text meets the row that has come. */
export function wordsToMerge(type: SyncItemType, row: Row, times: EditTimes): OwnWords {
  const all = wordsOf(type, row, times)
  const base = baseOf(type, row.id)
  const known = aheadOf(type, row, base)
  if (known && all.text === known.shown) return ownWords(type, row, times)
  // After a restart.
  const isOthers = !known && base !== undefined && row.needs_sync === 0 && isWritten(type, row)
  return isOthers ? { text: base, editedAt: 0 } : all
}

/** What was written here beside the words of others is done in their row. Null where there were none, or where it is no plain text. */
export function carryToRow(type: SyncItemType, row: Row, given: string): string | null {
  const shown = aheadOf(type, row, baseOf(type, row.id))?.shown
  return shown === undefined ? null : carry(shown, String(wordsOf(type, row, {}).text ?? ''), given)
}

/** A row has come, edited at `givenAt`: the text that shows on where that is older than others' words in it, and when it was edited. */
export function showOn(type: SyncItemType, row: Row, rev: number, givenAt: number): OwnWords | null {
  const known = aheadOf(type, row, baseOf(type, row.id))
  ahead.delete(row.id)
  if (!known || wordsOf(type, row, {}).text !== known.shown || givenAt >= known.othersAt) return null
  ahead.set(row.id, { ...known, baseAt: givenAt, rev })
  return { text: known.shown, editedAt: known.shownAt }
}
