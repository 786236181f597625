// Words of others that show in a text here before its row has brought them. Whoever wrote them sends them: went they out from here too, they
// would stand there twice.
import { carryOver } from '../../shared/carryOver.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { EditTimes, StoredValue, SyncItemType } from '../../shared/sync/items.ts'
import { carryContent, JOINED_KINDS } from '../../shared/sync/mergeContent.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { baseOf, textColumn } from './bases.ts'
import type { Row } from './rows.ts'
import { hasWords, OWN_MARK } from './wordMarks.ts'

export interface Ahead {
  /** The text with the words of others. Without them it was as the service has it. */
  shown: string
  shownAt: number
  /** When the text of the service was last edited. */
  baseAt: number
  /** The latest edit of somebody else in it, and the mark of their computer. */
  othersAt: number
  by?: string | undefined
  /** By this computer's clock. */
  heardAt?: number
  /** It holds for this revision of the row alone. */
  rev: number
  /** The last revision whose words are in `shown`, where later ones have come since. */
  shownRev?: number | undefined
}

const readAhead = (id: string): Ahead | undefined => {
  const kept = sqlValue<[string], string>('SELECT words FROM sync_ahead WHERE id = ?').get(id)
  return kept === undefined ? undefined : (parseJson(kept) as Ahead)
}
export const forgetAhead = (id: string): void => void sql('DELETE FROM sync_ahead WHERE id = ?').run(id)
export function keepAhead(id: string, words: Ahead): void {
  sql('INSERT INTO sync_ahead (id, words) VALUES (?, ?) ON CONFLICT DO UPDATE SET words = excluded.words').run(id, JSON.stringify(words))
}

/** The text of a widget, and of the file in which it is kept. */
const isOfWidget = (type: SyncItemType, { kind, doc_type }: Row) =>
  type === 'widget' ? JOINED_KINDS.includes(String(kind)) : doc_type === 'widget'
export function aheadOf(type: SyncItemType, row: Row, base = baseOf(type, row.id)): Ahead | undefined {
  if (base === undefined || !isOfWidget(type, row)) return undefined
  const known = readAhead(row.id)
  return known?.rev === row.sync_rev ? known : undefined
}

/** What was changed from one to the other is done in the third. Null where that cannot be told. */
function carry(from: string, now: string, onto: string): string | null {
  const [old, own, other] = [from, now, onto].map((text) => (text.startsWith('{') ? parseJson(text) : text))
  if (typeof old === 'string' && typeof own === 'string' && typeof other === 'string') return carryOver(old, own, other)
  if (!isObject(old) || !isObject(own) || !isObject(other)) return null
  // A mind map, by its ideas.
  if (typeof old.content !== 'string' || typeof own.content !== 'string' || typeof other.content !== 'string')
    return JSON.stringify(carryContent(old, own, other))
  // A file holds the text beside its colour.
  const content = carry(old.content, own.content, other.content)
  return content === null ? null : JSON.stringify({ ...own, content })
}

export interface OwnWords {
  text: StoredValue
  editedAt: number
}
export const wordsOf = (type: SyncItemType, row: Row, times: EditTimes): OwnWords => {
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
export function noteAhead(
  type: SyncItemType,
  row: Row,
  times: EditTimes,
  { shown, at, by }: { shown: StoredValue; at: number; by?: string },
): void {
  if (!isOfWidget(type, row)) return
  const { editedAt } = ownWords(type, row, times)
  keepAhead(row.id, { shown: String(shown ?? ''), shownAt: at, baseAt: editedAt, othersAt: at, by, heardAt: Date.now(), rev: row.sync_rev })
}

/** What of a text meets the row that has come. */
export function wordsToMerge(type: SyncItemType, row: Row, times: EditTimes): OwnWords {
  const all = wordsOf(type, row, times)
  const base = baseOf(type, row.id)
  const known = aheadOf(type, row, base)
  return known && all.text === known.shown ? ownWords(type, row, times) : all
}

/** What was written here beside the words of others is done in their row. Null where there were none, or where it is no plain text. */
export function carryToRow(type: SyncItemType, row: Row, given: string): string | null {
  const shown = aheadOf(type, row)?.shown
  return shown === undefined ? null : carry(shown, String(wordsOf(type, row, {}).text ?? ''), given)
}

/** Others may have heard of words that were taken back here since: these show on there until a row tells. */
export function mayShowElsewhere(type: SyncItemType, row: Row, times: EditTimes, edited: EditTimes): boolean {
  const base = baseOf(type, row.id)
  if (base === undefined || !isOfWidget(type, row) || aheadOf(type, row, base)) return false
  return hasWords(edited, OWN_MARK, wordsOf(type, row, times).editedAt) === false
}

/** A row has come, last edited at `givenAt`: the text that shows on where that has not brought the words of others in it. */
export function showOn(type: SyncItemType, row: Row, given: { rev: number; edited: EditTimes; givenAt: number }): OwnWords | null {
  const known = aheadOf(type, row)
  if (!known) return null
  const { rev, edited, givenAt } = given
  const isThere = hasWords(edited, known.by, known.othersAt) ?? givenAt >= known.othersAt
  if (isThere || wordsOf(type, row, {}).text !== known.shown) {
    forgetAhead(row.id)
    return null
  }
  // Whoever wrote what shows here wrote it on top of their own row.
  const isTheirs = known.by !== undefined && edited[known.by] === edited[textColumn(type) ?? '']
  keepAhead(row.id, { ...known, baseAt: givenAt, rev, shownRev: known.shownRev ?? (isTheirs ? undefined : known.rev) })
  return { text: known.shown, editedAt: known.shownAt }
}
