// Meetings with their transcripts, and what plans keep beside their tasks.
import { ORG } from './core.ts'
import { type Db, ensureTable, ensureTrigger } from './tools.ts'

export function ensureMeetingSchema(db: Db): void {
  ensureTable(db, 'zv_meetings', {
    columns: `id TEXT PRIMARY KEY, title TEXT NOT NULL DEFAULT 'Untitled meeting', action_items_json TEXT NOT NULL DEFAULT '[]',
      duration_sec INTEGER, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL`,
    later: { org_id: ORG, desk_node_id: 'TEXT', series_id: 'TEXT', block_id: 'TEXT', record_json: 'TEXT' },
    end: "summary TEXT NOT NULL DEFAULT '', transcript TEXT NOT NULL DEFAULT ''",
  })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_zv_meetings_created ON zv_meetings(created_at DESC);
    CREATE INDEX IF NOT EXISTS idx_zv_meetings_series ON zv_meetings(series_id, created_at);
    CREATE TABLE IF NOT EXISTS zv_transcript_segments (id TEXT PRIMARY KEY, meeting_id TEXT NOT NULL, speaker_account_id TEXT,
      speaker_name TEXT NOT NULL DEFAULT '', start_ms INTEGER NOT NULL, end_ms INTEGER NOT NULL, text TEXT NOT NULL, confidence REAL,
      created_at INTEGER NOT NULL);
    CREATE INDEX IF NOT EXISTS idx_zv_segments_meeting ON zv_transcript_segments(meeting_id, start_ms);
  `)
}

/** The full-text index over transcripts; its row has the segment's row number, since deleting by id would read the whole index. */
export function ensureSegmentFts(db: Db): void {
  db.exec('CREATE VIRTUAL TABLE IF NOT EXISTS zv_segments_fts USING fts5(segment_id UNINDEXED, meeting_id UNINDEXED, text)')
  const add = 'INSERT INTO zv_segments_fts (rowid, segment_id, meeting_id, text) VALUES (new.rowid, new.id, new.meeting_id, new.text);'
  const drop = 'DELETE FROM zv_segments_fts WHERE rowid = old.rowid;'
  const on = (when: string, name: string, body: string) =>
    ensureTrigger(db, name, `CREATE TRIGGER ${name} AFTER ${when} ON zv_transcript_segments BEGIN ${body} END`)
  on('INSERT', 'zv_segments_fts_ai', add)
  on('DELETE', 'zv_segments_fts_ad', drop)
  on('UPDATE', 'zv_segments_fts_au', `${drop} ${add}`)
  // A copied database closes gaps in the row numbers, which always moves the last row: one comparison finds every shift.
  const newest = db
    .prepare<[], { row: number; id: string }>('SELECT rowid AS row, id FROM zv_transcript_segments ORDER BY rowid DESC LIMIT 1')
    .get()
  const indexed = db
    .prepare<[], { row: number; id: string }>('SELECT rowid AS row, segment_id AS id FROM zv_segments_fts ORDER BY rowid DESC LIMIT 1')
    .get()
  if (newest?.row === indexed?.row && newest?.id === indexed?.id) return
  db.exec(`
    DELETE FROM zv_segments_fts;
    INSERT INTO zv_segments_fts (rowid, segment_id, meeting_id, text) SELECT rowid, id, meeting_id, text FROM zv_transcript_segments;
  `)
}

export function ensurePlanSchema(db: Db): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS zv_task_deps (id TEXT PRIMARY KEY, pred_id TEXT NOT NULL REFERENCES nodes(id) ON DELETE CASCADE,
      succ_id TEXT NOT NULL REFERENCES nodes(id) ON DELETE CASCADE, dep_type TEXT NOT NULL DEFAULT 'FS', lag_days INTEGER NOT NULL DEFAULT 0,
      created_at INTEGER NOT NULL, UNIQUE (pred_id, succ_id));
    CREATE INDEX IF NOT EXISTS idx_zv_task_deps_succ ON zv_task_deps(succ_id);
    CREATE INDEX IF NOT EXISTS idx_zv_task_deps_pred ON zv_task_deps(pred_id);
    CREATE TABLE IF NOT EXISTS zv_project_calendars (project_id TEXT PRIMARY KEY REFERENCES nodes(id) ON DELETE CASCADE,
      working_days TEXT NOT NULL DEFAULT '[false,true,true,true,true,true,false]', holidays_json TEXT NOT NULL DEFAULT '[]', updated_at INTEGER NOT NULL);
    CREATE TABLE IF NOT EXISTS zv_project_baselines (id TEXT PRIMARY KEY, project_id TEXT NOT NULL REFERENCES nodes(id) ON DELETE CASCADE,
      name TEXT NOT NULL, tasks_json TEXT NOT NULL, created_at INTEGER NOT NULL);
    CREATE INDEX IF NOT EXISTS idx_zv_project_baselines_project ON zv_project_baselines(project_id, created_at DESC);
  `)
}
