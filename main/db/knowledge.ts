// Reads of the knowledge entries. What writes them stands with the knowledge service.
import { setImmediate as pause } from 'node:timers/promises'
import { parseTextList } from '../../shared/records/common.ts'
import type { KnowledgeEntry } from '../../shared/records/knowledge.ts'
import { plain } from './fileEntries.ts'
import { getActiveOrgId } from './session.ts'
import { inTransaction, sql, sqlValue } from './statements.ts'

interface KnowledgeRow {
  id: string
  title: string
  body: string
  tags_json: string
  pinned: number
  created_at: number
  updated_at: number
  source_kind: string | null
  source_id: string | null
}
export const rowToKnowledge = (row: KnowledgeRow): KnowledgeEntry => ({
  id: row.id,
  title: row.title,
  body: row.body,
  tags: parseTextList(row.tags_json),
  pinned: row.pinned === 1,
  createdAt: row.created_at,
  updatedAt: row.updated_at,
  ...(row.source_kind && row.source_id && { source: { kind: row.source_kind, id: row.source_id } }),
})

/** Of any organisation. */
export function getKnowledge(id: string): KnowledgeEntry | null {
  const row = sql<[string], KnowledgeRow>('SELECT * FROM zv_knowledge WHERE id = ?').get(id)
  return row ? rowToKnowledge(row) : null
}

const select = (condition = '') =>
  sql<[string], KnowledgeRow>(`SELECT * FROM zv_knowledge WHERE org_id = ? ${condition} ORDER BY pinned DESC, updated_at DESC`)
    .all(getActiveOrgId())
    .map(rowToKnowledge)

/** Pinned ones first, then the newest. */
export const listKnowledge = (): KnowledgeEntry[] => select()

/** Without the mirrors of things that every search finds by themselves; a pinned one was asked for. */
export const listOwnKnowledge = (): KnowledgeEntry[] => select('AND (source_kind IS NULL OR pinned = 1)')

/** So many rows are read at once. */
const SLICE = 1500

/**
 * All of them in the same order, each mirror with the beginning of its text: a workspace has thousands, and whole ones would hold up the
 * window. The core answers others between the parts.
 */
export async function listKnowledgeBriefly(): Promise<KnowledgeEntry[]> {
  const org = getActiveOrgId()
  const found: KnowledgeEntry[] = []
  let last = Number.MIN_SAFE_INTEGER
  for (;;) {
    const rows = sql<[string, number, number], KnowledgeRow & { place: number }>(
      `SELECT rowid AS place, id, title, CASE WHEN source_kind IS NULL THEN body ELSE substr(body, 1, 200) END AS body, tags_json, pinned,
       created_at, updated_at, source_kind, source_id FROM zv_knowledge WHERE org_id = ? AND rowid > ? ORDER BY rowid LIMIT ?`,
    ).all(org, last, SLICE)
    for (const row of rows) found.push(rowToKnowledge(row))
    const end = rows.at(-1)
    if (!end || rows.length < SLICE) break
    last = end.place
    await pause()
  }
  return found.sort((a, b) => Number(b.pinned) - Number(a.pinned) || b.updatedAt - a.updatedAt)
}

export const listKnowledgeIds = (): string[] =>
  sqlValue<[string], string>('SELECT id FROM zv_knowledge WHERE org_id = ?').all(getActiveOrgId())

/** Its vector goes with it, or search would still find the entry. */
export function deleteKnowledge(id: string): boolean {
  return inTransaction(() => {
    const deleted = sql('DELETE FROM zv_knowledge WHERE id = ?').run(id).changes > 0
    if (deleted) sql("DELETE FROM zv_embeddings WHERE item_type = 'knowledge' AND item_id = ?").run(id)
    return deleted
  })
}

/** The best matches first: the title counts most, then tags, then the text. An empty query keeps the order given. */
export function rankKnowledge(entries: readonly KnowledgeEntry[], query: string, limit = 20): KnowledgeEntry[] {
  const terms = plain(query).trim().split(/\s+/).filter(Boolean)
  if (!terms.length) return entries.slice(0, limit)
  return entries
    .map((entry) => {
      const fields: [string, number][] = [
        [plain(entry.title), 5],
        [plain(entry.tags.join(' ')), 3],
        [plain(entry.body), 1],
      ]
      const hits = terms.reduce(
        (sum, term) => sum + fields.reduce((score, [text, weight]) => score + (text.includes(term) ? weight : 0), 0),
        0,
      )
      return { entry, score: hits && hits + Number(entry.pinned) }
    })
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .slice(0, limit)
    .map(({ entry }) => entry)
}

export function searchKnowledge(query: string, limit = 20): KnowledgeEntry[] {
  return rankKnowledge(listKnowledge(), query, limit)
}
