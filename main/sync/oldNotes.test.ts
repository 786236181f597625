import { expect, test } from 'vitest'
import { openTestDatabase } from '../db/testing.ts'
import { forgetOldNotes } from './oldNotes.ts'

const DAY = 86_400_000

test('notes are forgotten a year after they were made, but for those that somebody still needs', () => {
  const { db, end } = openTestDatabase()
  db.exec(`
    INSERT INTO nodes (id, kind, org_id, created_at, updated_at) VALUES ('moved', 'task', 'team', 1, 1);
    INSERT INTO sync_gone (type, id, scope, base_rev, sent) VALUES ('node', 'moved', 'personal', 5, 1), ('node', 'deleted', 'personal', 5, 1),
      ('node', 'never-sent', 'personal', 0, 0), ('node', 'untold', 'personal', 5, 0);
    INSERT INTO sync_waiting (type, id, scope, rev, reason, item, source) VALUES ('widget', 'lost', 'personal', 1, 'node:x', '{}', '{}'),
      ('widget', 'newer', 'personal', 1, 'refused', '{}', '{}');
  `)
  const left = () => ['sync_gone', 'sync_waiting'].map((table) => db.prepare(`SELECT id FROM ${table} ORDER BY id`).pluck().all())
  const all = left()
  forgetOldNotes(0)
  forgetOldNotes(365 * DAY)
  expect(left()).toEqual(all)
  forgetOldNotes(366 * DAY)
  expect(left()).toEqual([['moved', 'untold'], ['newer']])
  end()
})
