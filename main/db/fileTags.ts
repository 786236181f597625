// Tags on Files entries, and the smart folders that gather entries by tags and words.
import { newId } from '../../shared/newId.ts'
import { parseTextList } from '../../shared/records/common.ts'
import type { EntryTag, FileEntry, SmartFolder } from '../../shared/records/file.ts'
import { entriesNamed, selectEntries } from './fileEntries.ts'
import { getActiveOrgId } from './session.ts'
import { inTransaction, sql } from './statements.ts'

const NEWEST_FIRST = 'ORDER BY updatedAt DESC, e.id'
const trimmed = (texts: readonly string[]) => [...new Set(texts.map((text) => text.trim()).filter(Boolean))]

export function listEntryTags(entryId: string): EntryTag[] {
  return sql<[string], EntryTag>('SELECT tag, source FROM zv_file_tags WHERE entry_id = ? ORDER BY tag').all(entryId)
}

/** A tag that the user gives is theirs from then on, also when it was proposed before. */
export function addEntryTags(entryId: string, tags: readonly string[], source: EntryTag['source'] = 'user'): EntryTag[] {
  return inTransaction(() => {
    for (const tag of trimmed(tags)) {
      sql(
        `INSERT INTO zv_file_tags (entry_id, tag, source) VALUES (?, ?, ?)
         ON CONFLICT (entry_id, tag) DO UPDATE SET source = 'user' WHERE excluded.source = 'user'`,
      ).run(entryId, tag, source)
    }
    return listEntryTags(entryId)
  })
}

export function removeEntryTag(entryId: string, tag: string): boolean {
  return sql('DELETE FROM zv_file_tags WHERE entry_id = ? AND tag = ?').run(entryId, tag).changes > 0
}

export function listAllTags(): { tag: string; count: number }[] {
  return sql<[], { tag: string; count: number }>(
    `SELECT t.tag, count(*) AS count FROM zv_file_tags t JOIN zv_files e ON e.id = t.entry_id WHERE e.trashed_at IS NULL
     GROUP BY t.tag ORDER BY count DESC, t.tag`,
  ).all()
}

export function entriesByTag(tag: string): FileEntry[] {
  return selectEntries(`e.id IN (SELECT entry_id FROM zv_file_tags WHERE tag = ?) ${NEWEST_FIRST}`, tag)
}

export function untaggedEntries(): FileEntry[] {
  return selectEntries(`e.kind <> 'folder' AND NOT EXISTS (SELECT 1 FROM zv_file_tags t WHERE t.entry_id = e.id) ${NEWEST_FIRST}`)
}

export function listSmartFolders(): SmartFolder[] {
  return sql<[string], { id: string; name: string; tags: string; search: string }>(
    'SELECT id, name, tags_json AS tags, search FROM zv_smart_folders WHERE org_id = ? ORDER BY name COLLATE NOCASE, id',
  )
    .all(getActiveOrgId())
    .map((row) => ({ ...row, tags: parseTextList(row.tags) }))
}

export function createSmartFolder(name: string, tags: readonly string[], search: string): SmartFolder {
  const wanted = { tags: trimmed(tags), search: search.trim() }
  const folder = { id: newId(), name: name.trim() || wanted.tags.join(' + ') || wanted.search || 'Smart folder', ...wanted }
  sql('INSERT INTO zv_smart_folders (id, name, tags_json, search, org_id, created_at) VALUES (?, ?, ?, ?, ?, ?)').run(
    folder.id,
    folder.name,
    JSON.stringify(folder.tags),
    folder.search,
    getActiveOrgId(),
    Date.now(),
  )
  return folder
}

export function deleteSmartFolder(id: string): boolean {
  return sql('DELETE FROM zv_smart_folders WHERE id = ?').run(id).changes > 0
}

/** Entries that carry every tag and whose name holds the words. */
export function smartFolderEntries(tags: readonly string[], search: string): FileEntry[] {
  const wanted = trimmed(tags)
  if (!wanted.length && !search.trim()) return []
  return selectEntries(
    `(SELECT count(*) FROM zv_file_tags t WHERE t.entry_id = e.id AND t.tag IN (SELECT value FROM json_each(?))) = ?
     AND e.id IN (SELECT value FROM json_each(?)) ${NEWEST_FIRST}`,
    JSON.stringify(wanted),
    wanted.length,
    entriesNamed(search).all,
  )
}
