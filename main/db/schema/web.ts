// Connected web apps and the user's own widgets.
import { ORG } from './core.ts'
import { type Db, ensureTable } from './tools.ts'

export function ensureWebSchema(db: Db): void {
  ensureTable(db, 'connected_apps', {
    columns: `id TEXT PRIMARY KEY, title TEXT NOT NULL, url TEXT NOT NULL, icon TEXT NOT NULL DEFAULT 'apps', color TEXT,
      sort_order INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL`,
    later: {
      org_id: ORG,
      use_count: 'INTEGER NOT NULL DEFAULT 0',
      last_used_at: 'INTEGER',
      pinned: 'INTEGER NOT NULL DEFAULT 0',
      vault_entry_id: 'TEXT',
      notifications: 'INTEGER NOT NULL DEFAULT 1',
      autofill_enabled: 'INTEGER NOT NULL DEFAULT 1',
      kind: "TEXT NOT NULL DEFAULT 'web'",
      app_path: 'TEXT',
      bundle_id: 'TEXT',
      icon_png_base64: 'TEXT',
    },
  })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_connected_apps_sort ON connected_apps(sort_order, created_at);
    CREATE INDEX IF NOT EXISTS idx_connected_apps_org ON connected_apps(org_id);
    CREATE TABLE IF NOT EXISTS zv_custom_widgets (id TEXT PRIMARY KEY, name TEXT NOT NULL DEFAULT 'Untitled widget', spec TEXT NOT NULL DEFAULT '',
      code TEXT NOT NULL DEFAULT '', icon TEXT NOT NULL DEFAULT 'widgets', net INTEGER NOT NULL DEFAULT 0, width INTEGER NOT NULL DEFAULT 420,
      height INTEGER NOT NULL DEFAULT 360, use_count INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
    CREATE INDEX IF NOT EXISTS idx_zv_custom_widgets_used ON zv_custom_widgets(updated_at DESC);
  `)
}
