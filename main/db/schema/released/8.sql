CREATE TABLE activity_log (id TEXT PRIMARY KEY, task_id TEXT, ts INTEGER NOT NULL, kind TEXT NOT NULL, payload TEXT, org_id TEXT NOT NULL DEFAULT 'personal');
CREATE TABLE agent_invocations (id TEXT PRIMARY KEY, agent_slug TEXT NOT NULL, agent_name TEXT NOT NULL, node_id TEXT,
      node_label TEXT NOT NULL DEFAULT '', root_path TEXT NOT NULL DEFAULT '[]', reply TEXT NOT NULL DEFAULT '', proposals TEXT NOT NULL DEFAULT '[]',
      conversation_turn INTEGER NOT NULL DEFAULT 1, conversation_key TEXT NOT NULL DEFAULT '', invoked_at INTEGER NOT NULL);
CREATE TABLE agent_outcomes (id TEXT PRIMARY KEY, invocation_id TEXT NOT NULL REFERENCES agent_invocations(id) ON DELETE CASCADE,
      agent_slug TEXT NOT NULL, proposal_id TEXT NOT NULL, proposal_kind TEXT NOT NULL,
      action TEXT NOT NULL CHECK (action IN ('applied', 'dismissed', 'undone')), created_entity_ref TEXT, at INTEGER NOT NULL);
CREATE TABLE ai_chat_conversations (id TEXT PRIMARY KEY, task_id TEXT, title TEXT NOT NULL DEFAULT '', created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal', linked_desks_json TEXT, context_json TEXT, mode TEXT NOT NULL DEFAULT 'chat', web_search INTEGER NOT NULL DEFAULT 1);
CREATE TABLE ai_chat_messages (id TEXT PRIMARY KEY, conversation_id TEXT NOT NULL, role TEXT NOT NULL, content TEXT NOT NULL DEFAULT '', ts INTEGER NOT NULL,
      proposals_json TEXT, applied_json TEXT, created_at INTEGER NOT NULL, sources_json TEXT, question_json TEXT, trace_json TEXT, mentions_json TEXT, blocks_json TEXT, grounding_json TEXT);
CREATE TABLE browsing_history (id TEXT PRIMARY KEY, url TEXT NOT NULL, title TEXT NOT NULL DEFAULT '', host TEXT,
      visit_count INTEGER NOT NULL DEFAULT 1, last_visited_at INTEGER NOT NULL, task_id TEXT, org_id TEXT NOT NULL DEFAULT 'personal', UNIQUE (url, org_id));
CREATE TABLE canvas_snapshots (id TEXT PRIMARY KEY, task_id TEXT NOT NULL REFERENCES nodes(id) ON DELETE CASCADE,
      at INTEGER NOT NULL, label TEXT NOT NULL DEFAULT '', widget_count INTEGER NOT NULL, payload TEXT NOT NULL);
CREATE TABLE change_log (id TEXT PRIMARY KEY, partition_key TEXT NOT NULL, seq INTEGER, occurred_at TEXT NOT NULL,
      object_type TEXT NOT NULL, object_id TEXT NOT NULL, field TEXT NOT NULL, data_class TEXT NOT NULL, actor TEXT NOT NULL, payload TEXT NOT NULL,
      synced INTEGER DEFAULT 0, created_at INTEGER NOT NULL);
CREATE TABLE connected_apps (id TEXT PRIMARY KEY, title TEXT NOT NULL, url TEXT NOT NULL, icon TEXT NOT NULL DEFAULT 'apps', color TEXT,
      sort_order INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal', use_count INTEGER NOT NULL DEFAULT 0, last_used_at INTEGER, pinned INTEGER NOT NULL DEFAULT 0, vault_entry_id TEXT, notifications INTEGER NOT NULL DEFAULT 1, autofill_enabled INTEGER NOT NULL DEFAULT 1, kind TEXT NOT NULL DEFAULT 'web', app_path TEXT, bundle_id TEXT, icon_png_base64 TEXT);
CREATE TABLE contact_links (contact_id TEXT NOT NULL REFERENCES contacts(id) ON DELETE CASCADE,
      node_id TEXT NOT NULL REFERENCES nodes(id) ON DELETE CASCADE, created_at INTEGER NOT NULL, PRIMARY KEY (contact_id, node_id));
CREATE TABLE contacts (id TEXT PRIMARY KEY, name TEXT NOT NULL, email TEXT, phone TEXT, company TEXT, role TEXT,
      address TEXT, notes TEXT, kind TEXT NOT NULL DEFAULT 'guest', account_id TEXT, tags TEXT,
      created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
CREATE TABLE crash_events (id TEXT PRIMARY KEY, ts INTEGER NOT NULL, source TEXT NOT NULL, kind TEXT NOT NULL, message TEXT NOT NULL,
      stack TEXT, component_stack TEXT, app_version TEXT, context TEXT, forwarded INTEGER NOT NULL DEFAULT 0);
CREATE TABLE decisions (id TEXT PRIMARY KEY, title TEXT NOT NULL, decision_statement TEXT NOT NULL,
      description TEXT NOT NULL DEFAULT '', owner_json TEXT NOT NULL, state TEXT NOT NULL, related_object_ids TEXT NOT NULL DEFAULT '[]',
      affected_desk_ids TEXT NOT NULL DEFAULT '[]', superseded_by TEXT, correlation_id TEXT, organisation_id TEXT NOT NULL,
      created_at TEXT NOT NULL, updated_at TEXT NOT NULL);
CREATE TABLE desk_layouts (user_id TEXT NOT NULL, desk_id TEXT NOT NULL, device_class TEXT NOT NULL, layout_json TEXT NOT NULL,
      updated_at TEXT NOT NULL, PRIMARY KEY (user_id, desk_id, device_class));
CREATE TABLE doc_comments (id TEXT PRIMARY KEY, doc_id TEXT NOT NULL REFERENCES documents(id) ON DELETE CASCADE, parent_id TEXT, anchor_id TEXT,
      author TEXT DEFAULT '', body TEXT, resolved INTEGER DEFAULT 0, created_at INTEGER, anchor TEXT);
CREATE TABLE doc_snapshots (id TEXT PRIMARY KEY, doc_id TEXT NOT NULL REFERENCES documents(id) ON DELETE CASCADE,
      at INTEGER NOT NULL, label TEXT DEFAULT '', title TEXT DEFAULT '', payload TEXT);
CREATE TABLE documents (id TEXT PRIMARY KEY, doc_type TEXT NOT NULL, title TEXT NOT NULL DEFAULT '', archived INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal', team_id TEXT, trashed_at INTEGER, sync_rev INTEGER NOT NULL DEFAULT 0, needs_sync INTEGER NOT NULL DEFAULT 1, body_rev INTEGER NOT NULL DEFAULT 0, shared_root_id TEXT, from_others INTEGER NOT NULL DEFAULT 0, body TEXT NOT NULL);
CREATE TABLE energy_log (id TEXT PRIMARY KEY, ts INTEGER NOT NULL, level TEXT NOT NULL CHECK (level IN ('low', 'medium', 'high')));
CREATE TABLE event_blobs (hash TEXT PRIMARY KEY, data TEXT NOT NULL, size INTEGER NOT NULL);
CREATE TABLE event_consumer_offsets (consumer TEXT PRIMARY KEY, seq INTEGER NOT NULL);
CREATE TABLE event_outbox (event_id TEXT PRIMARY KEY, created_at INTEGER NOT NULL, delivered_at INTEGER);
CREATE TABLE events (seq INTEGER PRIMARY KEY AUTOINCREMENT, id TEXT NOT NULL UNIQUE, event_type TEXT NOT NULL,
      category TEXT NOT NULL, object_id TEXT, desk_id TEXT, current_state TEXT, state_blob TEXT, change_summary TEXT, recorded_at TEXT NOT NULL,
      actor TEXT NOT NULL, organisation_id TEXT NOT NULL, correlation_id TEXT);
CREATE TABLE external_accounts (id TEXT PRIMARY KEY, provider TEXT NOT NULL, email TEXT, token_cipher TEXT NOT NULL,
      created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
CREATE TABLE external_calendars (id TEXT PRIMARY KEY, provider TEXT NOT NULL, name TEXT NOT NULL, color TEXT, source_ref TEXT NOT NULL,
      account_id TEXT REFERENCES external_accounts(id) ON DELETE CASCADE, enabled INTEGER NOT NULL DEFAULT 1,
      last_sync_at INTEGER, last_sync_error TEXT, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, sync_mode TEXT NOT NULL DEFAULT 'read', push_target_id TEXT, is_default INTEGER NOT NULL DEFAULT 0);
CREATE TABLE external_events (id TEXT PRIMARY KEY, calendar_id TEXT NOT NULL REFERENCES external_calendars(id) ON DELETE CASCADE, uid TEXT NOT NULL,
      title TEXT NOT NULL DEFAULT '', description TEXT, location TEXT, start_ms INTEGER NOT NULL, end_ms INTEGER NOT NULL,
      all_day INTEGER NOT NULL DEFAULT 0, status TEXT, organizer TEXT, url TEXT, updated_at INTEGER NOT NULL, attendees TEXT, conference_url TEXT, conference_kind TEXT, self_response TEXT, series_id TEXT);
CREATE TABLE file_bytes (id TEXT PRIMARY KEY, mark TEXT NOT NULL, time REAL NOT NULL,
      begun TEXT);
CREATE TABLE focus_clusters (id TEXT PRIMARY KEY, task_id TEXT, shape TEXT NOT NULL, panes_json TEXT NOT NULL DEFAULT '[]',
      ratios_json TEXT NOT NULL DEFAULT '{}', active_pane_id TEXT, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal');
CREATE TABLE focus_sessions (id TEXT PRIMARY KEY, task_id TEXT, kind TEXT NOT NULL, planned_seconds INTEGER NOT NULL,
      started_at INTEGER NOT NULL, completed_at INTEGER, actual_seconds INTEGER, outcome TEXT, org_id TEXT NOT NULL DEFAULT 'personal');
CREATE TABLE mail_attachments (account_key TEXT NOT NULL, mailbox TEXT NOT NULL DEFAULT 'INBOX', uid INTEGER NOT NULL,
      filename TEXT NOT NULL DEFAULT '', content_type TEXT NOT NULL DEFAULT '', size_bytes INTEGER NOT NULL DEFAULT 0, text_content TEXT,
      extracted_at INTEGER, PRIMARY KEY (account_key, mailbox, uid, filename));
CREATE TABLE mail_folders (id TEXT PRIMARY KEY, name TEXT NOT NULL, colour TEXT NOT NULL DEFAULT 'sky',
      rules TEXT NOT NULL DEFAULT '{}', node_id TEXT REFERENCES nodes(id) ON DELETE SET NULL, pinned TEXT NOT NULL DEFAULT '',
      excluded TEXT NOT NULL DEFAULT '', sort_order INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, lists_account TEXT);
CREATE VIRTUAL TABLE mail_fts USING fts5(rowkey UNINDEXED, subject, sender, body, attachments);
CREATE TABLE mail_messages (number INTEGER PRIMARY KEY, account_key TEXT NOT NULL, mailbox TEXT NOT NULL DEFAULT 'INBOX', uid INTEGER NOT NULL,
      message_id TEXT, from_name TEXT NOT NULL DEFAULT '', from_address TEXT NOT NULL DEFAULT '', to_text TEXT NOT NULL DEFAULT '',
      subject TEXT NOT NULL DEFAULT '', date INTEGER NOT NULL DEFAULT 0, seen INTEGER NOT NULL DEFAULT 0, flagged INTEGER NOT NULL DEFAULT 0,
      has_attachments INTEGER NOT NULL DEFAULT 0, in_reply_to TEXT, refs TEXT, headers_at INTEGER NOT NULL DEFAULT 0, body_at INTEGER, unsubscribe_kind TEXT, unsubscribe_target TEXT, one_click_unsub INTEGER NOT NULL DEFAULT 0, body_text TEXT, UNIQUE (account_key, mailbox, uid));
CREATE TABLE mail_sync_state (account_key TEXT NOT NULL, mailbox TEXT NOT NULL DEFAULT 'INBOX',
      headers_complete INTEGER NOT NULL DEFAULT 0, last_swept_at INTEGER NOT NULL DEFAULT 0, uid_validity INTEGER,
      PRIMARY KEY (account_key, mailbox));
CREATE TABLE nodes (id TEXT PRIMARY KEY, parent_id TEXT REFERENCES nodes(id) ON DELETE SET NULL,
      kind TEXT NOT NULL CHECK (kind IN ('folder', 'task', 'task-item', 'work_item')),
      title TEXT NOT NULL DEFAULT '', description TEXT NOT NULL DEFAULT '',
      status TEXT NOT NULL DEFAULT 'open' CHECK (status IN ('open', 'in_progress', 'done', 'parked')),
      priority INTEGER NOT NULL DEFAULT 3, interest INTEGER NOT NULL DEFAULT 3, importance INTEGER NOT NULL DEFAULT 3,
      sort_order INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, started_at INTEGER, completed_at INTEGER, extensions_minutes INTEGER NOT NULL DEFAULT 0, resume_markdown TEXT, resume_updated_at INTEGER, plan_start INTEGER, due_date INTEGER, estimate_minutes INTEGER, is_milestone INTEGER NOT NULL DEFAULT 0, progress_pct REAL NOT NULL DEFAULT 0, must_start INTEGER, deadline INTEGER, cost REAL, is_plan INTEGER NOT NULL DEFAULT 0, archived INTEGER NOT NULL DEFAULT 0, shared_from_handle TEXT, org_id TEXT NOT NULL DEFAULT 'personal', team_id TEXT, shared_root_id TEXT, trashed_at INTEGER, sync_rev INTEGER NOT NULL DEFAULT 0, needs_sync INTEGER NOT NULL DEFAULT 1, work_item_state TEXT, intent_class TEXT, intent_sub TEXT, group_id TEXT, tags TEXT, mentions TEXT, originator_id TEXT, recipient_id TEXT, assignee_ids TEXT, due_at TEXT, wi_urgency TEXT, source_ref TEXT, source_type TEXT, source_url TEXT, confidence REAL, approval_state TEXT, reason_code TEXT, wi_origin TEXT, meet_start_at TEXT, meet_duration_min INTEGER, meet_url TEXT, meet_location TEXT, meet_attendees TEXT, meet_rsvp TEXT, schema_epoch INTEGER, planned_start_at INTEGER, assignee TEXT, depends_on TEXT, lag_days INTEGER, attachments_json TEXT);
CREATE TABLE relationships (id TEXT PRIMARY KEY, type TEXT NOT NULL, source_id TEXT NOT NULL, target_id TEXT NOT NULL,
      directed INTEGER NOT NULL, state TEXT NOT NULL, strength REAL NOT NULL, confidence REAL NOT NULL, discovered_by TEXT, confirmed_by TEXT,
      evidence_json TEXT NOT NULL, organisation_id TEXT NOT NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL);
CREATE TABLE review_points (object_id TEXT NOT NULL, actor TEXT NOT NULL, reviewed_at TEXT NOT NULL, seq INTEGER NOT NULL,
      PRIMARY KEY (object_id, actor));
CREATE TABLE share_links (id TEXT PRIMARY KEY, token TEXT NOT NULL UNIQUE, kind TEXT NOT NULL, entity_id TEXT NOT NULL,
      label TEXT NOT NULL DEFAULT '', scope TEXT NOT NULL CHECK (scope IN ('view', 'copy')), created_at INTEGER NOT NULL, expires_at INTEGER,
      view_count INTEGER NOT NULL DEFAULT 0, revoked INTEGER NOT NULL DEFAULT 0, created_by TEXT);
CREATE TABLE shared_files (scope TEXT NOT NULL, id TEXT NOT NULL, state TEXT NOT NULL, name TEXT NOT NULL DEFAULT '',
      ext TEXT NOT NULL DEFAULT '', mime_type TEXT, size_bytes INTEGER NOT NULL DEFAULT 0, noted_at INTEGER NOT NULL, saved_at INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (scope, id)) WITHOUT ROWID;
CREATE TABLE shared_with_me (id TEXT PRIMARY KEY, token TEXT NOT NULL UNIQUE, kind TEXT NOT NULL, snapshot_json TEXT NOT NULL,
      from_handle TEXT, accepted_at INTEGER NOT NULL, scope TEXT NOT NULL CHECK (scope IN ('view', 'copy')));
CREATE TABLE sync_ahead (id TEXT PRIMARY KEY, words TEXT NOT NULL);
CREATE TABLE sync_applying (one INTEGER PRIMARY KEY);
CREATE TABLE sync_attached (id TEXT PRIMARY KEY REFERENCES nodes(id) ON DELETE CASCADE, attachments_json TEXT NOT NULL);
CREATE TABLE sync_bases (id TEXT PRIMARY KEY REFERENCES documents(id) ON DELETE CASCADE, body TEXT NOT NULL);
CREATE TABLE sync_begun_rows (id TEXT PRIMARY KEY REFERENCES zv_rows(id) ON DELETE CASCADE, base_rev INTEGER NOT NULL);
CREATE TABLE sync_cells (id TEXT PRIMARY KEY REFERENCES zv_rows(id) ON DELETE CASCADE, cells_json TEXT NOT NULL);
CREATE TABLE sync_columns (id TEXT PRIMARY KEY REFERENCES zv_tables(id) ON DELETE CASCADE, schema_json TEXT NOT NULL);
CREATE TABLE sync_edits (type TEXT NOT NULL, id TEXT NOT NULL, times TEXT NOT NULL, PRIMARY KEY (type, id)) WITHOUT ROWID;
CREATE TABLE sync_gone (type TEXT NOT NULL, id TEXT NOT NULL, scope TEXT NOT NULL, base_rev INTEGER NOT NULL, sent INTEGER NOT NULL,
      noted_at INTEGER, words TEXT, PRIMARY KEY (type, id, scope)) WITHOUT ROWID;
CREATE TABLE sync_meta (key TEXT PRIMARY KEY, value TEXT NOT NULL);
CREATE TABLE sync_notes (id TEXT PRIMARY KEY REFERENCES nodes(id) ON DELETE CASCADE, description TEXT NOT NULL);
CREATE TABLE sync_sent (id TEXT PRIMARY KEY, words TEXT NOT NULL);
CREATE TABLE sync_waiting (type TEXT NOT NULL, id TEXT NOT NULL, scope TEXT NOT NULL, rev INTEGER NOT NULL, reason TEXT NOT NULL,
      item TEXT NOT NULL, source TEXT NOT NULL, noted_at INTEGER, PRIMARY KEY (type, id, scope)) WITHOUT ROWID;
CREATE TABLE sync_words (id TEXT PRIMARY KEY REFERENCES widgets(id) ON DELETE CASCADE, content TEXT NOT NULL);
CREATE TABLE templates (id TEXT PRIMARY KEY, name TEXT NOT NULL, description TEXT NOT NULL DEFAULT '', source_task_id TEXT,
      widgets_json TEXT NOT NULL DEFAULT '[]', created_at INTEGER NOT NULL, bodies_json TEXT);
CREATE TABLE time_blocks (id TEXT PRIMARY KEY, task_id TEXT REFERENCES nodes(id) ON DELETE CASCADE, title TEXT NOT NULL DEFAULT '',
      start_ms INTEGER NOT NULL, duration_min INTEGER NOT NULL, status TEXT NOT NULL DEFAULT 'planned',
      created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal', recurrence TEXT, series_id TEXT, trashed_at INTEGER, sync_rev INTEGER NOT NULL DEFAULT 0, needs_sync INTEGER NOT NULL DEFAULT 1, meeting_json TEXT, origin TEXT NOT NULL DEFAULT 'manual', locked INTEGER NOT NULL DEFAULT 0, push_policy TEXT NOT NULL DEFAULT 'local', transparency TEXT, visibility TEXT, external_event_id TEXT, external_calendar_id TEXT, calendar_id TEXT, external_etag TEXT, sync_state TEXT, last_synced_at INTEGER, file_uid TEXT, file_sequence INTEGER, time_zone TEXT);
CREATE TABLE usage_counters (key TEXT PRIMARY KEY, value INTEGER NOT NULL DEFAULT 0);
CREATE TABLE vault_entries (id TEXT PRIMARY KEY, title TEXT NOT NULL, url TEXT, username TEXT, iv TEXT NOT NULL, ciphertext TEXT NOT NULL,
      sort_order INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal');
CREATE TABLE vault_meta (id INTEGER PRIMARY KEY CHECK (id = 1), salt TEXT NOT NULL, verifier_iv TEXT NOT NULL,
      verifier_ciphertext TEXT NOT NULL, iterations INTEGER NOT NULL, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
CREATE TABLE wi_deliveries (id TEXT PRIMARY KEY, item_id TEXT NOT NULL, channel TEXT NOT NULL, dedupe_key TEXT UNIQUE, delivered_at INTEGER);
CREATE TABLE wi_intent_taxonomy_backup (item_id TEXT PRIMARY KEY, old_class TEXT NOT NULL, migrated_at INTEGER NOT NULL);
CREATE TABLE wi_local (item_id TEXT PRIMARY KEY, snooze_until INTEGER, read_at INTEGER, local_flags TEXT, detached_from_id TEXT);
CREATE TABLE wi_notifications (id TEXT PRIMARY KEY, ref TEXT, queue TEXT NOT NULL, title TEXT NOT NULL, body TEXT NOT NULL DEFAULT '',
      deliver_at INTEGER NOT NULL, delivered_at INTEGER, collapsed INTEGER NOT NULL DEFAULT 0, dedupe_key TEXT UNIQUE,
      category TEXT NOT NULL DEFAULT 'attention', layer TEXT NOT NULL DEFAULT 'inbox', trigger TEXT NOT NULL, escalated INTEGER NOT NULL DEFAULT 0,
      wi_origin TEXT NOT NULL DEFAULT 'system', critical INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL);
CREATE TABLE wi_signal (id TEXT PRIMARY KEY, kind TEXT NOT NULL, target_kind TEXT, target_ref TEXT, occurred_at INTEGER NOT NULL, payload TEXT);
CREATE TABLE wi_signal_match (signal_id TEXT NOT NULL, item_id TEXT NOT NULL, confidence REAL NOT NULL, prompted_at INTEGER,
      outcome TEXT, PRIMARY KEY (signal_id, item_id));
CREATE TABLE widget_links (id TEXT PRIMARY KEY,
      source_widget_id TEXT NOT NULL REFERENCES widgets(id) ON DELETE CASCADE,
      target_widget_id TEXT NOT NULL REFERENCES widgets(id) ON DELETE CASCADE,
      task_id TEXT NOT NULL REFERENCES nodes(id) ON DELETE CASCADE,
      type TEXT NOT NULL DEFAULT 'context', verb TEXT NOT NULL DEFAULT '', enabled INTEGER DEFAULT 1,
      last_run_at INTEGER, last_error TEXT, created_at INTEGER NOT NULL, UNIQUE (source_widget_id, target_widget_id));
CREATE TABLE widgets (id TEXT PRIMARY KEY, task_id TEXT NOT NULL REFERENCES nodes(id) ON DELETE CASCADE, kind TEXT NOT NULL,
      title TEXT NOT NULL DEFAULT '', x REAL NOT NULL DEFAULT 0, y REAL NOT NULL DEFAULT 0,
      width REAL NOT NULL DEFAULT 260, height REAL NOT NULL DEFAULT 200, z_index INTEGER NOT NULL DEFAULT 0, color TEXT, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, status TEXT, pinned INTEGER NOT NULL DEFAULT 0, pinned_zone TEXT, pinned_screen_x REAL, pinned_screen_y REAL, parent_section_id TEXT, layout TEXT, source_app_id TEXT, mode TEXT, living_query TEXT, living_generated_at INTEGER, living_paused INTEGER NOT NULL DEFAULT 0, sync_group_id TEXT, archived INTEGER NOT NULL DEFAULT 0, trashed_at INTEGER, shared_root_id TEXT, sync_rev INTEGER NOT NULL DEFAULT 0, needs_sync INTEGER NOT NULL DEFAULT 1, content TEXT NOT NULL DEFAULT '');
CREATE TABLE wire_runs (id TEXT PRIMARY KEY, wire_id TEXT NOT NULL, task_id TEXT, source_widget_id TEXT,
      target_widget_id TEXT, source_label TEXT, wire_type TEXT, verb TEXT, at INTEGER NOT NULL, prev_content TEXT, next_content TEXT);
CREATE TABLE zv_api_config (id INTEGER PRIMARY KEY CHECK (id = 1), enabled INTEGER NOT NULL DEFAULT 0, port INTEGER NOT NULL DEFAULT 8787);
CREATE TABLE zv_api_tokens (id TEXT PRIMARY KEY, name TEXT NOT NULL, token_hash TEXT NOT NULL,
      scopes_json TEXT NOT NULL DEFAULT '["read"]', created_at INTEGER NOT NULL, last_used_at INTEGER);
CREATE TABLE zv_apps (id TEXT PRIMARY KEY, name TEXT NOT NULL DEFAULT 'Untitled app', icon TEXT NOT NULL DEFAULT 'widgets',
      components_json TEXT NOT NULL DEFAULT '[]', created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal');
CREATE TABLE zv_brand_kit (id TEXT PRIMARY KEY, kit_json TEXT, updated_at INTEGER);
CREATE TABLE zv_chunk_ledger (source_type TEXT NOT NULL, source_id TEXT NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal', content_hash TEXT NOT NULL,
      chunk_count INTEGER NOT NULL, updated_at INTEGER NOT NULL, PRIMARY KEY (source_type, source_id));
CREATE TABLE zv_chunks (number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, source_type TEXT NOT NULL, source_id TEXT NOT NULL,
      chunk_index INTEGER NOT NULL, title TEXT NOT NULL DEFAULT '', text TEXT NOT NULL, content_hash TEXT NOT NULL, room_id TEXT, chunk_date INTEGER,
      source_kind TEXT, sensitivity TEXT, org_id TEXT NOT NULL DEFAULT 'personal', created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
CREATE VIRTUAL TABLE zv_chunks_fts USING fts5(chunk_id UNINDEXED, org_id UNINDEXED, title, text);
CREATE TABLE zv_custom_widgets (id TEXT PRIMARY KEY, name TEXT NOT NULL DEFAULT 'Untitled widget', spec TEXT NOT NULL DEFAULT '',
      code TEXT NOT NULL DEFAULT '', icon TEXT NOT NULL DEFAULT 'widgets', net INTEGER NOT NULL DEFAULT 0, width INTEGER NOT NULL DEFAULT 420,
      height INTEGER NOT NULL DEFAULT 360, use_count INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
CREATE TABLE zv_document_metadata (doc_id TEXT PRIMARY KEY, summary TEXT NOT NULL DEFAULT '', category TEXT NOT NULL DEFAULT '',
      language TEXT NOT NULL DEFAULT '', model TEXT NOT NULL DEFAULT '', entities_json TEXT NOT NULL DEFAULT '[]',
      dates_json TEXT NOT NULL DEFAULT '[]', keywords_json TEXT NOT NULL DEFAULT '[]', word_count INTEGER NOT NULL DEFAULT 0, enriched_at INTEGER);
CREATE TABLE zv_embeddings (item_type TEXT NOT NULL, item_id TEXT NOT NULL, model TEXT, dim INTEGER, updated_at INTEGER, org_id TEXT NOT NULL DEFAULT 'personal', vector_json TEXT, PRIMARY KEY (item_type, item_id));
CREATE TABLE zv_file_tags (entry_id TEXT NOT NULL, tag TEXT NOT NULL, source TEXT NOT NULL DEFAULT 'user', PRIMARY KEY (entry_id, tag));
CREATE TABLE zv_files (id TEXT PRIMARY KEY, parent_id TEXT, kind TEXT NOT NULL DEFAULT 'file', original_name TEXT NOT NULL DEFAULT '',
      display_name TEXT, mime_type TEXT, size_bytes INTEGER NOT NULL DEFAULT 0, ext TEXT NOT NULL DEFAULT '',
      created_at INTEGER NOT NULL, updated_at INTEGER, doc_id TEXT, org_id TEXT NOT NULL DEFAULT 'personal', team_id TEXT, trashed_at INTEGER, sync_rev INTEGER NOT NULL DEFAULT 0, needs_sync INTEGER NOT NULL DEFAULT 1, placed_json TEXT, byte_marks TEXT);
CREATE TABLE zv_flows (id TEXT PRIMARY KEY, title TEXT NOT NULL, enabled INTEGER NOT NULL DEFAULT 1, trigger_json TEXT NOT NULL DEFAULT '{"kind":"manual"}',
      actions_json TEXT NOT NULL DEFAULT '[]', last_run_at INTEGER, last_status TEXT, last_log TEXT, next_run_at INTEGER, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal', month_day INTEGER, time_of_day INTEGER, event_waits INTEGER NOT NULL DEFAULT 0);
CREATE TABLE zv_forms (id TEXT PRIMARY KEY, title TEXT NOT NULL DEFAULT 'Untitled form', description TEXT NOT NULL DEFAULT '', table_id TEXT NOT NULL, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal');
CREATE TABLE zv_knowledge (id TEXT PRIMARY KEY, title TEXT NOT NULL DEFAULT 'Untitled entry', tags_json TEXT NOT NULL DEFAULT '[]',
      pinned INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal', source_kind TEXT, source_id TEXT, body TEXT NOT NULL DEFAULT '');
CREATE TABLE zv_live_desks (desk_id TEXT PRIMARY KEY, token TEXT NOT NULL UNIQUE, revision INTEGER NOT NULL DEFAULT 0, last_published_at INTEGER, last_error TEXT,
      paused INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL, last_check_at INTEGER, last_skip TEXT);
CREATE TABLE zv_local_ai_ledger (pass TEXT NOT NULL, source_id TEXT NOT NULL, org_id TEXT NOT NULL,
      content_hash TEXT NOT NULL, updated_at INTEGER NOT NULL, PRIMARY KEY (pass, source_id, org_id));
CREATE TABLE zv_meetings (id TEXT PRIMARY KEY, title TEXT NOT NULL DEFAULT 'Untitled meeting', action_items_json TEXT NOT NULL DEFAULT '[]',
      duration_sec INTEGER, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal', desk_node_id TEXT, series_id TEXT, block_id TEXT, record_json TEXT, summary TEXT NOT NULL DEFAULT '', transcript TEXT NOT NULL DEFAULT '');
CREATE TABLE zv_memory (id TEXT PRIMARY KEY, kind TEXT NOT NULL DEFAULT 'fact', text TEXT NOT NULL, subject TEXT NOT NULL DEFAULT '',
      due TEXT NOT NULL DEFAULT '', source_ref TEXT NOT NULL DEFAULT '', source TEXT NOT NULL DEFAULT 'user', confidence REAL NOT NULL DEFAULT 1,
      active INTEGER NOT NULL DEFAULT 1, dedup_key TEXT NOT NULL DEFAULT '', created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal', superseded_by TEXT);
CREATE TABLE zv_node_relations (id TEXT PRIMARY KEY, node_a TEXT NOT NULL, node_b TEXT NOT NULL,
      org_id TEXT NOT NULL DEFAULT 'personal', created_at INTEGER NOT NULL, UNIQUE (node_a, node_b));
CREATE TABLE zv_project_baselines (id TEXT PRIMARY KEY, project_id TEXT NOT NULL REFERENCES nodes(id) ON DELETE CASCADE,
      name TEXT NOT NULL, tasks_json TEXT NOT NULL, created_at INTEGER NOT NULL);
CREATE TABLE zv_project_calendars (project_id TEXT PRIMARY KEY REFERENCES nodes(id) ON DELETE CASCADE,
      working_days TEXT NOT NULL DEFAULT '[false,true,true,true,true,true,false]', holidays_json TEXT NOT NULL DEFAULT '[]', updated_at INTEGER NOT NULL);
CREATE TABLE zv_reports (id TEXT PRIMARY KEY, title TEXT NOT NULL, source_table_ids TEXT NOT NULL DEFAULT '[]', schedule TEXT NOT NULL DEFAULT 'manual',
      recipients TEXT NOT NULL DEFAULT '[]', last_run_at INTEGER, last_output TEXT, last_output_is_ai INTEGER NOT NULL DEFAULT 0,
      next_run_at INTEGER, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal', month_day INTEGER, time_of_day INTEGER);
CREATE TABLE zv_rows (id TEXT PRIMARY KEY, table_id TEXT NOT NULL REFERENCES zv_tables(id) ON DELETE CASCADE, sort_order INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, shared_root_id TEXT, trashed_at INTEGER, sync_rev INTEGER NOT NULL DEFAULT 0, needs_sync INTEGER NOT NULL DEFAULT 1, cells_json TEXT NOT NULL DEFAULT '{}');
CREATE VIRTUAL TABLE zv_segments_fts USING fts5(segment_id UNINDEXED, meeting_id UNINDEXED, text);
CREATE TABLE zv_sign_requests (id TEXT PRIMARY KEY, title TEXT NOT NULL DEFAULT 'Untitled agreement', body TEXT NOT NULL DEFAULT '', status TEXT NOT NULL DEFAULT 'draft',
      signers TEXT NOT NULL DEFAULT '[]', audit TEXT NOT NULL DEFAULT '[]', certificate TEXT, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, completed_at INTEGER, org_id TEXT NOT NULL DEFAULT 'personal');
CREATE TABLE zv_smart_folders (id TEXT PRIMARY KEY, name TEXT NOT NULL, tags_json TEXT NOT NULL DEFAULT '[]',
      search TEXT NOT NULL DEFAULT '', org_id TEXT NOT NULL DEFAULT 'personal', created_at INTEGER NOT NULL);
CREATE TABLE zv_snippets (id TEXT PRIMARY KEY, kind TEXT NOT NULL, name TEXT NOT NULL, description TEXT NOT NULL DEFAULT '',
      body_json TEXT NOT NULL, tags_json TEXT NOT NULL DEFAULT '[]', scope TEXT NOT NULL DEFAULT 'personal', org_id TEXT NOT NULL DEFAULT 'personal', author_id TEXT,
      revision INTEGER NOT NULL DEFAULT 1, usage_count INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
CREATE TABLE zv_tables (id TEXT PRIMARY KEY, task_id TEXT REFERENCES nodes(id) ON DELETE SET NULL, title TEXT NOT NULL DEFAULT 'Untitled',
      schema_json TEXT NOT NULL DEFAULT '{"columns":[]}', created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, org_id TEXT NOT NULL DEFAULT 'personal', team_id TEXT, shared_root_id TEXT, trashed_at INTEGER, sync_rev INTEGER NOT NULL DEFAULT 0, needs_sync INTEGER NOT NULL DEFAULT 1);
CREATE TABLE zv_task_deps (id TEXT PRIMARY KEY, pred_id TEXT NOT NULL REFERENCES nodes(id) ON DELETE CASCADE,
      succ_id TEXT NOT NULL REFERENCES nodes(id) ON DELETE CASCADE, dep_type TEXT NOT NULL DEFAULT 'FS', lag_days INTEGER NOT NULL DEFAULT 0,
      created_at INTEGER NOT NULL, UNIQUE (pred_id, succ_id));
CREATE TABLE zv_transcript_segments (id TEXT PRIMARY KEY, meeting_id TEXT NOT NULL, speaker_account_id TEXT,
      speaker_name TEXT NOT NULL DEFAULT '', start_ms INTEGER NOT NULL, end_ms INTEGER NOT NULL, text TEXT NOT NULL, confidence REAL,
      created_at INTEGER NOT NULL);
CREATE INDEX idx_activity_log_org ON activity_log(org_id, ts DESC);
CREATE INDEX idx_activity_log_task ON activity_log(task_id, ts DESC);
CREATE INDEX idx_activity_log_ts ON activity_log(ts);
CREATE INDEX idx_agent_invocations_conv ON agent_invocations(conversation_key);
CREATE INDEX idx_agent_invocations_invoked_at ON agent_invocations(invoked_at DESC);
CREATE INDEX idx_agent_invocations_node ON agent_invocations(node_id);
CREATE INDEX idx_agent_invocations_slug ON agent_invocations(agent_slug);
CREATE INDEX idx_agent_outcomes_action ON agent_outcomes(action);
CREATE INDEX idx_agent_outcomes_at ON agent_outcomes(at);
CREATE INDEX idx_agent_outcomes_inv ON agent_outcomes(invocation_id);
CREATE INDEX idx_agent_outcomes_slug ON agent_outcomes(agent_slug);
CREATE INDEX idx_ai_chat_conversations_org ON ai_chat_conversations(org_id, updated_at DESC);
CREATE INDEX idx_ai_chat_messages_conversation ON ai_chat_messages(conversation_id, ts);
CREATE INDEX idx_browsing_history_last ON browsing_history(last_visited_at DESC);
CREATE INDEX idx_browsing_history_task ON browsing_history(task_id, last_visited_at DESC);
CREATE INDEX idx_canvas_snapshots_task ON canvas_snapshots(task_id, at DESC);
CREATE INDEX idx_change_log_object ON change_log(object_id, created_at);
CREATE INDEX idx_change_log_synced ON change_log(synced, created_at);
CREATE INDEX idx_connected_apps_org ON connected_apps(org_id);
CREATE INDEX idx_connected_apps_sort ON connected_apps(sort_order, created_at);
CREATE INDEX idx_contact_links_node ON contact_links(node_id);
CREATE INDEX idx_contacts_email ON contacts(email);
CREATE INDEX idx_crash_events_ts ON crash_events(ts DESC);
CREATE INDEX idx_decisions_org ON decisions(organisation_id, created_at);
CREATE INDEX idx_doc_comments_doc ON doc_comments(doc_id, created_at);
CREATE INDEX idx_doc_snapshots_doc ON doc_snapshots(doc_id, at DESC);
CREATE INDEX idx_documents_needs_sync ON documents(needs_sync) WHERE needs_sync = 1;
CREATE INDEX idx_documents_org ON documents(org_id, updated_at DESC);
CREATE INDEX idx_documents_shared_root ON documents(shared_root_id) WHERE shared_root_id IS NOT NULL;
CREATE INDEX idx_documents_trashed ON documents(trashed_at) WHERE trashed_at IS NOT NULL;
CREATE INDEX idx_energy_log_ts ON energy_log(ts);
CREATE INDEX idx_event_outbox_created ON event_outbox(created_at);
CREATE INDEX idx_events_desk ON events(desk_id);
CREATE INDEX idx_events_object ON events(object_id);
CREATE INDEX idx_events_org ON events(organisation_id, seq);
CREATE INDEX idx_ext_events_cal ON external_events(calendar_id);
CREATE INDEX idx_ext_events_start ON external_events(start_ms);
CREATE INDEX idx_focus_clusters_task ON focus_clusters(task_id);
CREATE INDEX idx_focus_sessions_started ON focus_sessions(org_id, started_at DESC);
CREATE INDEX idx_focus_sessions_task ON focus_sessions(task_id, started_at DESC);
CREATE INDEX idx_mail_attachments_msg ON mail_attachments(account_key, mailbox, uid);
CREATE INDEX idx_mail_folders_node ON mail_folders(node_id);
CREATE INDEX idx_mail_folders_sort ON mail_folders(sort_order);
CREATE INDEX idx_mail_messages_bodyless ON mail_messages(account_key, mailbox, body_at, date DESC);
CREATE INDEX idx_mail_messages_date ON mail_messages(account_key, mailbox, date DESC);
CREATE INDEX idx_mail_messages_id ON mail_messages(account_key, mailbox, message_id);
CREATE INDEX idx_mail_messages_root ON mail_messages(account_key, mailbox, coalesce(refs ->> '$[0]', in_reply_to, message_id));
CREATE INDEX idx_node_relations_a ON zv_node_relations(node_a);
CREATE INDEX idx_node_relations_b ON zv_node_relations(node_b);
CREATE INDEX idx_node_relations_org ON zv_node_relations(org_id);
CREATE INDEX idx_nodes_needs_sync ON nodes(needs_sync) WHERE needs_sync = 1;
CREATE INDEX idx_nodes_org ON nodes(org_id, kind);
CREATE INDEX idx_nodes_parent ON nodes(parent_id, sort_order);
CREATE INDEX idx_nodes_shared_root ON nodes(shared_root_id) WHERE shared_root_id IS NOT NULL;
CREATE INDEX idx_nodes_trashed ON nodes(trashed_at) WHERE trashed_at IS NOT NULL;
CREATE INDEX idx_nodes_work_item_state ON nodes(org_id, work_item_state) WHERE kind = 'work_item';
CREATE INDEX idx_relationships_source ON relationships(source_id, state);
CREATE INDEX idx_relationships_target ON relationships(target_id, state);
CREATE INDEX idx_shared_files_id ON shared_files(id);
CREATE INDEX idx_sync_gone_unsent ON sync_gone(scope) WHERE sent = 0;
CREATE INDEX idx_sync_waiting_reason ON sync_waiting(reason);
CREATE INDEX idx_time_blocks_needs_sync ON time_blocks(needs_sync) WHERE needs_sync = 1;
CREATE INDEX idx_time_blocks_org ON time_blocks(org_id);
CREATE INDEX idx_time_blocks_series ON time_blocks(series_id);
CREATE INDEX idx_time_blocks_start ON time_blocks(start_ms);
CREATE INDEX idx_time_blocks_task ON time_blocks(task_id);
CREATE INDEX idx_vault_entries_org ON vault_entries(org_id);
CREATE INDEX idx_vault_entries_sort ON vault_entries(sort_order);
CREATE INDEX idx_wi_notifications_due ON wi_notifications(delivered_at, deliver_at);
CREATE INDEX idx_wi_notifications_queue ON wi_notifications(queue, delivered_at);
CREATE INDEX idx_wi_signal_at ON wi_signal(occurred_at DESC);
CREATE INDEX idx_widget_links_target ON widget_links(target_widget_id);
CREATE INDEX idx_widget_links_task ON widget_links(task_id);
CREATE INDEX idx_widgets_kind ON widgets(kind);
CREATE INDEX idx_widgets_needs_sync ON widgets(needs_sync) WHERE needs_sync = 1;
CREATE INDEX idx_widgets_shared_root ON widgets(shared_root_id) WHERE shared_root_id IS NOT NULL;
CREATE INDEX idx_widgets_shown ON widgets(content) WHERE kind IN ('table', 'doc', 'sheet', 'slides', 'map', 'design', 'draw');
CREATE INDEX idx_widgets_sync_group ON widgets(sync_group_id) WHERE sync_group_id IS NOT NULL;
CREATE INDEX idx_widgets_task_updated ON widgets(task_id, updated_at);
CREATE INDEX idx_widgets_trashed ON widgets(trashed_at) WHERE trashed_at IS NOT NULL;
CREATE INDEX idx_wire_runs_task ON wire_runs(task_id);
CREATE INDEX idx_wire_runs_wire ON wire_runs(wire_id, at DESC);
CREATE INDEX idx_zv_apps_updated ON zv_apps(updated_at DESC);
CREATE INDEX idx_zv_chunks_date ON zv_chunks(chunk_date DESC);
CREATE INDEX idx_zv_chunks_kind ON zv_chunks(source_kind);
CREATE INDEX idx_zv_chunks_org ON zv_chunks(org_id);
CREATE INDEX idx_zv_chunks_room ON zv_chunks(room_id);
CREATE INDEX idx_zv_chunks_source ON zv_chunks(source_type, source_id);
CREATE INDEX idx_zv_chunks_source_id ON zv_chunks(source_id);
CREATE INDEX idx_zv_custom_widgets_used ON zv_custom_widgets(updated_at DESC);
CREATE INDEX idx_zv_file_tags_tag ON zv_file_tags(tag);
CREATE INDEX idx_zv_files_doc ON zv_files(doc_id) WHERE doc_id IS NOT NULL;
CREATE INDEX idx_zv_files_needs_sync ON zv_files(needs_sync) WHERE needs_sync = 1;
CREATE INDEX idx_zv_files_parent ON zv_files(parent_id);
CREATE INDEX idx_zv_files_trashed ON zv_files(trashed_at) WHERE trashed_at IS NOT NULL;
CREATE INDEX idx_zv_forms_updated ON zv_forms(updated_at DESC);
CREATE INDEX idx_zv_knowledge_order ON zv_knowledge(pinned DESC, updated_at DESC);
CREATE INDEX idx_zv_knowledge_org ON zv_knowledge(org_id);
CREATE INDEX idx_zv_meetings_created ON zv_meetings(created_at DESC);
CREATE INDEX idx_zv_meetings_series ON zv_meetings(series_id, created_at);
CREATE INDEX idx_zv_memory_active ON zv_memory(active, updated_at DESC);
CREATE UNIQUE INDEX idx_zv_memory_org_dedup ON zv_memory(org_id, dedup_key);
CREATE INDEX idx_zv_memory_subject ON zv_memory(subject);
CREATE INDEX idx_zv_project_baselines_project ON zv_project_baselines(project_id, created_at DESC);
CREATE INDEX idx_zv_rows_needs_sync ON zv_rows(needs_sync) WHERE needs_sync = 1;
CREATE INDEX idx_zv_rows_shared_root ON zv_rows(shared_root_id) WHERE shared_root_id IS NOT NULL;
CREATE INDEX idx_zv_rows_table ON zv_rows(table_id, sort_order, created_at);
CREATE INDEX idx_zv_segments_meeting ON zv_transcript_segments(meeting_id, start_ms);
CREATE INDEX idx_zv_sign_updated ON zv_sign_requests(updated_at DESC);
CREATE INDEX idx_zv_snippets_kind ON zv_snippets(org_id, kind);
CREATE INDEX idx_zv_snippets_scope ON zv_snippets(org_id, scope);
CREATE INDEX idx_zv_tables_needs_sync ON zv_tables(needs_sync) WHERE needs_sync = 1;
CREATE INDEX idx_zv_tables_org ON zv_tables(org_id, updated_at DESC);
CREATE INDEX idx_zv_tables_shared_root ON zv_tables(shared_root_id) WHERE shared_root_id IS NOT NULL;
CREATE INDEX idx_zv_tables_task ON zv_tables(task_id);
CREATE INDEX idx_zv_task_deps_pred ON zv_task_deps(pred_id);
CREATE INDEX idx_zv_task_deps_succ ON zv_task_deps(succ_id);
CREATE TRIGGER documents_arrived AFTER INSERT ON documents BEGIN
  UPDATE documents SET sync_rev = (SELECT base_rev FROM sync_gone WHERE type = 'document' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal'))
    WHERE id = NEW.id AND sync_rev = 0 AND EXISTS (SELECT 1 FROM sync_gone WHERE type = 'document' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal') AND sent < 2 AND base_rev > 0);
  DELETE FROM sync_gone WHERE type = 'document' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal');
  UPDATE documents SET needs_sync = 0 WHERE id = NEW.id AND needs_sync = 1 AND EXISTS (SELECT 1 FROM sync_applying);
END;
CREATE TRIGGER documents_base BEFORE UPDATE OF body ON documents
  WHEN NEW.body IS NOT OLD.body AND OLD.sync_rev > 0 AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR IGNORE INTO sync_bases VALUES (OLD.id, OLD.body);
END;
CREATE TRIGGER documents_gone BEFORE DELETE ON documents BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT 'document', OLD.id, coalesce('desk:' || OLD.shared_root_id, nullif('org:' || OLD.org_id, 'org:personal'), 'personal'), OLD.sync_rev, (OLD.trashed_at IS NOT NULL AND OLD.needs_sync = 0) OR (OLD.trashed_at IS NULL AND 0)
    WHERE NOT EXISTS (SELECT 1 FROM sync_applying);
  DELETE FROM sync_edits WHERE type = 'document' AND id = OLD.id;
  DELETE FROM sync_ahead WHERE id = OLD.id;
  DELETE FROM sync_sent WHERE id = OLD.id;
END;
CREATE TRIGGER documents_mark_dirty AFTER UPDATE ON documents WHEN NEW.sync_rev IS OLD.sync_rev AND NEW.needs_sync IS OLD.needs_sync
  AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  UPDATE documents SET needs_sync = 1 WHERE id = NEW.id AND needs_sync = 0 AND (OLD.trashed_at IS NULL OR NEW.trashed_at IS NULL);
  INSERT INTO sync_edits VALUES ('document', NEW.id, '{}') ON CONFLICT DO NOTHING;
  UPDATE sync_edits SET times = (
    WITH t AS (SELECT max(CAST(unixepoch('subsec') * 1000 AS INTEGER), coalesce(times ->> '$._', 0) + 1) AS t),
      edited(name) AS (SELECT 'doc_type' WHERE NEW.doc_type IS NOT OLD.doc_type UNION ALL SELECT 'title' WHERE NEW.title IS NOT OLD.title UNION ALL SELECT 'archived' WHERE NEW.archived IS NOT OLD.archived UNION ALL SELECT 'org_id' WHERE NEW.org_id IS NOT OLD.org_id UNION ALL SELECT 'body' WHERE NEW.body IS NOT OLD.body)
    SELECT json_patch(times, json_patch(json_object('_', t.t), json_group_object(name, t.t) FILTER (WHERE name IS NOT NULL)))
    FROM t LEFT JOIN edited
  ) WHERE type = 'document' AND id = NEW.id;
END;
CREATE TRIGGER documents_moved AFTER UPDATE OF org_id, shared_root_id ON documents
  WHEN coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal') IS NOT coalesce('desk:' || OLD.shared_root_id, nullif('org:' || OLD.org_id, 'org:personal'), 'personal') AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT 'document', OLD.id, coalesce('desk:' || OLD.shared_root_id, nullif('org:' || OLD.org_id, 'org:personal'), 'personal'), OLD.sync_rev, 0;
  UPDATE documents SET sync_rev = coalesce((SELECT base_rev FROM sync_gone WHERE type = 'document' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal')), 0), needs_sync = 1 WHERE id = NEW.id;
  DELETE FROM sync_gone WHERE type = 'document' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal');
END;
CREATE TRIGGER events_refuse_delete BEFORE DELETE ON events BEGIN SELECT RAISE(ABORT, 'Events are never deleted.'); END;
CREATE TRIGGER events_refuse_update BEFORE UPDATE ON events BEGIN SELECT RAISE(ABORT, 'Events are never changed.'); END;
CREATE TRIGGER nodes_arrived AFTER INSERT ON nodes BEGIN
  UPDATE nodes SET sync_rev = (SELECT base_rev FROM sync_gone WHERE type = 'node' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal'))
    WHERE id = NEW.id AND sync_rev = 0 AND EXISTS (SELECT 1 FROM sync_gone WHERE type = 'node' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal') AND sent < 2 AND base_rev > 0);
  DELETE FROM sync_gone WHERE type = 'node' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal');
  UPDATE nodes SET needs_sync = 0 WHERE id = NEW.id AND needs_sync = 1 AND EXISTS (SELECT 1 FROM sync_applying);
END;
CREATE TRIGGER nodes_attached BEFORE UPDATE OF attachments_json ON nodes
  WHEN NEW.attachments_json IS NOT OLD.attachments_json AND OLD.sync_rev > 0 AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR IGNORE INTO sync_attached VALUES (OLD.id, coalesce(OLD.attachments_json, '[]'));
END;
CREATE TRIGGER nodes_base BEFORE UPDATE OF description ON nodes
  WHEN NEW.description IS NOT OLD.description AND OLD.sync_rev > 0 AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR IGNORE INTO sync_notes VALUES (OLD.id, coalesce(OLD.description, ''));
END;
CREATE TRIGGER nodes_gone BEFORE DELETE ON nodes BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT 'node', OLD.id, coalesce('desk:' || OLD.shared_root_id, nullif('org:' || OLD.org_id, 'org:personal'), 'personal'), OLD.sync_rev, (OLD.trashed_at IS NOT NULL AND OLD.needs_sync = 0) OR (OLD.trashed_at IS NULL AND 0)
    WHERE NOT EXISTS (SELECT 1 FROM sync_applying);
  DELETE FROM sync_edits WHERE type = 'node' AND id = OLD.id;
  DELETE FROM sync_ahead WHERE id = OLD.id;
  DELETE FROM sync_sent WHERE id = OLD.id;
END;
CREATE TRIGGER nodes_mark_dirty AFTER UPDATE ON nodes WHEN NEW.sync_rev IS OLD.sync_rev AND NEW.needs_sync IS OLD.needs_sync
  AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  UPDATE nodes SET needs_sync = 1 WHERE id = NEW.id AND needs_sync = 0 AND (OLD.trashed_at IS NULL OR NEW.trashed_at IS NULL);
  INSERT INTO sync_edits VALUES ('node', NEW.id, '{}') ON CONFLICT DO NOTHING;
  UPDATE sync_edits SET times = (
    WITH t AS (SELECT max(CAST(unixepoch('subsec') * 1000 AS INTEGER), coalesce(times ->> '$._', 0) + 1) AS t),
      edited(name) AS (SELECT 'parent_id' WHERE NEW.parent_id IS NOT OLD.parent_id UNION ALL SELECT 'kind' WHERE NEW.kind IS NOT OLD.kind UNION ALL SELECT 'title' WHERE NEW.title IS NOT OLD.title UNION ALL SELECT 'description' WHERE NEW.description IS NOT OLD.description UNION ALL SELECT 'status' WHERE NEW.status IS NOT OLD.status UNION ALL SELECT 'priority' WHERE NEW.priority IS NOT OLD.priority UNION ALL SELECT 'interest' WHERE NEW.interest IS NOT OLD.interest UNION ALL SELECT 'importance' WHERE NEW.importance IS NOT OLD.importance UNION ALL SELECT 'sort_order' WHERE NEW.sort_order IS NOT OLD.sort_order UNION ALL SELECT 'started_at' WHERE NEW.started_at IS NOT OLD.started_at UNION ALL SELECT 'completed_at' WHERE NEW.completed_at IS NOT OLD.completed_at UNION ALL SELECT 'extensions_minutes' WHERE NEW.extensions_minutes IS NOT OLD.extensions_minutes UNION ALL SELECT 'resume_markdown' WHERE NEW.resume_markdown IS NOT OLD.resume_markdown UNION ALL SELECT 'resume_updated_at' WHERE NEW.resume_updated_at IS NOT OLD.resume_updated_at UNION ALL SELECT 'plan_start' WHERE NEW.plan_start IS NOT OLD.plan_start UNION ALL SELECT 'due_date' WHERE NEW.due_date IS NOT OLD.due_date UNION ALL SELECT 'estimate_minutes' WHERE NEW.estimate_minutes IS NOT OLD.estimate_minutes UNION ALL SELECT 'is_milestone' WHERE NEW.is_milestone IS NOT OLD.is_milestone UNION ALL SELECT 'progress_pct' WHERE NEW.progress_pct IS NOT OLD.progress_pct UNION ALL SELECT 'must_start' WHERE NEW.must_start IS NOT OLD.must_start UNION ALL SELECT 'deadline' WHERE NEW.deadline IS NOT OLD.deadline UNION ALL SELECT 'cost' WHERE NEW.cost IS NOT OLD.cost UNION ALL SELECT 'is_plan' WHERE NEW.is_plan IS NOT OLD.is_plan UNION ALL SELECT 'archived' WHERE NEW.archived IS NOT OLD.archived UNION ALL SELECT 'shared_from_handle' WHERE NEW.shared_from_handle IS NOT OLD.shared_from_handle UNION ALL SELECT 'org_id' WHERE NEW.org_id IS NOT OLD.org_id UNION ALL SELECT 'work_item_state' WHERE NEW.work_item_state IS NOT OLD.work_item_state UNION ALL SELECT 'intent_class' WHERE NEW.intent_class IS NOT OLD.intent_class UNION ALL SELECT 'intent_sub' WHERE NEW.intent_sub IS NOT OLD.intent_sub UNION ALL SELECT 'group_id' WHERE NEW.group_id IS NOT OLD.group_id UNION ALL SELECT 'tags' WHERE NEW.tags IS NOT OLD.tags UNION ALL SELECT 'mentions' WHERE NEW.mentions IS NOT OLD.mentions UNION ALL SELECT 'originator_id' WHERE NEW.originator_id IS NOT OLD.originator_id UNION ALL SELECT 'recipient_id' WHERE NEW.recipient_id IS NOT OLD.recipient_id UNION ALL SELECT 'assignee_ids' WHERE NEW.assignee_ids IS NOT OLD.assignee_ids UNION ALL SELECT 'due_at' WHERE NEW.due_at IS NOT OLD.due_at UNION ALL SELECT 'wi_urgency' WHERE NEW.wi_urgency IS NOT OLD.wi_urgency UNION ALL SELECT 'source_ref' WHERE NEW.source_ref IS NOT OLD.source_ref UNION ALL SELECT 'source_type' WHERE NEW.source_type IS NOT OLD.source_type UNION ALL SELECT 'source_url' WHERE NEW.source_url IS NOT OLD.source_url UNION ALL SELECT 'confidence' WHERE NEW.confidence IS NOT OLD.confidence UNION ALL SELECT 'approval_state' WHERE NEW.approval_state IS NOT OLD.approval_state UNION ALL SELECT 'reason_code' WHERE NEW.reason_code IS NOT OLD.reason_code UNION ALL SELECT 'wi_origin' WHERE NEW.wi_origin IS NOT OLD.wi_origin UNION ALL SELECT 'meet_start_at' WHERE NEW.meet_start_at IS NOT OLD.meet_start_at UNION ALL SELECT 'meet_duration_min' WHERE NEW.meet_duration_min IS NOT OLD.meet_duration_min UNION ALL SELECT 'meet_url' WHERE NEW.meet_url IS NOT OLD.meet_url UNION ALL SELECT 'meet_location' WHERE NEW.meet_location IS NOT OLD.meet_location UNION ALL SELECT 'meet_attendees' WHERE NEW.meet_attendees IS NOT OLD.meet_attendees UNION ALL SELECT 'meet_rsvp' WHERE NEW.meet_rsvp IS NOT OLD.meet_rsvp UNION ALL SELECT 'schema_epoch' WHERE NEW.schema_epoch IS NOT OLD.schema_epoch UNION ALL SELECT 'planned_start_at' WHERE NEW.planned_start_at IS NOT OLD.planned_start_at UNION ALL SELECT 'assignee' WHERE NEW.assignee IS NOT OLD.assignee UNION ALL SELECT 'depends_on' WHERE NEW.depends_on IS NOT OLD.depends_on UNION ALL SELECT 'lag_days' WHERE NEW.lag_days IS NOT OLD.lag_days UNION ALL SELECT 'attachments_json' WHERE NEW.attachments_json IS NOT OLD.attachments_json)
    SELECT json_patch(times, json_patch(json_object('_', t.t), json_group_object(name, t.t) FILTER (WHERE name IS NOT NULL)))
    FROM t LEFT JOIN edited
  ) WHERE type = 'node' AND id = NEW.id;
END;
CREATE TRIGGER nodes_moved AFTER UPDATE OF org_id ON nodes
  WHEN coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal') IS NOT coalesce('desk:' || OLD.shared_root_id, nullif('org:' || OLD.org_id, 'org:personal'), 'personal') AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT 'node', OLD.id, coalesce('desk:' || OLD.shared_root_id, nullif('org:' || OLD.org_id, 'org:personal'), 'personal'), OLD.sync_rev, 0;
  UPDATE nodes SET sync_rev = coalesce((SELECT base_rev FROM sync_gone WHERE type = 'node' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal')), 0), needs_sync = 1 WHERE id = NEW.id;
  DELETE FROM sync_gone WHERE type = 'node' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal');
END;
CREATE TRIGGER nodes_restored AFTER UPDATE OF trashed_at ON nodes
  WHEN OLD.trashed_at IS NOT NULL AND NEW.trashed_at IS NULL AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  UPDATE widgets SET needs_sync = 1 WHERE task_id = NEW.id AND needs_sync = 0;
  UPDATE time_blocks SET needs_sync = 1 WHERE task_id = NEW.id AND needs_sync = 0;
END;
CREATE TRIGGER time_blocks_arrived AFTER INSERT ON time_blocks BEGIN
  UPDATE time_blocks SET sync_rev = (SELECT base_rev FROM sync_gone WHERE type = 'timeblock' AND id = NEW.id AND scope = coalesce(nullif('org:' || NEW.org_id, 'org:personal'), 'personal'))
    WHERE id = NEW.id AND sync_rev = 0 AND EXISTS (SELECT 1 FROM sync_gone WHERE type = 'timeblock' AND id = NEW.id AND scope = coalesce(nullif('org:' || NEW.org_id, 'org:personal'), 'personal') AND sent < 2 AND base_rev > 0);
  DELETE FROM sync_gone WHERE type = 'timeblock' AND id = NEW.id AND scope = coalesce(nullif('org:' || NEW.org_id, 'org:personal'), 'personal');
  UPDATE time_blocks SET needs_sync = 0 WHERE id = NEW.id AND needs_sync = 1 AND EXISTS (SELECT 1 FROM sync_applying);
END;
CREATE TRIGGER time_blocks_gone BEFORE DELETE ON time_blocks BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT 'timeblock', OLD.id, coalesce(nullif('org:' || OLD.org_id, 'org:personal'), 'personal'), OLD.sync_rev, (OLD.trashed_at IS NOT NULL AND OLD.needs_sync = 0) OR (OLD.trashed_at IS NULL AND (OLD.task_id IS NOT NULL AND NOT EXISTS (SELECT 1 FROM nodes WHERE id = OLD.task_id AND trashed_at IS NULL)))
    WHERE NOT EXISTS (SELECT 1 FROM sync_applying);
  DELETE FROM sync_edits WHERE type = 'timeblock' AND id = OLD.id;
END;
CREATE TRIGGER time_blocks_mark_dirty AFTER UPDATE ON time_blocks WHEN NEW.sync_rev IS OLD.sync_rev AND NEW.needs_sync IS OLD.needs_sync
  AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  UPDATE time_blocks SET needs_sync = 1 WHERE id = NEW.id AND needs_sync = 0 AND (OLD.trashed_at IS NULL OR NEW.trashed_at IS NULL);
  INSERT INTO sync_edits VALUES ('timeblock', NEW.id, '{}') ON CONFLICT DO NOTHING;
  UPDATE sync_edits SET times = (
    WITH t AS (SELECT max(CAST(unixepoch('subsec') * 1000 AS INTEGER), coalesce(times ->> '$._', 0) + 1) AS t),
      edited(name) AS (SELECT 'task_id' WHERE NEW.task_id IS NOT OLD.task_id UNION ALL SELECT 'title' WHERE NEW.title IS NOT OLD.title UNION ALL SELECT 'start_ms' WHERE NEW.start_ms IS NOT OLD.start_ms UNION ALL SELECT 'duration_min' WHERE NEW.duration_min IS NOT OLD.duration_min UNION ALL SELECT 'status' WHERE NEW.status IS NOT OLD.status UNION ALL SELECT 'org_id' WHERE NEW.org_id IS NOT OLD.org_id UNION ALL SELECT 'recurrence' WHERE NEW.recurrence IS NOT OLD.recurrence UNION ALL SELECT 'series_id' WHERE NEW.series_id IS NOT OLD.series_id UNION ALL SELECT 'meeting_json' WHERE NEW.meeting_json IS NOT OLD.meeting_json UNION ALL SELECT 'origin' WHERE NEW.origin IS NOT OLD.origin UNION ALL SELECT 'locked' WHERE NEW.locked IS NOT OLD.locked UNION ALL SELECT 'push_policy' WHERE NEW.push_policy IS NOT OLD.push_policy UNION ALL SELECT 'transparency' WHERE NEW.transparency IS NOT OLD.transparency UNION ALL SELECT 'visibility' WHERE NEW.visibility IS NOT OLD.visibility UNION ALL SELECT 'external_event_id' WHERE NEW.external_event_id IS NOT OLD.external_event_id UNION ALL SELECT 'external_calendar_id' WHERE NEW.external_calendar_id IS NOT OLD.external_calendar_id UNION ALL SELECT 'calendar_id' WHERE NEW.calendar_id IS NOT OLD.calendar_id UNION ALL SELECT 'external_etag' WHERE NEW.external_etag IS NOT OLD.external_etag UNION ALL SELECT 'sync_state' WHERE NEW.sync_state IS NOT OLD.sync_state UNION ALL SELECT 'last_synced_at' WHERE NEW.last_synced_at IS NOT OLD.last_synced_at UNION ALL SELECT 'file_uid' WHERE NEW.file_uid IS NOT OLD.file_uid UNION ALL SELECT 'file_sequence' WHERE NEW.file_sequence IS NOT OLD.file_sequence UNION ALL SELECT 'time_zone' WHERE NEW.time_zone IS NOT OLD.time_zone)
    SELECT json_patch(times, json_patch(json_object('_', t.t), json_group_object(name, t.t) FILTER (WHERE name IS NOT NULL)))
    FROM t LEFT JOIN edited
  ) WHERE type = 'timeblock' AND id = NEW.id;
END;
CREATE TRIGGER time_blocks_moved AFTER UPDATE OF org_id ON time_blocks
  WHEN coalesce(nullif('org:' || NEW.org_id, 'org:personal'), 'personal') IS NOT coalesce(nullif('org:' || OLD.org_id, 'org:personal'), 'personal') AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT 'timeblock', OLD.id, coalesce(nullif('org:' || OLD.org_id, 'org:personal'), 'personal'), OLD.sync_rev, 0;
  UPDATE time_blocks SET sync_rev = coalesce((SELECT base_rev FROM sync_gone WHERE type = 'timeblock' AND id = NEW.id AND scope = coalesce(nullif('org:' || NEW.org_id, 'org:personal'), 'personal')), 0), needs_sync = 1 WHERE id = NEW.id;
  DELETE FROM sync_gone WHERE type = 'timeblock' AND id = NEW.id AND scope = coalesce(nullif('org:' || NEW.org_id, 'org:personal'), 'personal');
END;
CREATE TRIGGER widgets_arrived AFTER INSERT ON widgets BEGIN
  UPDATE widgets SET sync_rev = (SELECT base_rev FROM sync_gone WHERE type = 'widget' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM nodes o WHERE o.id = NEW.task_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'node' AND g.id = NEW.task_id), 'personal'))
    WHERE id = NEW.id AND sync_rev = 0 AND EXISTS (SELECT 1 FROM sync_gone WHERE type = 'widget' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM nodes o WHERE o.id = NEW.task_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'node' AND g.id = NEW.task_id), 'personal') AND sent < 2 AND base_rev > 0);
  DELETE FROM sync_gone WHERE type = 'widget' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM nodes o WHERE o.id = NEW.task_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'node' AND g.id = NEW.task_id), 'personal');
  UPDATE widgets SET needs_sync = 0 WHERE id = NEW.id AND needs_sync = 1 AND EXISTS (SELECT 1 FROM sync_applying);
END;
CREATE TRIGGER widgets_base BEFORE UPDATE OF content ON widgets
  WHEN NEW.content IS NOT OLD.content AND OLD.sync_rev > 0 AND NEW.kind IN ('sticky', 'note', 'markdown', 'page', 'living-doc', 'card', 'custom-block', 'field', 'task-list', 'mindmap', 'diagram', 'scratchpad', 'shape', 'gallery', 'streamdeck', 'custom', 'agent', 'metrics', 'stat-card')
    AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR IGNORE INTO sync_words VALUES (OLD.id, coalesce(OLD.content, ''));
END;
CREATE TRIGGER widgets_document_shared AFTER UPDATE OF content ON widgets
  WHEN NEW.shared_root_id IS NOT NULL AND NEW.content IS NOT OLD.content AND NEW.kind IN ('doc', 'sheet', 'slides', 'map', 'design', 'draw') AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  UPDATE documents SET shared_root_id = NEW.shared_root_id WHERE id = NEW.content AND shared_root_id IS NULL AND org_id = 'personal' AND trashed_at IS NULL AND doc_type != 'widget';
END;
CREATE TRIGGER widgets_gone BEFORE DELETE ON widgets BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT 'widget', OLD.id, coalesce('desk:' || OLD.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM nodes o WHERE o.id = OLD.task_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'node' AND g.id = OLD.task_id), 'personal'), OLD.sync_rev, (OLD.trashed_at IS NOT NULL AND OLD.needs_sync = 0) OR (OLD.trashed_at IS NULL AND (OLD.task_id IS NOT NULL AND NOT EXISTS (SELECT 1 FROM nodes WHERE id = OLD.task_id AND trashed_at IS NULL)))
    WHERE NOT EXISTS (SELECT 1 FROM sync_applying);
  DELETE FROM sync_edits WHERE type = 'widget' AND id = OLD.id;
  DELETE FROM sync_ahead WHERE id = OLD.id;
  DELETE FROM sync_sent WHERE id = OLD.id;
END;
CREATE TRIGGER widgets_mark_dirty AFTER UPDATE ON widgets WHEN NEW.sync_rev IS OLD.sync_rev AND NEW.needs_sync IS OLD.needs_sync
  AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  UPDATE widgets SET needs_sync = 1 WHERE id = NEW.id AND needs_sync = 0 AND (OLD.trashed_at IS NULL OR NEW.trashed_at IS NULL);
  INSERT INTO sync_edits VALUES ('widget', NEW.id, '{}') ON CONFLICT DO NOTHING;
  UPDATE sync_edits SET times = (
    WITH t AS (SELECT max(CAST(unixepoch('subsec') * 1000 AS INTEGER), coalesce(times ->> '$._', 0) + 1) AS t),
      edited(name) AS (SELECT 'task_id' WHERE NEW.task_id IS NOT OLD.task_id UNION ALL SELECT 'kind' WHERE NEW.kind IS NOT OLD.kind UNION ALL SELECT 'title' WHERE NEW.title IS NOT OLD.title UNION ALL SELECT 'x' WHERE NEW.x IS NOT OLD.x UNION ALL SELECT 'y' WHERE NEW.y IS NOT OLD.y UNION ALL SELECT 'width' WHERE NEW.width IS NOT OLD.width UNION ALL SELECT 'height' WHERE NEW.height IS NOT OLD.height UNION ALL SELECT 'z_index' WHERE NEW.z_index IS NOT OLD.z_index UNION ALL SELECT 'color' WHERE NEW.color IS NOT OLD.color UNION ALL SELECT 'status' WHERE NEW.status IS NOT OLD.status UNION ALL SELECT 'pinned' WHERE NEW.pinned IS NOT OLD.pinned UNION ALL SELECT 'pinned_zone' WHERE NEW.pinned_zone IS NOT OLD.pinned_zone UNION ALL SELECT 'pinned_screen_x' WHERE NEW.pinned_screen_x IS NOT OLD.pinned_screen_x UNION ALL SELECT 'pinned_screen_y' WHERE NEW.pinned_screen_y IS NOT OLD.pinned_screen_y UNION ALL SELECT 'parent_section_id' WHERE NEW.parent_section_id IS NOT OLD.parent_section_id UNION ALL SELECT 'layout' WHERE NEW.layout IS NOT OLD.layout UNION ALL SELECT 'source_app_id' WHERE NEW.source_app_id IS NOT OLD.source_app_id UNION ALL SELECT 'mode' WHERE NEW.mode IS NOT OLD.mode UNION ALL SELECT 'living_query' WHERE NEW.living_query IS NOT OLD.living_query UNION ALL SELECT 'living_generated_at' WHERE NEW.living_generated_at IS NOT OLD.living_generated_at UNION ALL SELECT 'living_paused' WHERE NEW.living_paused IS NOT OLD.living_paused UNION ALL SELECT 'sync_group_id' WHERE NEW.sync_group_id IS NOT OLD.sync_group_id UNION ALL SELECT 'archived' WHERE NEW.archived IS NOT OLD.archived UNION ALL SELECT 'content' WHERE NEW.content IS NOT OLD.content)
    SELECT json_patch(times, json_patch(json_object('_', t.t), json_group_object(name, t.t) FILTER (WHERE name IS NOT NULL)))
    FROM t LEFT JOIN edited
  ) WHERE type = 'widget' AND id = NEW.id;
END;
CREATE TRIGGER widgets_moved AFTER UPDATE OF task_id ON widgets
  WHEN coalesce('desk:' || NEW.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM nodes o WHERE o.id = NEW.task_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'node' AND g.id = NEW.task_id), 'personal') IS NOT coalesce('desk:' || OLD.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM nodes o WHERE o.id = OLD.task_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'node' AND g.id = OLD.task_id), 'personal') AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT 'widget', OLD.id, coalesce('desk:' || OLD.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM nodes o WHERE o.id = OLD.task_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'node' AND g.id = OLD.task_id), 'personal'), OLD.sync_rev, 0;
  UPDATE widgets SET sync_rev = coalesce((SELECT base_rev FROM sync_gone WHERE type = 'widget' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM nodes o WHERE o.id = NEW.task_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'node' AND g.id = NEW.task_id), 'personal')), 0), needs_sync = 1 WHERE id = NEW.id;
  INSERT OR REPLACE INTO sync_words SELECT id, words FROM sync_gone WHERE type = 'widget' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM nodes o WHERE o.id = NEW.task_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'node' AND g.id = NEW.task_id), 'personal') AND words IS NOT NULL;
  DELETE FROM sync_gone WHERE type = 'widget' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM nodes o WHERE o.id = NEW.task_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'node' AND g.id = NEW.task_id), 'personal');
END;
CREATE TRIGGER zv_chunks_fts_ad AFTER DELETE ON zv_chunks BEGIN DELETE FROM zv_chunks_fts WHERE rowid = old.number; END;
CREATE TRIGGER zv_chunks_fts_ai AFTER INSERT ON zv_chunks BEGIN INSERT INTO zv_chunks_fts (rowid, chunk_id, org_id, title, text) VALUES (new.number, new.id, new.org_id, new.title, new.text); END;
CREATE TRIGGER zv_chunks_fts_au AFTER UPDATE ON zv_chunks BEGIN DELETE FROM zv_chunks_fts WHERE rowid = old.number; INSERT INTO zv_chunks_fts (rowid, chunk_id, org_id, title, text) VALUES (new.number, new.id, new.org_id, new.title, new.text); END;
CREATE TRIGGER zv_files_arrived AFTER INSERT ON zv_files BEGIN
  UPDATE zv_files SET sync_rev = (SELECT base_rev FROM sync_gone WHERE type = 'file' AND id = NEW.id AND scope = coalesce(nullif('org:' || NEW.org_id, 'org:personal'), 'personal'))
    WHERE id = NEW.id AND sync_rev = 0 AND EXISTS (SELECT 1 FROM sync_gone WHERE type = 'file' AND id = NEW.id AND scope = coalesce(nullif('org:' || NEW.org_id, 'org:personal'), 'personal') AND sent < 2 AND base_rev > 0);
  DELETE FROM sync_gone WHERE type = 'file' AND id = NEW.id AND scope = coalesce(nullif('org:' || NEW.org_id, 'org:personal'), 'personal');
  UPDATE zv_files SET needs_sync = 0 WHERE id = NEW.id AND needs_sync = 1 AND EXISTS (SELECT 1 FROM sync_applying);
END;
CREATE TRIGGER zv_files_gone BEFORE DELETE ON zv_files BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT 'file', OLD.id, coalesce(nullif('org:' || OLD.org_id, 'org:personal'), 'personal'), OLD.sync_rev, (OLD.trashed_at IS NOT NULL AND OLD.needs_sync = 0) OR (OLD.trashed_at IS NULL AND 0)
    WHERE NOT EXISTS (SELECT 1 FROM sync_applying);
  DELETE FROM sync_edits WHERE type = 'file' AND id = OLD.id;
END;
CREATE TRIGGER zv_files_mark_dirty AFTER UPDATE ON zv_files WHEN NEW.sync_rev IS OLD.sync_rev AND NEW.needs_sync IS OLD.needs_sync
  AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  UPDATE zv_files SET needs_sync = 1 WHERE id = NEW.id AND needs_sync = 0 AND (OLD.trashed_at IS NULL OR NEW.trashed_at IS NULL);
  INSERT INTO sync_edits VALUES ('file', NEW.id, '{}') ON CONFLICT DO NOTHING;
  UPDATE sync_edits SET times = (
    WITH t AS (SELECT max(CAST(unixepoch('subsec') * 1000 AS INTEGER), coalesce(times ->> '$._', 0) + 1) AS t),
      edited(name) AS (SELECT 'parent_id' WHERE NEW.parent_id IS NOT OLD.parent_id UNION ALL SELECT 'kind' WHERE NEW.kind IS NOT OLD.kind UNION ALL SELECT 'original_name' WHERE NEW.original_name IS NOT OLD.original_name UNION ALL SELECT 'display_name' WHERE NEW.display_name IS NOT OLD.display_name UNION ALL SELECT 'mime_type' WHERE NEW.mime_type IS NOT OLD.mime_type UNION ALL SELECT 'size_bytes' WHERE NEW.size_bytes IS NOT OLD.size_bytes UNION ALL SELECT 'ext' WHERE NEW.ext IS NOT OLD.ext UNION ALL SELECT 'doc_id' WHERE NEW.doc_id IS NOT OLD.doc_id UNION ALL SELECT 'org_id' WHERE NEW.org_id IS NOT OLD.org_id UNION ALL SELECT 'placed_json' WHERE NEW.placed_json IS NOT OLD.placed_json UNION ALL SELECT 'byte_marks' WHERE NEW.byte_marks IS NOT OLD.byte_marks)
    SELECT json_patch(times, json_patch(json_object('_', t.t), json_group_object(name, t.t) FILTER (WHERE name IS NOT NULL)))
    FROM t LEFT JOIN edited
  ) WHERE type = 'file' AND id = NEW.id;
END;
CREATE TRIGGER zv_files_moved AFTER UPDATE OF org_id ON zv_files
  WHEN coalesce(nullif('org:' || NEW.org_id, 'org:personal'), 'personal') IS NOT coalesce(nullif('org:' || OLD.org_id, 'org:personal'), 'personal') AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT 'file', OLD.id, coalesce(nullif('org:' || OLD.org_id, 'org:personal'), 'personal'), OLD.sync_rev, 0;
  UPDATE zv_files SET sync_rev = coalesce((SELECT base_rev FROM sync_gone WHERE type = 'file' AND id = NEW.id AND scope = coalesce(nullif('org:' || NEW.org_id, 'org:personal'), 'personal')), 0), needs_sync = 1 WHERE id = NEW.id;
  DELETE FROM sync_gone WHERE type = 'file' AND id = NEW.id AND scope = coalesce(nullif('org:' || NEW.org_id, 'org:personal'), 'personal');
END;
CREATE TRIGGER zv_rows_arrived AFTER INSERT ON zv_rows BEGIN
  UPDATE zv_rows SET sync_rev = (SELECT base_rev FROM sync_gone WHERE type = 'row' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM zv_tables o WHERE o.id = NEW.table_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'table' AND g.id = NEW.table_id), 'personal'))
    WHERE id = NEW.id AND sync_rev = 0 AND EXISTS (SELECT 1 FROM sync_gone WHERE type = 'row' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM zv_tables o WHERE o.id = NEW.table_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'table' AND g.id = NEW.table_id), 'personal') AND sent < 2 AND base_rev > 0);
  DELETE FROM sync_gone WHERE type = 'row' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM zv_tables o WHERE o.id = NEW.table_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'table' AND g.id = NEW.table_id), 'personal');
  UPDATE zv_rows SET needs_sync = 0 WHERE id = NEW.id AND needs_sync = 1 AND EXISTS (SELECT 1 FROM sync_applying);
END;
CREATE TRIGGER zv_rows_base BEFORE UPDATE OF cells_json ON zv_rows
  WHEN NEW.cells_json IS NOT OLD.cells_json AND OLD.sync_rev > 0 AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR IGNORE INTO sync_cells VALUES (OLD.id, coalesce(OLD.cells_json, '{}'));
END;
CREATE TRIGGER zv_rows_begun BEFORE UPDATE OF cells_json ON zv_rows
  WHEN OLD.cells_json = '{}' AND NEW.cells_json != '{}' AND OLD.sync_rev > 0 AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR REPLACE INTO sync_begun_rows VALUES (OLD.id, OLD.sync_rev);
END;
CREATE TRIGGER zv_rows_gone BEFORE DELETE ON zv_rows BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT 'row', OLD.id, coalesce('desk:' || OLD.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM zv_tables o WHERE o.id = OLD.table_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'table' AND g.id = OLD.table_id), 'personal'), OLD.sync_rev, (OLD.trashed_at IS NOT NULL AND OLD.needs_sync = 0) OR (OLD.trashed_at IS NULL AND (OLD.table_id IS NOT NULL AND NOT EXISTS (SELECT 1 FROM zv_tables WHERE id = OLD.table_id AND trashed_at IS NULL)))
    WHERE NOT EXISTS (SELECT 1 FROM sync_applying);
  DELETE FROM sync_edits WHERE type = 'row' AND id = OLD.id;
  DELETE FROM sync_ahead WHERE id = OLD.id;
  DELETE FROM sync_sent WHERE id = OLD.id;
END;
CREATE TRIGGER zv_rows_mark_dirty AFTER UPDATE ON zv_rows WHEN NEW.sync_rev IS OLD.sync_rev AND NEW.needs_sync IS OLD.needs_sync
  AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  UPDATE zv_rows SET needs_sync = 1 WHERE id = NEW.id AND needs_sync = 0 AND (OLD.trashed_at IS NULL OR NEW.trashed_at IS NULL);
  INSERT INTO sync_edits VALUES ('row', NEW.id, '{}') ON CONFLICT DO NOTHING;
  UPDATE sync_edits SET times = (
    WITH t AS (SELECT max(CAST(unixepoch('subsec') * 1000 AS INTEGER), coalesce(times ->> '$._', 0) + 1) AS t),
      edited(name) AS (SELECT 'table_id' WHERE NEW.table_id IS NOT OLD.table_id UNION ALL SELECT 'sort_order' WHERE NEW.sort_order IS NOT OLD.sort_order UNION ALL SELECT 'cells_json.' || coalesce(n.key, o.key) FROM json_each(CASE WHEN json_valid(NEW.cells_json) THEN NEW.cells_json ELSE '{}' END) n FULL JOIN json_each(CASE WHEN json_valid(OLD.cells_json) THEN OLD.cells_json ELSE '{}' END) o ON o.key = n.key
           WHERE NEW.cells_json IS NOT OLD.cells_json AND n.value IS NOT o.value)
    SELECT json_patch(times, json_patch(json_object('_', t.t), json_group_object(name, t.t) FILTER (WHERE name IS NOT NULL)))
    FROM t LEFT JOIN edited
  ) WHERE type = 'row' AND id = NEW.id;
END;
CREATE TRIGGER zv_rows_moved AFTER UPDATE OF table_id ON zv_rows
  WHEN coalesce('desk:' || NEW.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM zv_tables o WHERE o.id = NEW.table_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'table' AND g.id = NEW.table_id), 'personal') IS NOT coalesce('desk:' || OLD.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM zv_tables o WHERE o.id = OLD.table_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'table' AND g.id = OLD.table_id), 'personal') AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT 'row', OLD.id, coalesce('desk:' || OLD.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM zv_tables o WHERE o.id = OLD.table_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'table' AND g.id = OLD.table_id), 'personal'), OLD.sync_rev, 0;
  UPDATE zv_rows SET sync_rev = coalesce((SELECT base_rev FROM sync_gone WHERE type = 'row' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM zv_tables o WHERE o.id = NEW.table_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'table' AND g.id = NEW.table_id), 'personal')), 0), needs_sync = 1 WHERE id = NEW.id;
  DELETE FROM sync_gone WHERE type = 'row' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, (SELECT coalesce('desk:' || o.shared_root_id, nullif('org:' || o.org_id, 'org:personal'), 'personal') FROM zv_tables o WHERE o.id = NEW.table_id),
    (SELECT g.scope FROM sync_gone g WHERE g.type = 'table' AND g.id = NEW.table_id), 'personal');
END;
CREATE TRIGGER zv_segments_fts_ad AFTER DELETE ON zv_transcript_segments BEGIN DELETE FROM zv_segments_fts WHERE rowid = old.rowid; END;
CREATE TRIGGER zv_segments_fts_ai AFTER INSERT ON zv_transcript_segments BEGIN INSERT INTO zv_segments_fts (rowid, segment_id, meeting_id, text) VALUES (new.rowid, new.id, new.meeting_id, new.text); END;
CREATE TRIGGER zv_segments_fts_au AFTER UPDATE ON zv_transcript_segments BEGIN DELETE FROM zv_segments_fts WHERE rowid = old.rowid; INSERT INTO zv_segments_fts (rowid, segment_id, meeting_id, text) VALUES (new.rowid, new.id, new.meeting_id, new.text); END;
CREATE TRIGGER zv_tables_arrived AFTER INSERT ON zv_tables BEGIN
  UPDATE zv_tables SET sync_rev = (SELECT base_rev FROM sync_gone WHERE type = 'table' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal'))
    WHERE id = NEW.id AND sync_rev = 0 AND EXISTS (SELECT 1 FROM sync_gone WHERE type = 'table' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal') AND sent < 2 AND base_rev > 0);
  DELETE FROM sync_gone WHERE type = 'table' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal');
  UPDATE zv_tables SET needs_sync = 0 WHERE id = NEW.id AND needs_sync = 1 AND EXISTS (SELECT 1 FROM sync_applying);
END;
CREATE TRIGGER zv_tables_base BEFORE UPDATE OF schema_json ON zv_tables
  WHEN NEW.schema_json IS NOT OLD.schema_json AND OLD.sync_rev > 0 AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR IGNORE INTO sync_columns VALUES (OLD.id, OLD.schema_json);
END;
CREATE TRIGGER zv_tables_gone BEFORE DELETE ON zv_tables BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT 'table', OLD.id, coalesce('desk:' || OLD.shared_root_id, nullif('org:' || OLD.org_id, 'org:personal'), 'personal'), OLD.sync_rev, (OLD.trashed_at IS NOT NULL AND OLD.needs_sync = 0) OR (OLD.trashed_at IS NULL AND 0)
    WHERE NOT EXISTS (SELECT 1 FROM sync_applying);
  DELETE FROM sync_edits WHERE type = 'table' AND id = OLD.id;
  DELETE FROM sync_ahead WHERE id = OLD.id;
  DELETE FROM sync_sent WHERE id = OLD.id;
END;
CREATE TRIGGER zv_tables_mark_dirty AFTER UPDATE ON zv_tables WHEN NEW.sync_rev IS OLD.sync_rev AND NEW.needs_sync IS OLD.needs_sync
  AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  UPDATE zv_tables SET needs_sync = 1 WHERE id = NEW.id AND needs_sync = 0 AND (OLD.trashed_at IS NULL OR NEW.trashed_at IS NULL);
  INSERT INTO sync_edits VALUES ('table', NEW.id, '{}') ON CONFLICT DO NOTHING;
  UPDATE sync_edits SET times = (
    WITH t AS (SELECT max(CAST(unixepoch('subsec') * 1000 AS INTEGER), coalesce(times ->> '$._', 0) + 1) AS t),
      edited(name) AS (SELECT 'task_id' WHERE NEW.task_id IS NOT OLD.task_id UNION ALL SELECT 'title' WHERE NEW.title IS NOT OLD.title UNION ALL SELECT 'schema_json' WHERE NEW.schema_json IS NOT OLD.schema_json UNION ALL SELECT 'org_id' WHERE NEW.org_id IS NOT OLD.org_id)
    SELECT json_patch(times, json_patch(json_object('_', t.t), json_group_object(name, t.t) FILTER (WHERE name IS NOT NULL)))
    FROM t LEFT JOIN edited
  ) WHERE type = 'table' AND id = NEW.id;
END;
CREATE TRIGGER zv_tables_moved AFTER UPDATE OF org_id ON zv_tables
  WHEN coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal') IS NOT coalesce('desk:' || OLD.shared_root_id, nullif('org:' || OLD.org_id, 'org:personal'), 'personal') AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT 'table', OLD.id, coalesce('desk:' || OLD.shared_root_id, nullif('org:' || OLD.org_id, 'org:personal'), 'personal'), OLD.sync_rev, 0;
  UPDATE zv_tables SET sync_rev = coalesce((SELECT base_rev FROM sync_gone WHERE type = 'table' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal')), 0), needs_sync = 1 WHERE id = NEW.id;
  DELETE FROM sync_gone WHERE type = 'table' AND id = NEW.id AND scope = coalesce('desk:' || NEW.shared_root_id, nullif('org:' || NEW.org_id, 'org:personal'), 'personal');
END;
CREATE TRIGGER zv_tables_restored AFTER UPDATE OF trashed_at ON zv_tables
  WHEN OLD.trashed_at IS NOT NULL AND NEW.trashed_at IS NULL AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  UPDATE zv_rows SET needs_sync = 1 WHERE table_id = NEW.id AND needs_sync = 0;
END;
