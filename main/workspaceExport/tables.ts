// What a readable export of the workspace holds, and what it leaves out and why.

export const FORMAT = 'ombrix.workspace'
export const FORMAT_VERSION = 1

/** Also all that an import takes, so a row can only get where the user's own work lies. */
export const EXPORTED_TABLES = [
  'nodes',
  'widgets',
  'widget_links',
  'documents',
  'zv_tables',
  'zv_rows',
  'zv_knowledge',
  'zv_memory',
  'time_blocks',
  'decisions',
  'zv_meetings',
  'templates',
  'zv_smart_folders',
  'zv_brand_kit',
  'zv_files',
  'doc_comments',
  'zv_node_relations',
  'desk_layouts',
  'dashboard_layouts',
  'zv_snippets',
  'contacts',
  'contact_links',
  'zv_transcript_segments',
  'zv_task_deps',
  'zv_project_calendars',
  'zv_project_baselines',
  'zv_file_tags',
  'zv_flows',
  'zv_reports',
  'zv_apps',
  'zv_forms',
  'zv_sign_requests',
  'zv_custom_widgets',
  'ai_chat_conversations',
  'ai_chat_messages',
  'mail_folders',
  'focus_clusters',
] as const

export const OMITTED = [
  { table: 'events', why: 'the append-only event log — large, and replayable history rather than authored content' },
  { table: 'event_outbox / event_blobs / event_consumer_offsets', why: 'delivery bookkeeping for the event log' },
  { table: 'zv_chunks / zv_chunks_fts / zv_embeddings', why: 'derived search indexes; rebuilt automatically from the content above' },
  { table: 'zv_document_metadata', why: 'derived AI enrichment; regenerated locally and free' },
  { table: 'activity_log / browsing_history / focus_sessions / energy_log', why: 'personal telemetry, not authored work' },
  {
    table: 'vault_entries / vault_meta',
    why: 'SECURITY: encrypted credentials are never written to a portable file. Export them from the vault deliberately, or not at all',
  },
  { table: 'sessions / sync_meta / connected_apps', why: 'device-local auth and sync state; meaningless on another machine' },
  { table: 'crash_events / usage_counters', why: 'diagnostics' },
] as const

export const filesNote = (totalBytes: number, count: number): string =>
  `File RECORDS are included above; the bytes are not. They live as ordinary files in the directory named here — copy that folder alongside this export to take everything. They are excluded because embedding them would inflate this file enormously (this workspace holds ${(totalBytes / 1e9).toFixed(1)} GB across ${count} files) and would make the export unreadable.`
