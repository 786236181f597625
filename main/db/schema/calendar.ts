// Time blocks, linked calendars with their events, and contacts.
import { ORG, SYNC_MARKS } from './core.ts'
import { type Db, ensureColumns, ensureTable, findCheck, rebuildTable, tableDefinition } from './tools.ts'

export function ensureTimeBlockSchema(db: Db): void {
  ensureTable(db, 'time_blocks', {
    columns: `id TEXT PRIMARY KEY, task_id TEXT REFERENCES nodes(id) ON DELETE CASCADE, title TEXT NOT NULL DEFAULT '',
      start_ms INTEGER NOT NULL, duration_min INTEGER NOT NULL, status TEXT NOT NULL DEFAULT 'planned',
      created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL`,
    later: {
      org_id: ORG,
      recurrence: 'TEXT',
      series_id: 'TEXT',
      trashed_at: 'INTEGER',
      ...SYNC_MARKS,
      meeting_json: 'TEXT',
      origin: "TEXT NOT NULL DEFAULT 'manual'",
      locked: 'INTEGER NOT NULL DEFAULT 0',
      push_policy: "TEXT NOT NULL DEFAULT 'local'",
      transparency: 'TEXT',
      visibility: 'TEXT',
      external_event_id: 'TEXT',
      external_calendar_id: 'TEXT',
      calendar_id: 'TEXT',
      external_etag: 'TEXT',
      sync_state: 'TEXT',
      last_synced_at: 'INTEGER',
      file_uid: 'TEXT',
      file_sequence: 'INTEGER',
      time_zone: 'TEXT',
    },
  })
  migrateTimeBlocksStatusCheck(db)
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_time_blocks_start ON time_blocks(start_ms);
    CREATE INDEX IF NOT EXISTS idx_time_blocks_task ON time_blocks(task_id);
    CREATE INDEX IF NOT EXISTS idx_time_blocks_series ON time_blocks(series_id);
    CREATE INDEX IF NOT EXISTS idx_time_blocks_org ON time_blocks(org_id);
    CREATE INDEX IF NOT EXISTS idx_time_blocks_needs_sync ON time_blocks(needs_sync) WHERE needs_sync = 1;
  `)
}

/** Earlier releases allowed two statuses only; any text is kept now. */
export function migrateTimeBlocksStatusCheck(db: Db): void {
  const definition = tableDefinition(db, 'time_blocks')
  if (!definition || !findCheck(definition, 'status')) return
  rebuildTable(db, 'time_blocks', (old) => {
    const check = findCheck(old, 'status')
    return check ? old.slice(0, check.from) + old.slice(check.to) : old
  })
}

export function ensureExternalCalendarSchema(db: Db): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS external_accounts (id TEXT PRIMARY KEY, provider TEXT NOT NULL, email TEXT, token_cipher TEXT NOT NULL,
      created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
  `)
  ensureTable(db, 'external_calendars', {
    columns: `id TEXT PRIMARY KEY, provider TEXT NOT NULL, name TEXT NOT NULL, color TEXT, source_ref TEXT NOT NULL,
      account_id TEXT REFERENCES external_accounts(id) ON DELETE CASCADE, enabled INTEGER NOT NULL DEFAULT 1,
      last_sync_at INTEGER, last_sync_error TEXT, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL`,
    later: { sync_mode: "TEXT NOT NULL DEFAULT 'read'", push_target_id: 'TEXT', is_default: 'INTEGER NOT NULL DEFAULT 0' },
  })
  ensureTable(db, 'external_events', {
    columns: `id TEXT PRIMARY KEY, calendar_id TEXT NOT NULL REFERENCES external_calendars(id) ON DELETE CASCADE, uid TEXT NOT NULL,
      title TEXT NOT NULL DEFAULT '', description TEXT, location TEXT, start_ms INTEGER NOT NULL, end_ms INTEGER NOT NULL,
      all_day INTEGER NOT NULL DEFAULT 0, status TEXT, organizer TEXT, url TEXT, updated_at INTEGER NOT NULL`,
    later: { attendees: 'TEXT', conference_url: 'TEXT', conference_kind: 'TEXT', self_response: 'TEXT', series_id: 'TEXT' },
  })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_ext_events_start ON external_events(start_ms);
    CREATE INDEX IF NOT EXISTS idx_ext_events_cal ON external_events(calendar_id);
  `)
}

export function ensureContactsSchema(db: Db): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS contacts (id TEXT PRIMARY KEY, name TEXT NOT NULL, email TEXT, phone TEXT, company TEXT, role TEXT,
      address TEXT, notes TEXT, kind TEXT NOT NULL DEFAULT 'guest', account_id TEXT, tags TEXT,
      created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
  `)
  ensureColumns(db, 'contacts', { address: 'TEXT' })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_contacts_email ON contacts(email);
    CREATE TABLE IF NOT EXISTS contact_links (contact_id TEXT NOT NULL REFERENCES contacts(id) ON DELETE CASCADE,
      node_id TEXT NOT NULL REFERENCES nodes(id) ON DELETE CASCADE, created_at INTEGER NOT NULL, PRIMARY KEY (contact_id, node_id));
    CREATE INDEX IF NOT EXISTS idx_contact_links_node ON contact_links(node_id);
  `)
}
