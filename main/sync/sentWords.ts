// The words of a row that are on their way to the service. Its answer may get lost, with the line or with this program: until a row tells,
// the same words go out again, and what was written since waits for the next round. So nothing meets itself.
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { EditTimes, SyncItem, SyncItemType } from '../../shared/sync/items.ts'
import { JOINED_KINDS } from '../../shared/sync/mergeContent.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { widgetFileIdFromGroup } from '../db/widgetFiles.ts'
import { type Ahead, aheadOf, forgetAhead, keepAhead, type OwnWords, ownWords, wordsOf } from './ahead.ts'
import { baseOf, forgetBase, joinedColumn, keepBase, MOST_MERGED_LENGTH, textColumn } from './bases.ts'
import { wordsOfItsFile } from './itsFile.ts'
import { type Row, readRow, writeTimes } from './rows.ts'
import { hasWords, OWN_MARK } from './wordMarks.ts'

export interface SentWords {
  own: OwnWords
  /** With what shows of others. */
  shown: OwnWords
  known: Ahead | undefined
  mark: string
  /** On which revision they were written. */
  rev: number
  /** Of a table's row: when each cell was edited. */
  cells?: EditTimes
}

const readSent = (id: string): SentWords | undefined => {
  const kept = sqlValue<[string], string>('SELECT words FROM sync_sent WHERE id = ?').get(id)
  return kept === undefined ? undefined : (parseJson(kept) as SentWords)
}
export const forgetSent = (id: string): boolean => sql('DELETE FROM sync_sent WHERE id = ?').run(id).changes > 0
/** Nobody here knows yet whether the service has them. */
export const areWordsUnderWay = (id: string): boolean => sqlValue('SELECT 1 FROM sync_sent WHERE id = ?').get(id) !== undefined

const isWritten = (type: SyncItemType, row: Row) =>
  type === 'document' || !textColumn(type) || (JOINED_KINDS.includes(String(row.kind)) && wordsOfItsFile(type, row) === undefined)

const isOfCell = (field: string) => field.startsWith('cells_json.')
const cellTimes = (times: EditTimes): EditTimes => Object.fromEntries(Object.entries(times).filter(([field]) => isOfCell(field)))
/** The times of a row in which these words stand in place of later ones. */
export function timesOfSent(column: string, { own, cells }: SentWords, edited: EditTimes): EditTimes {
  if (!cells) return { ...edited, [column]: own.editedAt }
  return { ...Object.fromEntries(Object.entries(edited).filter(([field]) => !isOfCell(field))), ...cells }
}

/** The first copy of a workspace goes out at once, and would be written anew here. */
const MOST_NEW_LENGTH = 20_000
/** What its file goes out with. Where the widget came with later words, the file's older ones would take their place there. */
function wordsOfSentFile(type: SyncItemType, row: Row): OwnWords | null {
  if (wordsOfItsFile(type, row) === undefined) return null
  const fileId = widgetFileIdFromGroup(String(row.sync_group_id))
  const sent = fileId ? readSent(fileId) : undefined
  if (!fileId || !sent || sent.rev !== readRow('document', fileId)?.sync_rev) return null
  const body = parseJson(sent.own.text)
  return isObject(body) && typeof body.content === 'string' ? { text: body.content, editedAt: sent.own.editedAt } : null
}

/** The words that go out now, and the times of the row with their mark. */
export function wordsToSend(type: SyncItemType, row: Row, times: EditTimes): { words: SentWords; edited: EditTimes } {
  const before = readSent(row.id)
  if (before?.rev === row.sync_rev) return { words: before, edited: times }
  const ofFile = wordsOfSentFile(type, row)
  if (ofFile && ofFile.text !== row.content)
    return { words: { own: ofFile, shown: ofFile, known: undefined, mark: OWN_MARK, rev: row.sync_rev }, edited: times }
  const base = baseOf(type, row.id)
  const column = joinedColumn(type) ?? ''
  const runsAhead = textColumn(type) !== null
  const shown = runsAhead ? wordsOf(type, row, times) : { text: row[column] ?? null, editedAt: times[type === 'row' ? '_' : column] ?? 0 }
  const own = runsAhead ? ownWords(type, row, times) : shown
  const words = {
    ...{ own, shown, known: aheadOf(type, row, base), mark: OWN_MARK, rev: row.sync_rev },
    ...(type === 'row' && { cells: cellTimes(times) }),
  }
  const most = base !== undefined ? MOST_MERGED_LENGTH : row.sync_rev === 0 && runsAhead ? MOST_NEW_LENGTH : -1
  if (String(own.text ?? '').length > most || !isWritten(type, row)) return { words, edited: times }
  if (own.text !== base)
    sql('INSERT INTO sync_sent (id, words) VALUES (?, ?) ON CONFLICT DO UPDATE SET words = excluded.words').run(
      row.id,
      JSON.stringify(words),
    )
  if (!own.editedAt || times[OWN_MARK] === own.editedAt) return { words, edited: times }
  const edited = { ...times, [OWN_MARK]: own.editedAt }
  writeTimes(type, row.id, edited)
  return { words, edited }
}

/** The service has them, as this revision. `isLast`: nothing was written since. */
export function noteSentWords(type: SyncItemType, row: Row, { own, shown, known }: SentWords, rev: number, isLast: boolean): void {
  const { id } = row
  const base = baseOf(type, id)
  const now = aheadOf(type, row, base)
  const isUnderWay = forgetSent(id)
  if (now && JSON.stringify(now) !== JSON.stringify(known)) {
    // Others wrote on meanwhile, which they can only where nothing of the text was on its way.
    keepAhead(id, { ...now, rev })
    return
  }
  if (now && own.text !== shown.text) {
    keepBase(type, id, own.text)
    keepAhead(id, { ...now, shown: String(shown.text ?? ''), shownAt: shown.editedAt, baseAt: own.editedAt, rev })
    return
  }
  forgetAhead(id)
  if (isLast) forgetBase(type, id)
  else if (base !== undefined || isUnderWay) keepBase(type, id, own.text)
}

/** A row has come that may have the words whose answer was lost: then what was written since goes on from them. */
export function meetSentWords(type: SyncItemType, row: Row, { values, edited }: Pick<SyncItem, 'values' | 'edited'>): void {
  const sent = readSent(row.id)
  if (!sent) return
  const isThere = values[joinedColumn(type) ?? ''] === sent.own.text || hasWords(edited, sent.mark, sent.own.editedAt) === true
  if (isThere && sent.rev === row.sync_rev) noteSentWords(type, row, sent, row.sync_rev, false)
  else forgetSent(row.id)
}
