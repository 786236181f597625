// Knowledge entries, vectors, long-term memory and the passages that search reads.
import { ORG } from './core.ts'
import { type Db, ensureTable, ensureTrigger, hasTable, tableColumns } from './tools.ts'

export function ensureKnowledgeSchema(db: Db): void {
  ensureTable(db, 'zv_knowledge', {
    columns: `id TEXT PRIMARY KEY, title TEXT NOT NULL DEFAULT 'Untitled entry', tags_json TEXT NOT NULL DEFAULT '[]',
      pinned INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL`,
    later: { org_id: ORG, source_kind: 'TEXT', source_id: 'TEXT' },
    end: "body TEXT NOT NULL DEFAULT ''",
  })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_zv_knowledge_order ON zv_knowledge(pinned DESC, updated_at DESC);
    CREATE INDEX IF NOT EXISTS idx_zv_knowledge_org ON zv_knowledge(org_id);
  `)
  ensureTable(db, 'zv_embeddings', {
    columns: 'item_type TEXT NOT NULL, item_id TEXT NOT NULL, model TEXT, dim INTEGER, updated_at INTEGER',
    later: { org_id: ORG },
    end: 'vector_json TEXT, PRIMARY KEY (item_type, item_id)',
  })
  db.exec(`
    CREATE TABLE IF NOT EXISTS zv_document_metadata (doc_id TEXT PRIMARY KEY, summary TEXT NOT NULL DEFAULT '', category TEXT NOT NULL DEFAULT '',
      language TEXT NOT NULL DEFAULT '', model TEXT NOT NULL DEFAULT '', entities_json TEXT NOT NULL DEFAULT '[]',
      dates_json TEXT NOT NULL DEFAULT '[]', keywords_json TEXT NOT NULL DEFAULT '[]', word_count INTEGER NOT NULL DEFAULT 0, enriched_at INTEGER);
    CREATE TABLE IF NOT EXISTS zv_local_ai_ledger (pass TEXT NOT NULL, source_id TEXT NOT NULL, org_id TEXT NOT NULL,
      content_hash TEXT NOT NULL, updated_at INTEGER NOT NULL, PRIMARY KEY (pass, source_id, org_id));
  `)
}

export function ensureMemorySchema(db: Db): void {
  ensureTable(db, 'zv_memory', {
    columns: `id TEXT PRIMARY KEY, kind TEXT NOT NULL DEFAULT 'fact', text TEXT NOT NULL, subject TEXT NOT NULL DEFAULT '',
      due TEXT NOT NULL DEFAULT '', source_ref TEXT NOT NULL DEFAULT '', source TEXT NOT NULL DEFAULT 'user', confidence REAL NOT NULL DEFAULT 1,
      active INTEGER NOT NULL DEFAULT 1, dedup_key TEXT NOT NULL DEFAULT '', created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL`,
    later: { org_id: ORG, superseded_by: 'TEXT' },
  })
  // Earlier releases had one key for all organisations, so that a fact known in one was refused in the next.
  const older = db
    .prepare<[], string>(
      `SELECT list.name FROM pragma_index_list('zv_memory') list WHERE list."unique" = 1 AND list.origin = 'c'
       AND (SELECT group_concat(name) FROM pragma_index_info(list.name)) = 'dedup_key'`,
    )
    .pluck()
    .all()
  for (const name of older) db.exec(`DROP INDEX "${name}"`)
  db.exec(`
    CREATE UNIQUE INDEX IF NOT EXISTS idx_zv_memory_org_dedup ON zv_memory(org_id, dedup_key);
    CREATE INDEX IF NOT EXISTS idx_zv_memory_active ON zv_memory(active, updated_at DESC);
    CREATE INDEX IF NOT EXISTS idx_zv_memory_subject ON zv_memory(subject);
  `)
}

/** Passages and their full-text index, which shares the passage's number: deleting by id would read the whole index. */
export function ensureChunkTables(db: Db): void {
  // An index made before the number existed is derived data: it is dropped and filled again.
  if (hasTable(db, 'zv_chunks') && !tableColumns(db, 'zv_chunks').includes('number'))
    db.exec('DROP TABLE zv_chunks; DROP TABLE IF EXISTS zv_chunks_fts; DROP TABLE IF EXISTS zv_chunk_ledger;')
  db.exec(`
    CREATE TABLE IF NOT EXISTS zv_chunks (number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, source_type TEXT NOT NULL, source_id TEXT NOT NULL,
      chunk_index INTEGER NOT NULL, title TEXT NOT NULL DEFAULT '', text TEXT NOT NULL, content_hash TEXT NOT NULL, room_id TEXT, chunk_date INTEGER,
      source_kind TEXT, sensitivity TEXT, org_id ${ORG}, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
    CREATE INDEX IF NOT EXISTS idx_zv_chunks_source ON zv_chunks(source_type, source_id);
    CREATE INDEX IF NOT EXISTS idx_zv_chunks_source_id ON zv_chunks(source_id);
    CREATE INDEX IF NOT EXISTS idx_zv_chunks_org ON zv_chunks(org_id);
    CREATE INDEX IF NOT EXISTS idx_zv_chunks_room ON zv_chunks(room_id);
    CREATE INDEX IF NOT EXISTS idx_zv_chunks_date ON zv_chunks(chunk_date DESC);
    CREATE INDEX IF NOT EXISTS idx_zv_chunks_kind ON zv_chunks(source_kind);
    CREATE TABLE IF NOT EXISTS zv_chunk_ledger (source_type TEXT NOT NULL, source_id TEXT NOT NULL, org_id ${ORG}, content_hash TEXT NOT NULL,
      chunk_count INTEGER NOT NULL, updated_at INTEGER NOT NULL, PRIMARY KEY (source_type, source_id));
    CREATE VIRTUAL TABLE IF NOT EXISTS zv_chunks_fts USING fts5(chunk_id UNINDEXED, org_id UNINDEXED, title, text);
  `)
  const add =
    'INSERT INTO zv_chunks_fts (rowid, chunk_id, org_id, title, text) VALUES (new.number, new.id, new.org_id, new.title, new.text);'
  const drop = 'DELETE FROM zv_chunks_fts WHERE rowid = old.number;'
  ensureTrigger(db, 'zv_chunks_fts_ai', `CREATE TRIGGER zv_chunks_fts_ai AFTER INSERT ON zv_chunks BEGIN ${add} END`)
  ensureTrigger(db, 'zv_chunks_fts_ad', `CREATE TRIGGER zv_chunks_fts_ad AFTER DELETE ON zv_chunks BEGIN ${drop} END`)
  ensureTrigger(db, 'zv_chunks_fts_au', `CREATE TRIGGER zv_chunks_fts_au AFTER UPDATE ON zv_chunks BEGIN ${drop} ${add} END`)
}
