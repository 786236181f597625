// Writes one received row: each field goes to whoever edited it later, and where two wrote in one text, both stay.
import { keepOwnFilePermissions, keepOwnPermissions } from '../../shared/customWidgets/content.ts'
import { PERSONAL_ORG_ID } from '../../shared/records/common.ts'
import type { EditTimes, RowValues, StoredValue, SyncItem, SyncItemType } from '../../shared/sync/items.ts'
import { WRITTEN_KINDS } from '../../shared/sync/mergeContent.ts'
import { type MergedRow, mergeRows, timesOf } from '../../shared/sync/mergeRows.ts'
import { keepDocVersion } from '../db/documentSnapshots.ts'
import { ensureSharedContainer } from '../db/nodes.ts'
import { SHAREABLE_TYPES, SYNC_TABLES } from '../db/schema/sync.ts'
import { createSnapshot } from '../db/snapshots.ts'
import { sql } from '../db/statements.ts'
import { noteWidgetBack } from '../db/widgets.ts'
import { mayShowElsewhere, showOn, wordsToMerge } from './ahead.ts'
import { APART, LIVE_MS, whenApart } from './apart.ts'
import { baseOf, forgetBase, joinedColumn, keepBase, textColumn } from './bases.ts'
import { hasNewCells } from './cells.ts'
import { isEachOnesOwn, valuesToTake } from './fromOthers.ts'
import { fileBehind, fileLeftBehind, wordsOfItsFile } from './itsFile.ts'
import { joinWords } from './mergeWritten.ts'
import { BY_OTHERS, MOVED } from './movedRows.ts'
import { liftFromGone } from './neededRows.ts'
import { type Column, pickColumns, plausibleTimes, type Row, readTimes, timesAfterRepair, travellingColumns, writeTimes } from './rows.ts'
import { type Source, scopeOfItem } from './scopes.ts'
import { meetSentWords } from './sentWords.ts'
import { trashTime } from './trashTime.ts'
import { marksOf } from './wordMarks.ts'
import type { Written } from './written.ts'

interface Arrival {
  item: SyncItem
  source: Source
  ours: Row | null
  /** It is not as it was sent, and the others have to hear of it. */
  isRepaired: boolean
  /** It comes from the place to which it was moved. */
  isElsewhere: boolean
}

export function writeItem({ item, source, ours, isRepaired, isElsewhere }: Arrival, written: Written[]): void {
  const { id, itemType: type, rev } = item
  const scope = scopeOfItem(item, source) ?? PERSONAL_ORG_ID
  const columns = travellingColumns(type).filter(({ name }) => !isEachOnesOwn(scope, type, name))
  const given = fittingValues(valuesToTake(item, scope, ours, trashTime), columns)
  if (ours) meetSentWords(type, ours, { values: given, edited: item.edited })
  const times = ours ? plausibleTimes(readTimes(type, id), ours) : {}
  const ofFile = ours && !isElsewhere ? wordsOfItsFile(type, ours) : undefined
  const behind = ours && ofFile !== undefined ? fileBehind(item, ours) : null
  const wordsOfFile = behind ? String(given.content) : ofFile
  const column = wordsOfFile === undefined ? textColumn(type) : null
  const words = ours && column ? wordsToMerge(type, ours, times) : null
  const mine = ours && column && words ? { ...ours, [column]: words.text } : ours
  // It is in the trash with words that nobody else has got: when it comes back, they do too.
  const hasUnsentWords = ours !== null && ours.trashed_at !== null && baseOf(type, id) !== undefined
  // Everybody had heard of all others there: whoever brings it back has seen less of it, and knows what they want.
  const isHeard = ours !== null && ours.trashed_at !== null && ours.needs_sync === 0 && !isElsewhere && !hasUnsentWords
  const merged: MergedRow = mine
    ? mergeRows(
        { values: pickColumns(mine, columns), times: isHeard ? {} : column && words ? { ...times, [column]: words.editedAt } : times },
        { values: given, times: item.edited },
      )
    : { values: given, times: timesOf(given, item.edited), isOursNewer: false, isIncomplete: false, contested: [] }
  const values = { ...merged.values, ...ownerColumns(item, source, ours) }
  if (ours) values.updated_at = Math.max(Number(given.updated_at ?? 0), Number(ours.updated_at ?? 0))
  if (type === 'widget' && ours?.needs_sync === 1 && merged.contested.includes('content'))
    keepDeskBefore(String(ours.task_id), times.content ?? 0)
  // Whoever brings back what the person has deleted does not bring back its file.
  if (type === 'widget' && source.kind !== 'personal' && ours?.trashed_at != null && given.sync_group_id !== undefined)
    values.sync_group_id = given.sync_group_id
  // Once they are joined, they count as known.
  const known = type === 'row' && ours ? [ours.cells_json, baseOf(type, id) ?? ours.cells_json] : []
  const hasNews = type === 'widget' && source.kind === 'shared' && ours !== null && hasNewWords(ours, given)
  const joined =
    mine && (mine.needs_sync === 1 || hasUnsentWords) && wordsOfFile === undefined ? joinWords(type, mine, given, merged, values) : null
  if (type === 'widget' && values.kind === 'custom' && source.kind !== 'personal' && typeof values.content === 'string')
    values.content = keepOwnPermissions(values.content, typeof ours?.content === 'string' ? ours.content : null)
  // What the file has and the service has not goes out with the widget, if that is on its way anyway.
  const isBehindFile = wordsOfFile !== undefined && wordsOfFile !== given.content && ours?.needs_sync === 1
  if (wordsOfFile !== undefined) values.content = wordsOfFile
  if (isBehindFile) merged.times = timesAfterRepair(merged.times, 'content')
  if (type === 'document' && values.doc_type === 'widget' && source.kind !== 'personal' && typeof values.body === 'string')
    values.body = keepOwnFilePermissions(values.body, typeof ours?.body === 'string' ? ours.body : null)

  // A trashing that was not sent yet stays; else the service decides.
  const isWrittenSince = known.length > 0 ? known.every((cells) => hasNewCells(cells, given.cells_json)) : hasNews
  // Taken off a desk, a document is in the trash only until it comes as the person's own, and they may be writing in it.
  const isTakenOff = type === 'document' && isElsewhere && source.kind === 'personal'
  // It was carried elsewhere, which may be why it is in the trash here: it had left a desk that was shared until now.
  const isCarriedOff = source.kind === 'personal' && isPlacedLater(item.edited, times)
  const staysTrashed =
    ours !== null &&
    ours.trashed_at !== null &&
    ours.needs_sync === 1 &&
    id !== item.rootId &&
    !isWrittenSince &&
    !isTakenOff &&
    !isCarriedOff
  values.trashed_at = staysTrashed ? ours.trashed_at : (given.trashed_at ?? null)
  const isUnsent = ours !== null && (ours.needs_sync === 1 || ours.trashed_at !== null || isElsewhere)
  // Somebody has brought it back from the trash who had not got these.
  const joinable = joinedColumn(type)
  const hasLaterWords = joinable !== null && merged.contested.includes(joinable) && merged.values[joinable] !== given[joinable]
  const isLifted = liftFromGone(item, scope, values, merged.times)
  const isTakenBack = ours?.needs_sync === 1 && joined?.text === null && mayShowElsewhere(type, ours, times, item.edited)
  const needsSync =
    joined?.text != null ||
    isBehindFile ||
    isRepaired ||
    merged.isIncomplete ||
    isLifted ||
    staysTrashed ||
    isTakenBack ||
    (merged.isOursNewer && (isUnsent || hasLaterWords))
  const apart = whenApart(item, ours, times, joined)
  const isApart = ours !== null && apart > (times[APART] ?? 0)
  if (isApart && !joined && textColumn(type)) keepOwnBefore(type, ours)
  const shown = ours && column ? showOn(type, ours, { rev, edited: item.edited, givenAt: merged.times[column] ?? 0 }) : null
  if (shown && column) {
    keepBase(type, id, values[column])
    values[column] = shown.text
    merged.times = { ...merged.times, [column]: shown.editedAt }
  }
  // A window that shows the table reads only what is newer than it has.
  if (type === 'row' && ours && values.updated_at === ours.updated_at && values.cells_json !== ours.cells_json)
    values.updated_at = Number(ours.updated_at) + 1
  putRow(type, id, { ...values, sync_rev: rev, needs_sync: Number(needsSync) })
  if (type === 'widget' && ours?.trashed_at != null && values.trashed_at === null) noteWidgetBack(id)
  // What is typed from now on began here, and not with the text of an earlier edit.
  if (!needsSync && !shown) forgetBase(type, id)
  // The triggers take the mark from every row that arrives.
  if (needsSync && !ours) sql(`UPDATE ${SYNC_TABLES[type]} SET needs_sync = 1 WHERE id = ?`).run(id)
  const moved = Math.max(times[MOVED] ?? 0, source.kind === 'personal' ? (item.edited[MOVED] ?? 0) : 0)
  const byOthers = source.kind === 'shared' && item.isOwn === false
  writeTimes(type, id, {
    ...merged.times,
    ...marksOf(times, item.edited),
    ...(moved && { [MOVED]: moved }),
    ...(apart && { [APART]: apart }),
    ...(byOthers && { [BY_OTHERS]: 1 }),
  })
  const left = ours && type === 'widget' && source.kind === 'personal' ? fileLeftBehind(ours, { values, times: merged.times }) : null
  written.push({ type, id, values, before: ours, fromDesk: source.kind === 'shared', isApart, fileBehind: behind ?? left })
}

const isPlacedLater = (theirs: EditTimes, ours: EditTimes): boolean =>
  ['task_id', 'table_id', 'parent_id'].some((column) => (theirs[column] ?? 0) > (ours[column] ?? 0))

/** Somebody else's, which whoever deleted the note here had not seen. */
const hasNewWords = (ours: Row, { content }: RowValues): boolean =>
  typeof content === 'string' &&
  content.trim() !== '' &&
  WRITTEN_KINDS.includes(String(ours.kind)) &&
  content !== ours.content &&
  content !== baseOf('widget', ours.id)

const DESK_KEPT_MS = 10 * 60_000
const keptDesks = new Map<string, number>()
/**
 * One of two people's words gives way: the desk as it was here can be brought back. While both are typing, once in a while is enough; what
 * was written without a line is kept each time.
 */
function keepDeskBefore(deskId: string, writtenAt: number): void {
  const now = Date.now()
  if (now - writtenAt < LIVE_MS && now - (keptDesks.get(deskId) ?? 0) < DESK_KEPT_MS) return
  keptDesks.set(deskId, now)
  createSnapshot(deskId, 'Before sync')
}

/** Somebody else has put two people's words together, and those of this computer may have given way there. */
function keepOwnBefore(type: SyncItemType, { id, title, body, task_id }: Row): void {
  if (type === 'document') keepDocVersion(id, { label: 'Before sync', title: String(title ?? ''), body: String(body ?? '') })
  else createSnapshot(String(task_id), 'Before sync')
}

/** The values that the columns can hold: SQLite itself would keep a text in a column of numbers. */
function fittingValues(values: RowValues, columns: readonly Column[]): Record<string, StoredValue> {
  const fitting = columns.filter(({ name, isText }) => {
    const value = values[name]
    return value === null || typeof value === (isText ? 'string' : 'number')
  })
  return pickColumns(values, fitting)
}

/** Where the row belongs is said by the road it came on, never by its body. */
function ownerColumns(item: SyncItem, source: Source, ours: Row | null): Record<string, StoredValue> {
  const { itemType: type } = item
  const owner: Record<string, StoredValue> = {}
  const hasOrg = type !== 'widget' && type !== 'row'
  if (hasOrg) owner.org_id = source.kind === 'org' ? source.orgId : PERSONAL_ORG_ID
  if (source.kind === 'org' && hasOrg && type !== 'timeblock') owner.team_id = item.teamId
  // What was carried off a shared desk elsewhere has left it here too.
  if (source.kind === 'personal' && SHAREABLE_TYPES.has(type)) owner.shared_root_id = null
  if (source.kind !== 'shared') return owner
  owner.shared_root_id = item.rootId
  if (type === 'document' && !ours) owner.from_others = 1
  if (item.id !== item.rootId || type !== 'node') return owner
  // Everybody keeps a shared desk where they like.
  owner.parent_id = ours ? (ours.parent_id ?? null) : ensureSharedContainer()
  if (ours) owner.sort_order = ours.sort_order ?? 0
  const handle = source.ownerHandles[item.id]
  if (typeof handle === 'string') owner.shared_from_handle = handle
  return owner
}

export function putRow(type: SyncItemType, id: string, values: Record<string, StoredValue>): void {
  const names = Object.keys(values)
  const raised = type === 'document' && 'body' in values ? ', body_rev = coalesce(body_rev, 0) + (body IS NOT excluded.body)' : ''
  sql(`INSERT INTO ${SYNC_TABLES[type]} (id, ${names.join(', ')}) VALUES (?, ${names.map(() => '?').join(', ')})
    ON CONFLICT (id) DO UPDATE SET ${names.map((name) => `${name} = excluded.${name}`).join(', ')}${raised}`).run(
    id,
    ...Object.values(values),
  )
}
