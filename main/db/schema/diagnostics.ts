// Errors and usage counts, kept on this computer.
import type { Db } from './tools.ts'

export function ensureDiagnosticsSchema(db: Db): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS crash_events (id TEXT PRIMARY KEY, ts INTEGER NOT NULL, source TEXT NOT NULL, kind TEXT NOT NULL, message TEXT NOT NULL,
      stack TEXT, component_stack TEXT, app_version TEXT, context TEXT, forwarded INTEGER NOT NULL DEFAULT 0);
    CREATE INDEX IF NOT EXISTS idx_crash_events_ts ON crash_events(ts DESC);
    CREATE TABLE IF NOT EXISTS usage_counters (key TEXT PRIMARY KEY, value INTEGER NOT NULL DEFAULT 0);
  `)
}
