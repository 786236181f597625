// What an outside program may reach: live records of the organisation that is open. The stores find those of any other too.
import { getActiveOrgId } from '../../db/session.ts'
import { sqlValue } from '../../db/statements.ts'

const LIVE = {
  nodes: 'SELECT 1 FROM nodes WHERE id = ? AND org_id = ? AND trashed_at IS NULL',
  documents: 'SELECT 1 FROM documents WHERE id = ? AND org_id = ? AND trashed_at IS NULL',
  zv_tables: 'SELECT 1 FROM zv_tables WHERE id = ? AND org_id = ? AND trashed_at IS NULL',
  time_blocks: 'SELECT 1 FROM time_blocks WHERE id = ? AND org_id = ? AND trashed_at IS NULL',
  widgets: `SELECT 1 FROM widgets JOIN nodes ON nodes.id = widgets.task_id
    WHERE widgets.id = ? AND nodes.org_id = ? AND widgets.trashed_at IS NULL AND nodes.trashed_at IS NULL`,
  zv_knowledge: 'SELECT 1 FROM zv_knowledge WHERE id = ? AND org_id = ?',
  zv_meetings: 'SELECT 1 FROM zv_meetings WHERE id = ? AND org_id = ?',
  zv_flows: 'SELECT 1 FROM zv_flows WHERE id = ? AND org_id = ?',
  zv_files: 'SELECT 1 FROM zv_files WHERE id = ? AND org_id = ? AND trashed_at IS NULL',
} as const

export const isOwn = (table: keyof typeof LIVE, id: string): boolean =>
  sqlValue<[string, string], number>(LIVE[table]).get(id, getActiveOrgId()) === 1
