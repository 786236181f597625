-- What every release could hold, for trying its file with today's code.
INSERT INTO nodes (id, parent_id, kind, title, description, status, priority, sort_order, created_at, updated_at, completed_at) VALUES
  ('room', NULL, 'folder', 'Garden', 'with "quotes" and ''more''', 'open', 5, 0, 1000, 2000, NULL),
  ('desk', 'room', 'task', 'Beds äöü 🌱', '', 'in_progress', 3, 1, 1001, 2001, NULL),
  ('step', 'desk', 'task', 'Dig', '', 'done', 1, 0, 1002, 2002, 2003);
INSERT INTO widgets (id, task_id, kind, title, content, x, y, width, height, z_index, color, created_at, updated_at) VALUES
  ('note', 'desk', 'sticky', 'Seeds', 'carrots' || char(10) || 'beans', 20.5, 40, 260, 200, 3, '#fef08a', 1003, 2004),
  ('list', 'desk', 'task-list', '', '{"scope":"own","items":[]}', 0, 0, 320, 240, 4, NULL, 1004, 2005);
INSERT INTO documents (id, doc_type, title, body, archived, created_at, updated_at) VALUES
  ('letter', 'doc', 'Letter', '{"type":"doc","content":[]}', 0, 1005, 2006),
  ('newer', 'a-type-of-tomorrow', 'Kept', 'not even JSON', 1, 1006, 2007);
INSERT INTO time_blocks (id, task_id, title, start_ms, duration_min, status, created_at, updated_at) VALUES
  ('block', 'desk', 'Digging', 5000, 45, 'done', 1007, 2008), ('free', NULL, 'Rest', 6000, 5, 'planned', 1008, 2009);
INSERT INTO zv_memory (id, text, dedup_key, created_at, updated_at) VALUES ('fact', 'likes beans', 'beans', 1009, 2010);
