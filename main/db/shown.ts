// Tables and documents are records of their own, which work widgets show. Who shows one is asked here, and a change of one is told here as
// a change of those widgets: at once, and then no more than once a second, however fast somebody writes.
import { FIGURE_KINDS } from '../../shared/charts/shownFigures.ts'
import type { Widget } from '../../shared/records/widget.ts'
import { FILE_KINDS, fileIdFromContent } from '../../shared/widgetContent/names.ts'
import { databaseIsOpen, onDatabaseClose } from './database.ts'
import { notify, onNotice, type RecordType, type ShowingWidget, type ShownChange } from './notices.ts'
import { asSyncApply } from './origin.ts'
import { SHOWS_RECORD } from './schema/core.ts'
import { sql, sqlValue } from './statements.ts'
import { selectWidgets, writeToGroup, writeWidget } from './widgetRecords.ts'

const PACE_MS = 1000
const SLICE_MS = 8
/** Nobody reads the dates of lists more finely, and each write waits for the disk. */
const FINEST_DATE_MS = 5000

const SHOWING = 'SELECT id, task_id AS taskId, kind, title FROM widgets WHERE trashed_at IS NULL AND'

/** The live widgets that show the table or document; with a table also those that measure it. */
export function widgetsShowing(id: string, type: RecordType): ShowingWidget[] {
  const showing = sql<[string], ShowingWidget>(`${SHOWING} ${SHOWS_RECORD} AND content = ?`).all(id)
  if (type === 'document') return showing
  const figures = `${SHOWING} kind IN ('${[...FIGURE_KINDS].join("', '")}') AND instr(content, ?)`
  return [...showing, ...sql<[string], ShowingWidget>(figures).all(id)]
}

/**
 * The desk on which a table `t` stands, which need not be the one it was made on. One that was taken off its desk stands on none, though
 * it stays for whoever brings its widget back.
 */
export const DESK_OF_TABLE = `coalesce(
  (SELECT id FROM (SELECT d.id, min(d.archived) FROM widgets w JOIN nodes d ON d.id = w.task_id AND d.trashed_at IS NULL
   WHERE w.content = t.id AND w.${SHOWS_RECORD} AND w.trashed_at IS NULL)),
  CASE WHEN NOT EXISTS (SELECT 1 FROM widgets w WHERE w.content = t.id AND w.${SHOWS_RECORD}) THEN t.task_id END)`

const tableFiles = (trashed: 'NULL' | 'NOT NULL') =>
  `SELECT json_extract(body, '$.content') FROM documents WHERE doc_type = 'widget' AND trashed_at IS ${trashed} AND json_valid(body)
   AND json_extract(body, '$.kind') = 'table'`

/** Tables of which all that shows them lies in the trash, work widgets and files. They themselves stay, for whoever brings that back. */
export function tablesInTrash(): Set<string> {
  const onDesks = (trashed: 'NULL' | 'NOT NULL') => `SELECT content FROM widgets WHERE kind = 'table' AND trashed_at IS ${trashed}`
  const unseen = `${tableFiles('NOT NULL')} UNION ${onDesks('NOT NULL')} EXCEPT ${onDesks('NULL')}`
  const found = sqlValue<[], string>(unseen).all()
  const live = found.length ? new Set(sqlValue<[], string>(tableFiles('NULL')).all()) : new Set()
  return new Set(found.filter((id) => !live.has(id)))
}

/** The table of a file that comes back from the trash. Where a copy was undone, it went there too. */
export function restoreTableOfFile(fileId: string): void {
  const [id] = sqlValue<[object], string>(
    `UPDATE zv_tables SET trashed_at = NULL, updated_at = @now WHERE trashed_at IS NOT NULL AND id = (SELECT json_extract(body, '$.content')
     FROM documents WHERE id = @fileId AND doc_type = 'widget' AND json_valid(body) AND json_extract(body, '$.kind') = 'table') RETURNING id`,
  ).all({ fileId, now: Date.now() })
  if (id) notify('tableChanged', id)
}

/** Widgets that show the document under its old name take the new one; a name of their own stays. */
export function renameWidgetsShowing(documentId: string, from: string, to: string): void {
  const named = selectWidgets(
    `${SHOWS_RECORD} AND content = ? AND trashed_at IS NULL AND title IN ('', ?) AND title <> ?`,
    documentId,
    from,
    to,
  )
  rename(named, to)
}

/** A stored file lies on desks under the name that it had when it came there. */
export function renameWidgetsOfFile(fileId: string, from: string, to: string): void {
  const named = selectWidgets('trashed_at IS NULL AND title = ? AND instr(content, ?)', from, fileId)
  rename(
    named.filter(({ kind, content }) => FILE_KINDS.has(kind) && fileIdFromContent(content) === fileId),
    to,
  )
}

/** The record of a meeting lies on its desk under the meeting's name. */
export const renameWidgetsOfMeeting = (meetingId: string, from: string, to: string): void =>
  rename(selectWidgets("trashed_at IS NULL AND kind = 'meeting-record' AND trim(content) = ? AND title = ?", meetingId, from), to)

function rename(widgets: readonly Widget[], to: string): void {
  for (const { id, taskId, syncGroupId } of widgets) {
    if (syncGroupId) writeToGroup(syncGroupId, { title: to })
    else writeWidget(id, { title: to })
    notify('deskChanged', taskId)
  }
}

// ── changes ──────────────────────────────────────────────────────────────────
type Noted = Pick<ShownChange, 'type' | 'at' | 'isReceived'>

/** What another device wrote is as old as it was there: the first sync would make a whole workspace new. */
const writtenAt = (id: string): number =>
  sqlValue<[{ id: string }], number | null>(
    `SELECT max(at) FROM (SELECT updated_at AS at FROM documents WHERE id = @id UNION ALL SELECT updated_at FROM zv_tables WHERE id = @id
     UNION ALL SELECT max(updated_at, coalesce(trashed_at, 0)) FROM zv_rows WHERE table_id = @id)`,
  ).get({ id }) ?? 0

/** Lists go by these dates. Each device works them out for itself, so there is nothing to send. */
export function dateShowing(table: 'widgets' | 'documents', ids: readonly string[], at: number): void {
  const older = `FROM ${table} WHERE id IN (SELECT value FROM json_each(@ids)) AND updated_at < @at - ${FINEST_DATE_MS}`
  const list = JSON.stringify(ids)
  if (!sqlValue<[object], number>(`SELECT 1 ${older} LIMIT 1`).get({ at, ids: list })) return
  asSyncApply(() => sql(`UPDATE ${table} SET updated_at = @at WHERE id IN (SELECT id ${older})`).run({ at, ids: list }))
}

function tell(id: string, { type, at: notedAt, isReceived }: Noted): void {
  const widgets = widgetsShowing(id, type)
  if (!widgets.length && type === 'document') return
  const at = isReceived ? writtenAt(id) : notedAt
  dateShowing(
    'widgets',
    widgets.map((widget) => widget.id),
    at,
  )
  notify('shownChanged', id, { type, widgets, at, isReceived })
}

/** Copies that have just been made. */
const fresh = new Set<string>()
/** They are new, and nothing in them has changed: no wire or agent is to run for them, and no desk has news. */
export function tellNoChangeOf(copies: readonly string[]): void {
  for (const id of copies) fresh.add(id)
  // Notices go out before.
  setImmediate(() => {
    for (const id of copies) fresh.delete(id)
  })
}

/** Returns what ends it. */
export function followShownRecords(pace = PACE_MS): () => void {
  const waiting = new Map<string, Noted>()
  /** Told less than a second ago. */
  const resting = new Map<string, NodeJS.Timeout>()
  let turn: NodeJS.Immediate | null = null
  const soon = () => {
    turn ??= setImmediate(tellWaiting)
  }
  const rest = (id: string) => {
    const wake = () => {
      resting.delete(id)
      if (waiting.has(id)) soon()
    }
    resting.set(id, setTimeout(wake, pace).unref())
  }
  // A first sync brings thousands.
  const tellWaiting = () => {
    turn = null
    if (!databaseIsOpen()) return waiting.clear()
    const end = performance.now() + SLICE_MS
    for (const [id, noted] of waiting) {
      if (resting.has(id)) continue
      if (performance.now() > end) return soon()
      waiting.delete(id)
      rest(id)
      try {
        tell(id, noted)
      } catch (error) {
        console.error('[db] what shows a changed record was not told:', error)
      }
    }
  }
  const follow = (type: RecordType) => (id: string, _: unknown, isReceived: boolean) => {
    if (fresh.has(id)) return
    // Of two writers the one here counts: what runs by itself has to run for it.
    waiting.set(id, { type, at: Date.now(), isReceived: isReceived && (waiting.get(id)?.isReceived ?? true) })
    if (!resting.has(id)) soon()
  }
  const forget = () => {
    for (const timer of resting.values()) clearTimeout(timer)
    if (turn) clearImmediate(turn)
    turn = null
    resting.clear()
    waiting.clear()
  }
  const ends = [
    onNotice('documentBodyChanged', follow('document')),
    onNotice('tableRowsChanged', follow('table')),
    onNotice('tableChanged', follow('table')),
    onDatabaseClose(forget),
    forget,
  ]
  return () => {
    for (const end of ends) end()
  }
}
