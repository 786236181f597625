// The records of the workspace itself: tree, widgets, documents, tables, files and what stands around a desk.
import { type Db, ensureTable } from './tools.ts'

const TIMES = 'created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL'
export const ORG = "TEXT NOT NULL DEFAULT 'personal'"
/** A new row starts marked: it has never been sent. */
export const SYNC_MARKS = { sync_rev: 'INTEGER NOT NULL DEFAULT 0', needs_sync: 'INTEGER NOT NULL DEFAULT 1' } as const

export const NODE_KIND_CHECK = "CHECK (kind IN ('folder', 'task', 'task-item', 'work_item'))"

/** Columns of tasks that plans and the task screens use. */
export const TASK_PLANNING_COLUMNS = {
  planned_start_at: 'INTEGER',
  assignee: 'TEXT',
  depends_on: 'TEXT',
  lag_days: 'INTEGER',
  attachments_json: 'TEXT',
} as const

export function ensureNodeSchema(db: Db): void {
  ensureTable(db, 'nodes', {
    columns: `id TEXT PRIMARY KEY, parent_id TEXT REFERENCES nodes(id) ON DELETE SET NULL,
      kind TEXT NOT NULL ${NODE_KIND_CHECK},
      title TEXT NOT NULL DEFAULT '', description TEXT NOT NULL DEFAULT '',
      status TEXT NOT NULL DEFAULT 'open' CHECK (status IN ('open', 'in_progress', 'done', 'parked')),
      priority INTEGER NOT NULL DEFAULT 3, interest INTEGER NOT NULL DEFAULT 3, importance INTEGER NOT NULL DEFAULT 3,
      sort_order INTEGER NOT NULL DEFAULT 0, ${TIMES}, started_at INTEGER, completed_at INTEGER`,
    later: {
      extensions_minutes: 'INTEGER NOT NULL DEFAULT 0',
      resume_markdown: 'TEXT',
      resume_updated_at: 'INTEGER',
      plan_start: 'INTEGER',
      due_date: 'INTEGER',
      estimate_minutes: 'INTEGER',
      is_milestone: 'INTEGER NOT NULL DEFAULT 0',
      progress_pct: 'REAL NOT NULL DEFAULT 0',
      must_start: 'INTEGER',
      deadline: 'INTEGER',
      cost: 'REAL',
      is_plan: 'INTEGER NOT NULL DEFAULT 0',
      archived: 'INTEGER NOT NULL DEFAULT 0',
      shared_from_handle: 'TEXT',
      org_id: ORG,
      team_id: 'TEXT',
      shared_root_id: 'TEXT',
      trashed_at: 'INTEGER',
      ...SYNC_MARKS,
    },
  })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_nodes_parent ON nodes(parent_id, sort_order);
    CREATE INDEX IF NOT EXISTS idx_nodes_org ON nodes(org_id, kind);
    CREATE INDEX IF NOT EXISTS idx_nodes_shared_root ON nodes(shared_root_id) WHERE shared_root_id IS NOT NULL;
    CREATE INDEX IF NOT EXISTS idx_nodes_trashed ON nodes(trashed_at) WHERE trashed_at IS NOT NULL;
    CREATE INDEX IF NOT EXISTS idx_nodes_needs_sync ON nodes(needs_sync) WHERE needs_sync = 1;
    CREATE TABLE IF NOT EXISTS zv_node_relations (id TEXT PRIMARY KEY, node_a TEXT NOT NULL, node_b TEXT NOT NULL,
      org_id ${ORG}, created_at INTEGER NOT NULL, UNIQUE (node_a, node_b));
    CREATE INDEX IF NOT EXISTS idx_node_relations_a ON zv_node_relations(node_a);
    CREATE INDEX IF NOT EXISTS idx_node_relations_b ON zv_node_relations(node_b);
    CREATE INDEX IF NOT EXISTS idx_node_relations_org ON zv_node_relations(org_id);
  `)
}

/** Widgets whose content is the id of what they show. */
export const SHOWS_RECORD = "kind IN ('table', 'doc', 'sheet', 'slides', 'map', 'design', 'draw')"

export function ensureWidgetSchema(db: Db): void {
  ensureTable(db, 'widgets', {
    columns: `id TEXT PRIMARY KEY, task_id TEXT NOT NULL REFERENCES nodes(id) ON DELETE CASCADE, kind TEXT NOT NULL,
      title TEXT NOT NULL DEFAULT '', x REAL NOT NULL DEFAULT 0, y REAL NOT NULL DEFAULT 0,
      width REAL NOT NULL DEFAULT 260, height REAL NOT NULL DEFAULT 200, z_index INTEGER NOT NULL DEFAULT 0, color TEXT, ${TIMES}`,
    later: {
      status: 'TEXT',
      pinned: 'INTEGER NOT NULL DEFAULT 0',
      pinned_zone: 'TEXT',
      pinned_screen_x: 'REAL',
      pinned_screen_y: 'REAL',
      parent_section_id: 'TEXT',
      layout: 'TEXT',
      source_app_id: 'TEXT',
      mode: 'TEXT',
      living_query: 'TEXT',
      living_generated_at: 'INTEGER',
      living_paused: 'INTEGER NOT NULL DEFAULT 0',
      sync_group_id: 'TEXT',
      archived: 'INTEGER NOT NULL DEFAULT 0',
      trashed_at: 'INTEGER',
      shared_root_id: 'TEXT',
      ...SYNC_MARKS,
    },
    end: "content TEXT NOT NULL DEFAULT ''",
  })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_widgets_task_updated ON widgets(task_id, updated_at);
    CREATE INDEX IF NOT EXISTS idx_widgets_kind ON widgets(kind);
    CREATE INDEX IF NOT EXISTS idx_widgets_shown ON widgets(content) WHERE ${SHOWS_RECORD};
    CREATE INDEX IF NOT EXISTS idx_widgets_sync_group ON widgets(sync_group_id) WHERE sync_group_id IS NOT NULL;
    CREATE INDEX IF NOT EXISTS idx_widgets_shared_root ON widgets(shared_root_id) WHERE shared_root_id IS NOT NULL;
    CREATE INDEX IF NOT EXISTS idx_widgets_trashed ON widgets(trashed_at) WHERE trashed_at IS NOT NULL;
    CREATE INDEX IF NOT EXISTS idx_widgets_needs_sync ON widgets(needs_sync) WHERE needs_sync = 1;

    CREATE TABLE IF NOT EXISTS widget_links (id TEXT PRIMARY KEY,
      source_widget_id TEXT NOT NULL REFERENCES widgets(id) ON DELETE CASCADE,
      target_widget_id TEXT NOT NULL REFERENCES widgets(id) ON DELETE CASCADE,
      task_id TEXT NOT NULL REFERENCES nodes(id) ON DELETE CASCADE,
      type TEXT NOT NULL DEFAULT 'context', verb TEXT NOT NULL DEFAULT '', enabled INTEGER DEFAULT 1,
      last_run_at INTEGER, last_error TEXT, created_at INTEGER NOT NULL, UNIQUE (source_widget_id, target_widget_id));
    CREATE INDEX IF NOT EXISTS idx_widget_links_task ON widget_links(task_id);
    CREATE INDEX IF NOT EXISTS idx_widget_links_target ON widget_links(target_widget_id);

    CREATE TABLE IF NOT EXISTS wire_runs (id TEXT PRIMARY KEY, wire_id TEXT NOT NULL, task_id TEXT, source_widget_id TEXT,
      target_widget_id TEXT, source_label TEXT, wire_type TEXT, verb TEXT, at INTEGER NOT NULL, prev_content TEXT, next_content TEXT);
    CREATE INDEX IF NOT EXISTS idx_wire_runs_wire ON wire_runs(wire_id, at DESC);

    CREATE INDEX IF NOT EXISTS idx_wire_runs_task ON wire_runs(task_id);

    CREATE TABLE IF NOT EXISTS canvas_snapshots (id TEXT PRIMARY KEY, task_id TEXT NOT NULL REFERENCES nodes(id) ON DELETE CASCADE,
      at INTEGER NOT NULL, label TEXT NOT NULL DEFAULT '', widget_count INTEGER NOT NULL, payload TEXT NOT NULL);
    CREATE INDEX IF NOT EXISTS idx_canvas_snapshots_task ON canvas_snapshots(task_id, at DESC);
  `)
}

export function ensureDocumentSchema(db: Db): void {
  // No rule on doc_type: a newer type received from another device is kept.
  ensureTable(db, 'documents', {
    columns: `id TEXT PRIMARY KEY, doc_type TEXT NOT NULL, title TEXT NOT NULL DEFAULT '', archived INTEGER NOT NULL DEFAULT 0, ${TIMES}`,
    later: {
      org_id: ORG,
      team_id: 'TEXT',
      trashed_at: 'INTEGER',
      ...SYNC_MARKS,
      body_rev: 'INTEGER NOT NULL DEFAULT 0',
      shared_root_id: 'TEXT',
      // It came with a shared desk: it goes when the desk is no longer shared with this person.
      from_others: 'INTEGER NOT NULL DEFAULT 0',
    },
    end: 'body TEXT NOT NULL',
  })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_documents_org ON documents(org_id, updated_at DESC);
    CREATE INDEX IF NOT EXISTS idx_documents_trashed ON documents(trashed_at) WHERE trashed_at IS NOT NULL;
    CREATE INDEX IF NOT EXISTS idx_documents_needs_sync ON documents(needs_sync) WHERE needs_sync = 1;
    CREATE INDEX IF NOT EXISTS idx_documents_shared_root ON documents(shared_root_id) WHERE shared_root_id IS NOT NULL;
    CREATE TABLE IF NOT EXISTS doc_snapshots (id TEXT PRIMARY KEY, doc_id TEXT NOT NULL REFERENCES documents(id) ON DELETE CASCADE,
      at INTEGER NOT NULL, label TEXT DEFAULT '', title TEXT DEFAULT '', payload TEXT);
    CREATE INDEX IF NOT EXISTS idx_doc_snapshots_doc ON doc_snapshots(doc_id, at DESC);
  `)
  ensureTable(db, 'doc_comments', {
    columns: `id TEXT PRIMARY KEY, doc_id TEXT NOT NULL REFERENCES documents(id) ON DELETE CASCADE, parent_id TEXT, anchor_id TEXT,
      author TEXT DEFAULT '', body TEXT, resolved INTEGER DEFAULT 0, created_at INTEGER`,
    later: { anchor: 'TEXT' },
  })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_doc_comments_doc ON doc_comments(doc_id, created_at);
    CREATE TABLE IF NOT EXISTS zv_brand_kit (id TEXT PRIMARY KEY, kit_json TEXT, updated_at INTEGER);
  `)
}

export function ensureTableSchema(db: Db): void {
  ensureTable(db, 'zv_tables', {
    columns: `id TEXT PRIMARY KEY, task_id TEXT REFERENCES nodes(id) ON DELETE SET NULL, title TEXT NOT NULL DEFAULT 'Untitled',
      schema_json TEXT NOT NULL DEFAULT '{"columns":[]}', ${TIMES}`,
    later: { org_id: ORG, team_id: 'TEXT', shared_root_id: 'TEXT', trashed_at: 'INTEGER', ...SYNC_MARKS },
  })
  ensureTable(db, 'zv_rows', {
    columns: `id TEXT PRIMARY KEY, table_id TEXT NOT NULL REFERENCES zv_tables(id) ON DELETE CASCADE, sort_order INTEGER NOT NULL DEFAULT 0, ${TIMES}`,
    later: { shared_root_id: 'TEXT', trashed_at: 'INTEGER', ...SYNC_MARKS },
    end: "cells_json TEXT NOT NULL DEFAULT '{}'",
  })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_zv_tables_task ON zv_tables(task_id);
    CREATE INDEX IF NOT EXISTS idx_zv_tables_org ON zv_tables(org_id, updated_at DESC);
    CREATE INDEX IF NOT EXISTS idx_zv_tables_shared_root ON zv_tables(shared_root_id) WHERE shared_root_id IS NOT NULL;
    CREATE INDEX IF NOT EXISTS idx_zv_tables_needs_sync ON zv_tables(needs_sync) WHERE needs_sync = 1;
    CREATE INDEX IF NOT EXISTS idx_zv_rows_table ON zv_rows(table_id, sort_order, created_at);
    CREATE INDEX IF NOT EXISTS idx_zv_rows_shared_root ON zv_rows(shared_root_id) WHERE shared_root_id IS NOT NULL;
    CREATE INDEX IF NOT EXISTS idx_zv_rows_needs_sync ON zv_rows(needs_sync) WHERE needs_sync = 1;
  `)
}

export function ensureFileSchema(db: Db): void {
  // parent_id is no foreign key: an imported desk brings files without their folders.
  ensureTable(db, 'zv_files', {
    columns: `id TEXT PRIMARY KEY, parent_id TEXT, kind TEXT NOT NULL DEFAULT 'file', original_name TEXT NOT NULL DEFAULT '',
      display_name TEXT, mime_type TEXT, size_bytes INTEGER NOT NULL DEFAULT 0, ext TEXT NOT NULL DEFAULT '',
      created_at INTEGER NOT NULL, updated_at INTEGER`,
    later: {
      doc_id: 'TEXT',
      org_id: ORG,
      team_id: 'TEXT',
      trashed_at: 'INTEGER',
      ...SYNC_MARKS,
      // Where the document stands on desks that others have too, for the person's other devices.
      placed_json: 'TEXT',
      // Of what other programs have saved into it, the newest first: by these, computers know whose bytes are older.
      byte_marks: 'TEXT',
    },
  })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_zv_files_parent ON zv_files(parent_id);
    CREATE INDEX IF NOT EXISTS idx_zv_files_doc ON zv_files(doc_id) WHERE doc_id IS NOT NULL;
    CREATE INDEX IF NOT EXISTS idx_zv_files_trashed ON zv_files(trashed_at) WHERE trashed_at IS NOT NULL;
    CREATE INDEX IF NOT EXISTS idx_zv_files_needs_sync ON zv_files(needs_sync) WHERE needs_sync = 1;
    CREATE TABLE IF NOT EXISTS zv_file_tags (entry_id TEXT NOT NULL, tag TEXT NOT NULL, source TEXT NOT NULL DEFAULT 'user', PRIMARY KEY (entry_id, tag));
    CREATE INDEX IF NOT EXISTS idx_zv_file_tags_tag ON zv_file_tags(tag);
    CREATE TABLE IF NOT EXISTS zv_smart_folders (id TEXT PRIMARY KEY, name TEXT NOT NULL, tags_json TEXT NOT NULL DEFAULT '[]',
      search TEXT NOT NULL DEFAULT '', org_id ${ORG}, created_at INTEGER NOT NULL);
  `)
}

/** Snippets, templates, sharing, sessions and the trail. */
export function ensureDeskSideSchema(db: Db): void {
  ensureTable(db, 'templates', {
    columns: `id TEXT PRIMARY KEY, name TEXT NOT NULL, description TEXT NOT NULL DEFAULT '', source_task_id TEXT,
      widgets_json TEXT NOT NULL DEFAULT '[]', created_at INTEGER NOT NULL`,
    // The documents and tables that its widgets show, as they were when it was saved.
    later: { bodies_json: 'TEXT' },
  })
  db.exec(`
    CREATE TABLE IF NOT EXISTS zv_snippets (id TEXT PRIMARY KEY, kind TEXT NOT NULL, name TEXT NOT NULL, description TEXT NOT NULL DEFAULT '',
      body_json TEXT NOT NULL, tags_json TEXT NOT NULL DEFAULT '[]', scope TEXT NOT NULL DEFAULT 'personal', org_id ${ORG}, author_id TEXT,
      revision INTEGER NOT NULL DEFAULT 1, usage_count INTEGER NOT NULL DEFAULT 0, ${TIMES});
    CREATE INDEX IF NOT EXISTS idx_zv_snippets_kind ON zv_snippets(org_id, kind);
    CREATE INDEX IF NOT EXISTS idx_zv_snippets_scope ON zv_snippets(org_id, scope);
    CREATE TABLE IF NOT EXISTS share_links (id TEXT PRIMARY KEY, token TEXT NOT NULL UNIQUE, kind TEXT NOT NULL, entity_id TEXT NOT NULL,
      label TEXT NOT NULL DEFAULT '', scope TEXT NOT NULL CHECK (scope IN ('view', 'copy')), created_at INTEGER NOT NULL, expires_at INTEGER,
      view_count INTEGER NOT NULL DEFAULT 0, revoked INTEGER NOT NULL DEFAULT 0, created_by TEXT);
    CREATE TABLE IF NOT EXISTS shared_with_me (id TEXT PRIMARY KEY, token TEXT NOT NULL UNIQUE, kind TEXT NOT NULL, snapshot_json TEXT NOT NULL,
      from_handle TEXT, accepted_at INTEGER NOT NULL, scope TEXT NOT NULL CHECK (scope IN ('view', 'copy')));
    CREATE TABLE IF NOT EXISTS desk_layouts (user_id TEXT NOT NULL, desk_id TEXT NOT NULL, device_class TEXT NOT NULL, layout_json TEXT NOT NULL,
      updated_at TEXT NOT NULL, PRIMARY KEY (user_id, desk_id, device_class));
    CREATE TABLE IF NOT EXISTS focus_sessions (id TEXT PRIMARY KEY, task_id TEXT, kind TEXT NOT NULL, planned_seconds INTEGER NOT NULL,
      started_at INTEGER NOT NULL, completed_at INTEGER, actual_seconds INTEGER, outcome TEXT, org_id ${ORG});
    CREATE INDEX IF NOT EXISTS idx_focus_sessions_started ON focus_sessions(org_id, started_at DESC);
    CREATE INDEX IF NOT EXISTS idx_focus_sessions_task ON focus_sessions(task_id, started_at DESC);
    CREATE TABLE IF NOT EXISTS focus_clusters (id TEXT PRIMARY KEY, task_id TEXT, shape TEXT NOT NULL, panes_json TEXT NOT NULL DEFAULT '[]',
      ratios_json TEXT NOT NULL DEFAULT '{}', active_pane_id TEXT, ${TIMES}, org_id ${ORG});
    CREATE INDEX IF NOT EXISTS idx_focus_clusters_task ON focus_clusters(task_id);
    CREATE TABLE IF NOT EXISTS activity_log (id TEXT PRIMARY KEY, task_id TEXT, ts INTEGER NOT NULL, kind TEXT NOT NULL, payload TEXT, org_id ${ORG});
    CREATE INDEX IF NOT EXISTS idx_activity_log_task ON activity_log(task_id, ts DESC);
    CREATE INDEX IF NOT EXISTS idx_activity_log_org ON activity_log(org_id, ts DESC);
    CREATE INDEX IF NOT EXISTS idx_activity_log_ts ON activity_log(ts);
    CREATE TABLE IF NOT EXISTS browsing_history (id TEXT PRIMARY KEY, url TEXT NOT NULL, title TEXT NOT NULL DEFAULT '', host TEXT,
      visit_count INTEGER NOT NULL DEFAULT 1, last_visited_at INTEGER NOT NULL, task_id TEXT, org_id ${ORG}, UNIQUE (url, org_id));
    CREATE INDEX IF NOT EXISTS idx_browsing_history_last ON browsing_history(last_visited_at DESC);
    CREATE INDEX IF NOT EXISTS idx_browsing_history_task ON browsing_history(task_id, last_visited_at DESC);
    CREATE TABLE IF NOT EXISTS sync_meta (key TEXT PRIMARY KEY, value TEXT NOT NULL);
  `)
}

/** What happened is never changed or taken back, so the table itself refuses it. */
export function ensureEventSchema(db: Db): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS events (seq INTEGER PRIMARY KEY AUTOINCREMENT, id TEXT NOT NULL UNIQUE, event_type TEXT NOT NULL,
      category TEXT NOT NULL, object_id TEXT, desk_id TEXT, current_state TEXT, state_blob TEXT, change_summary TEXT, recorded_at TEXT NOT NULL,
      actor TEXT NOT NULL, organisation_id TEXT NOT NULL, correlation_id TEXT);
    CREATE INDEX IF NOT EXISTS idx_events_object ON events(object_id);
    CREATE INDEX IF NOT EXISTS idx_events_desk ON events(desk_id);
    CREATE INDEX IF NOT EXISTS idx_events_org ON events(organisation_id, seq);
    CREATE TRIGGER IF NOT EXISTS events_refuse_update BEFORE UPDATE ON events BEGIN SELECT RAISE(ABORT, 'Events are never changed.'); END;
    CREATE TRIGGER IF NOT EXISTS events_refuse_delete BEFORE DELETE ON events BEGIN SELECT RAISE(ABORT, 'Events are never deleted.'); END;
    CREATE TABLE IF NOT EXISTS event_blobs (hash TEXT PRIMARY KEY, data TEXT NOT NULL, size INTEGER NOT NULL);
    CREATE TABLE IF NOT EXISTS event_outbox (event_id TEXT PRIMARY KEY, created_at INTEGER NOT NULL, delivered_at INTEGER);
    CREATE INDEX IF NOT EXISTS idx_event_outbox_created ON event_outbox(created_at);
    CREATE TABLE IF NOT EXISTS event_consumer_offsets (consumer TEXT PRIMARY KEY, seq INTEGER NOT NULL);
    CREATE TABLE IF NOT EXISTS relationships (id TEXT PRIMARY KEY, type TEXT NOT NULL, source_id TEXT NOT NULL, target_id TEXT NOT NULL,
      directed INTEGER NOT NULL, state TEXT NOT NULL, strength REAL NOT NULL, confidence REAL NOT NULL, discovered_by TEXT, confirmed_by TEXT,
      evidence_json TEXT NOT NULL, organisation_id TEXT NOT NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL);
    CREATE INDEX IF NOT EXISTS idx_relationships_source ON relationships(source_id, state);
    CREATE INDEX IF NOT EXISTS idx_relationships_target ON relationships(target_id, state);
    CREATE TABLE IF NOT EXISTS decisions (id TEXT PRIMARY KEY, title TEXT NOT NULL, decision_statement TEXT NOT NULL,
      description TEXT NOT NULL DEFAULT '', owner_json TEXT NOT NULL, state TEXT NOT NULL, related_object_ids TEXT NOT NULL DEFAULT '[]',
      affected_desk_ids TEXT NOT NULL DEFAULT '[]', superseded_by TEXT, correlation_id TEXT, organisation_id TEXT NOT NULL,
      created_at TEXT NOT NULL, updated_at TEXT NOT NULL);
    CREATE INDEX IF NOT EXISTS idx_decisions_org ON decisions(organisation_id, created_at);
    CREATE TABLE IF NOT EXISTS review_points (object_id TEXT NOT NULL, actor TEXT NOT NULL, reviewed_at TEXT NOT NULL, seq INTEGER NOT NULL,
      PRIMARY KEY (object_id, actor));
  `)
}
