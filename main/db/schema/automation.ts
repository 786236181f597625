// Apps, forms, agreements, flows, reports, the local API and the vault.
import { ORG } from './core.ts'
import { type Db, ensureTable } from './tools.ts'

const TIMES = 'created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL'
const later = { org_id: ORG } as const
/**
 * The day that was chosen for what comes every month: a shorter month has its last day instead, the next one this day again. So it is with the
 * time of day on the night that lacks it.
 */
const withChosenTime = { ...later, month_day: 'INTEGER', time_of_day: 'INTEGER' } as const

export function ensureAutomationSchema(db: Db): void {
  ensureTable(db, 'zv_apps', {
    columns: `id TEXT PRIMARY KEY, name TEXT NOT NULL DEFAULT 'Untitled app', icon TEXT NOT NULL DEFAULT 'widgets',
      components_json TEXT NOT NULL DEFAULT '[]', ${TIMES}`,
    later,
  })
  ensureTable(db, 'zv_forms', {
    columns: `id TEXT PRIMARY KEY, title TEXT NOT NULL DEFAULT 'Untitled form', description TEXT NOT NULL DEFAULT '', table_id TEXT NOT NULL, ${TIMES}`,
    later,
  })
  ensureTable(db, 'zv_sign_requests', {
    columns: `id TEXT PRIMARY KEY, title TEXT NOT NULL DEFAULT 'Untitled agreement', body TEXT NOT NULL DEFAULT '', status TEXT NOT NULL DEFAULT 'draft',
      signers TEXT NOT NULL DEFAULT '[]', audit TEXT NOT NULL DEFAULT '[]', certificate TEXT, ${TIMES}, completed_at INTEGER`,
    later,
  })
  ensureTable(db, 'zv_flows', {
    columns: `id TEXT PRIMARY KEY, title TEXT NOT NULL, enabled INTEGER NOT NULL DEFAULT 1, trigger_json TEXT NOT NULL DEFAULT '{"kind":"manual"}',
      actions_json TEXT NOT NULL DEFAULT '[]', last_run_at INTEGER, last_status TEXT, last_log TEXT, next_run_at INTEGER, ${TIMES}`,
    // Something has happened that the flow has yet to answer.
    later: { ...withChosenTime, event_waits: 'INTEGER NOT NULL DEFAULT 0' },
  })
  ensureTable(db, 'zv_reports', {
    columns: `id TEXT PRIMARY KEY, title TEXT NOT NULL, source_table_ids TEXT NOT NULL DEFAULT '[]', schedule TEXT NOT NULL DEFAULT 'manual',
      recipients TEXT NOT NULL DEFAULT '[]', last_run_at INTEGER, last_output TEXT, last_output_is_ai INTEGER NOT NULL DEFAULT 0,
      next_run_at INTEGER, ${TIMES}`,
    later: withChosenTime,
  })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_zv_apps_updated ON zv_apps(updated_at DESC);
    CREATE INDEX IF NOT EXISTS idx_zv_forms_updated ON zv_forms(updated_at DESC);
    CREATE INDEX IF NOT EXISTS idx_zv_sign_updated ON zv_sign_requests(updated_at DESC);
    CREATE TABLE IF NOT EXISTS zv_api_tokens (id TEXT PRIMARY KEY, name TEXT NOT NULL, token_hash TEXT NOT NULL,
      scopes_json TEXT NOT NULL DEFAULT '["read"]', created_at INTEGER NOT NULL, last_used_at INTEGER);
    CREATE TABLE IF NOT EXISTS zv_api_config (id INTEGER PRIMARY KEY CHECK (id = 1), enabled INTEGER NOT NULL DEFAULT 0, port INTEGER NOT NULL DEFAULT 8787);
  `)
}

export function ensureVaultSchema(db: Db): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS vault_meta (id INTEGER PRIMARY KEY CHECK (id = 1), salt TEXT NOT NULL, verifier_iv TEXT NOT NULL,
      verifier_ciphertext TEXT NOT NULL, iterations INTEGER NOT NULL, ${TIMES});
  `)
  ensureTable(db, 'vault_entries', {
    columns: `id TEXT PRIMARY KEY, title TEXT NOT NULL, url TEXT, username TEXT, iv TEXT NOT NULL, ciphertext TEXT NOT NULL,
      sort_order INTEGER NOT NULL DEFAULT 0, ${TIMES}`,
    later,
  })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_vault_entries_sort ON vault_entries(sort_order);
    CREATE INDEX IF NOT EXISTS idx_vault_entries_org ON vault_entries(org_id);
    CREATE TABLE IF NOT EXISTS energy_log (id TEXT PRIMARY KEY, ts INTEGER NOT NULL, level TEXT NOT NULL CHECK (level IN ('low', 'medium', 'high')));
    CREATE INDEX IF NOT EXISTS idx_energy_log_ts ON energy_log(ts);
  `)
}
