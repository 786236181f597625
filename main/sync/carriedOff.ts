// A widget is carried off a shared desk while others write in it.
import type { EditTimes, SyncItem, SyncItemType } from '../../shared/sync/items.ts'
import { JOINED_KINDS } from '../../shared/sync/mergeContent.ts'
import { onDatabaseClose } from '../db/database.ts'
import { getNode, updateNode } from '../db/nodes.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { getWidgetFile, updateWidgetFile, widgetFileIdFromGroup } from '../db/widgetFiles.ts'
import { writeToGroup } from '../db/widgetRecords.ts'
import { getWidget, updateWidget } from '../db/widgets.ts'
import { baseOf } from './bases.ts'
import { joinOnce } from './mergeWritten.ts'
import { noteGone, type Row, readGone, readTimes, writeTimes } from './rows.ts'
import { IS_WITH_ITS_FILE, type Scope } from './scopes.ts'
import { putRow } from './writeItem.ts'
import type { Written } from './written.ts'

const IS_NOTE = 'type = @type AND id = @id AND scope = @scope'
/** As it was on the desk when it left: by it the words of others are told. */
const wordsThen = (type: SyncItemType, id: string, scope: Scope) =>
  sqlValue<[object], string | null>(`SELECT words FROM sync_gone WHERE ${IS_NOTE}`).get({ type, id, scope }) ?? undefined
const keepWordsThen = (type: SyncItemType, id: string, scope: Scope, words: unknown) =>
  sql(`UPDATE sync_gone SET words = @words WHERE ${IS_NOTE}`).run({ type, id, scope, words })

/** The same of a task and its notes. */
export const settleCarriedTask = (id: string, scope: Scope): void =>
  void keepWordsThen('node', id, scope, baseOf('node', id) ?? getNode(id)?.description ?? '')

/** From now on it follows its file, which may not have all that was written on the desk. */
export function settleCarried(id: string, scope: Scope): void {
  const widget = getWidget(id)
  if (!widget || !JOINED_KINDS.includes(widget.kind)) return
  const words = baseOf('widget', id) ?? widget.content
  keepWordsThen('widget', id, scope, words)
  const file = getWidgetFile(widgetFileIdFromGroup(widget.syncGroupId) ?? '')
  if (!file || file.trashed || file.content === widget.content) return
  const joined = joinOnce(words, widget.content, file.content)
  if (joined && updateWidgetFile(file.id, joined)) writeToGroup(String(widget.syncGroupId), { content: joined.content }, IS_WITH_ITS_FILE)
}

/** Another computer had heard that it was gone from the desk, and not yet where it went, when that desk was private again. */
export const isCarriedHere = (type: SyncItemType, { id, needs_sync, trashed_at }: Row): boolean =>
  needs_sync === 1 &&
  trashed_at === null &&
  sqlValue<[string, string], number>("SELECT 1 FROM sync_gone WHERE type = ? AND id = ? AND scope GLOB 'desk:*'").get(type, id) === 1

/** For `othersWords`. */
export function bringWords(type: SyncItemType, id: string, { text, base }: NonNullable<Written['othersWords']>): void {
  const now = type === 'node' ? getNode(id)?.description : getWidget(id)?.content
  const joined = now === undefined ? null : joinOnce(base, now, text)
  if (!joined) return
  if (type === 'node') updateNode(id, { description: joined.content })
  else updateWidget(id, { content: joined.content })
}

const wordsOf = ({ itemType, values }: SyncItem) => values[itemType === 'node' ? 'description' : 'content']
const isNews = (words: string | undefined, item: SyncItem): words is string =>
  words !== undefined && typeof wordsOf(item) === 'string' && wordsOf(item) !== words

/** They had sent their words before they heard of it: these go along with the widget. */
export function takeWordsAlong(item: SyncItem, ours: Row, from: Scope, written: Written[]): void {
  const { id, itemType: type } = item
  const base = wordsThen(type, id, from)
  if (ours.trashed_at !== null || !isNews(base, item)) return
  keepWordsThen(type, id, from, wordsOf(item))
  written.push({ type, id, values: ours, before: ours, fromDesk: true, othersWords: { text: String(wordsOf(item)), base } })
}

/** All computers of this person give it the same name. */
const nameOfOwn = (id: string, times: EditTimes) => `${id}-${times.task_id ?? 0}`

const WRITES_ON_MS = 15_000
/** By the widget that is the desk's now, the one that was carried off. */
const parted = new Map<string, { to: string; until: number }>()
onDatabaseClose(() => parted.clear())
/** Whoever was writing in it when it got another name goes on there, and not on the desk. */
export function followCarried(id: string, began: string | undefined): string {
  const own = parted.get(id)
  if (!own || own.until < Date.now() || began === undefined) return id
  if (getWidget(own.to)?.content !== began || getWidget(id)?.content === began) return id
  own.until = Date.now() + WRITES_ON_MS
  return own.to
}

/** They had not, and for them it stays where it was: whoever carried it off goes on with one of their own. */
export function partCarried(item: SyncItem, ours: Row, { from, to }: { from: Scope; to: Scope }, written: Written[]): boolean {
  const { id, itemType, isOwn, values } = item
  if (itemType !== 'widget' || values.trashed_at != null || values.created_at !== ours.created_at) return false
  const gone = readGone('widget', id, from)
  if (!gone || gone.base_rev >= item.rev) return false
  // Deleted since, it cannot take their words along.
  const isMissed = gone.sent === 0 && ours.trashed_at !== null && isNews(wordsThen('widget', id, from), item)
  if (!isMissed && (gone.sent === 0 || isOwn !== false)) return false
  const times = readTimes('widget', id)
  if (ours.trashed_at === null) {
    const own = { ...ours, id: nameOfOwn(id, times), sync_rev: 0 }
    putRow('widget', own.id, own)
    writeTimes('widget', own.id, times)
    sql('UPDATE widgets SET needs_sync = 1 WHERE id = ?').run(own.id)
    parted.set(id, { to: own.id, until: Date.now() + WRITES_ON_MS })
    written.push({ type: 'widget', id: own.id, values: own, before: null, fromDesk: false })
  }
  noteGone('widget', id, to, { base_rev: ours.sync_rev, sent: Number(ours.trashed_at !== null && ours.needs_sync === 0) })
  sql("DELETE FROM sync_gone WHERE type = 'widget' AND id = ? AND scope = ?").run(id, from)
  sql('DELETE FROM widgets WHERE id = ?').run(id)
  return true
}

/** The same where the one that stays was here first. */
export function partArrived({ id, itemType, rev, edited, values }: SyncItem, ours: Row, to: Scope): string | null {
  const isCarried = (edited.task_id ?? 0) > (readTimes('widget', id).task_id ?? 0)
  if (itemType !== 'widget' || !isCarried || values.created_at !== ours.created_at) return null
  noteGone('widget', id, to, { base_rev: rev, sent: 0 })
  return nameOfOwn(id, edited)
}
