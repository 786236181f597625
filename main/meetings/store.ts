// The records of meetings.

import { type MeetingDraft, type MeetingPatch, type MeetingRecord, parseBrief } from '../../shared/meetings/records.ts'
import { newId } from '../../shared/newId.ts'
import { isTime } from '../../shared/plans/days.ts'
import { parseTextList } from '../../shared/records/common.ts'
import { getActiveOrgId } from '../db/session.ts'
import { renameWidgetsOfMeeting } from '../db/shown.ts'
import { inTransaction, sql, updateColumns } from '../db/statements.ts'
import { deleteAudioFor } from './audio.ts'

type Row = Omit<MeetingRecord, 'actionItems' | 'record'> & { actionItems: string; record: string | null }

const select = (rest: string) =>
  `SELECT id, title, transcript, summary, action_items_json AS actionItems, duration_sec AS durationSec, record_json AS record,
   desk_node_id AS deskNodeId, series_id AS seriesId, block_id AS blockId, created_at AS createdAt, updated_at AS updatedAt
   FROM zv_meetings WHERE ${rest}`
const rowToMeeting = (row: Row): MeetingRecord => ({ ...row, actionItems: parseTextList(row.actionItems), record: parseBrief(row.record) })

/** Those of the active organisation, newest first. */
export function listMeetings(): MeetingRecord[] {
  return sql<[string], Row>(select('org_id = ? ORDER BY created_at DESC, id')).all(getActiveOrgId()).map(rowToMeeting)
}

/** In any organisation. */
export function getMeeting(id: string): MeetingRecord | null {
  const row = sql<[string], Row>(select('id = ?')).get(id)
  return row ? rowToMeeting(row) : null
}

const whole = (seconds: number | null | undefined) => (typeof seconds === 'number' ? Math.round(seconds) : null)

export function createMeeting(draft: MeetingDraft): MeetingRecord {
  const id = newId()
  const now = Date.now()
  const { createdAt } = draft
  sql(
    `INSERT INTO zv_meetings (id, title, transcript, summary, action_items_json, duration_sec, series_id, block_id, org_id, created_at, updated_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    id,
    draft.title ?? 'Untitled meeting',
    draft.transcript ?? '',
    draft.summary ?? '',
    JSON.stringify(draft.actionItems ?? []),
    whole(draft.durationSec),
    draft.seriesId ?? null,
    draft.blockId ?? null,
    getActiveOrgId(),
    isTime(createdAt) ? createdAt : now,
    now,
  )
  return getMeeting(id) as MeetingRecord
}

export function updateMeeting(id: string, patch: MeetingPatch): MeetingRecord | null {
  const columns: Record<string, unknown> = { updated_at: Date.now() }
  for (const key of ['title', 'transcript', 'summary'] as const) if (typeof patch[key] === 'string') columns[key] = patch[key]
  if (Array.isArray(patch.actionItems)) columns.action_items_json = JSON.stringify(patch.actionItems)
  if (patch.durationSec !== undefined) columns.duration_sec = whole(patch.durationSec)
  if (patch.record !== undefined) columns.record_json = patch.record ? JSON.stringify(patch.record) : null
  if (patch.deskNodeId !== undefined) columns.desk_node_id = patch.deskNodeId
  const { title } = patch
  return inTransaction(() => {
    const before = typeof title === 'string' ? getMeeting(id)?.title : undefined
    if (!updateColumns('zv_meetings', id, columns)) return null
    if (typeof title === 'string' && before !== undefined && title !== before) renameWidgetsOfMeeting(id, before, title)
    return getMeeting(id)
  })
}

export async function deleteMeeting(id: string): Promise<boolean> {
  const isDeleted = inTransaction(() => {
    sql('DELETE FROM zv_transcript_segments WHERE meeting_id = ?').run(id)
    return sql('DELETE FROM zv_meetings WHERE id = ?').run(id).changes > 0
  })
  await deleteAudioFor(id)
  return isDeleted
}
