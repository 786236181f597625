// Writes the knowledge entries and searches them.
import { newId } from '../../../shared/newId.ts'
import type { KnowledgeDraft, KnowledgeEntry } from '../../../shared/records/knowledge.ts'
import { deleteKnowledge, getKnowledge, listKnowledge } from '../../db/knowledge.ts'
import { notify } from '../../db/notices.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { inTransaction, sql, sqlValue } from '../../db/statements.ts'
import { fold } from '../ranking/fold.ts'
import { blendSemantic, gateSemantic, queryTerms, type Scored, semanticShare } from '../ranking/index.ts'
import { forgetMeanings, meanings } from '../vectors/index.ts'

interface Source {
  kind: string
  id: string
}
function insertKnowledge({ id: given, title, body, tags, pinned }: KnowledgeDraft, source: Source | null): string {
  const id = given && !getKnowledge(given) ? given : newId()
  const now = Date.now()
  sql(
    `INSERT INTO zv_knowledge (id, title, body, tags_json, pinned, created_at, updated_at, org_id, source_kind, source_id)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    id,
    title || 'Untitled entry',
    body ?? '',
    JSON.stringify(tags ?? []),
    Number(pinned ?? false),
    now,
    now,
    getActiveOrgId(),
    source?.kind ?? null,
    source?.id ?? null,
  )
  notify('knowledgeChanged', id)
  return id
}

export function createKnowledge(draft: KnowledgeDraft): KnowledgeEntry {
  return getKnowledge(insertKnowledge(draft, null)) as KnowledgeEntry
}

/** Null when there is no such entry. What the patch leaves out stays. */
export function updateKnowledge(id: string, patch: KnowledgeDraft): KnowledgeEntry | null {
  return inTransaction(() => {
    const before = getKnowledge(id)
    if (!before) return null
    const { title = before.title, body = before.body, tags = before.tags, pinned = before.pinned } = patch
    // Mirrors are written often and change seldom: an unchanged one keeps its place among the others.
    if (title === before.title && body === before.body && pinned === before.pinned && tags.join('\n') === before.tags.join('\n'))
      return before
    sql('UPDATE zv_knowledge SET title = ?, body = ?, tags_json = ?, pinned = ?, updated_at = ? WHERE id = ?').run(
      title,
      body,
      JSON.stringify(tags),
      Number(pinned),
      Date.now(),
      id,
    )
    const after = getKnowledge(id) as KnowledgeEntry
    if (knowledgeText(after) !== knowledgeText(before)) {
      forgetMeanings('knowledge', [id])
      notify('knowledgeChanged', id)
    }
    return after
  })
}

const idBySource = (kind: string, sourceId: string) =>
  sqlValue<[string, string, string], string>('SELECT id FROM zv_knowledge WHERE org_id = ? AND source_kind = ? AND source_id = ?').get(
    getActiveOrgId(),
    kind,
    sourceId,
  )

/** The entry that mirrors something of the workspace: renewed, or made when it is missing. Whoever knows its id saves the search for it. */
export function upsertKnowledgeBySource(
  sourceKind: string,
  sourceId: string,
  draft: KnowledgeDraft,
  id: string | null = idBySource(sourceKind, sourceId) ?? null,
): { created: boolean } {
  return inTransaction(() => {
    if (id === null) insertKnowledge({ ...draft, pinned: false }, { kind: sourceKind, id: sourceId })
    else updateKnowledge(id, { title: draft.title || 'Untitled entry', body: draft.body ?? '', tags: draft.tags ?? [] })
    return { created: id === null }
  })
}
/** The ids of all mirrors, by `kind:id` of what they show. */
export const knowledgeMirrors = (): Map<string, string> =>
  new Map(
    sql<[string], { id: string; key: string }>(
      "SELECT id, source_kind || ':' || source_id AS key FROM zv_knowledge WHERE org_id = ? AND source_kind IS NOT NULL",
    )
      .all(getActiveOrgId())
      .map(({ id, key }) => [key, id]),
  )

/** Deletes the mirrors of what is gone. Keys have the form `kind:id`; entries that people made have no source and stay. */
export function pruneKnowledgeSources(liveKeys: ReadonlySet<string>): number {
  return inTransaction(() => {
    const mirrors = sql<[string], { id: string; key: string }>(
      "SELECT id, source_kind || ':' || coalesce(source_id, '') AS key FROM zv_knowledge WHERE org_id = ? AND source_kind IS NOT NULL",
    ).all(getActiveOrgId())
    return mirrors.filter(({ id, key }) => !liveKeys.has(key) && deleteKnowledge(id)).length
  })
}

export const knowledgeText = ({ title, tags, body }: KnowledgeEntry): string => `${title}\n${tags.join(' ')}\n${body}`.trim()

/** Every word that says what is looked for counts 3 in the title and 1 anywhere; where none does, all of them. */
export function keywordScore(query: string, title: string, text: string): number {
  const lowerTitle = title.toLowerCase()
  const lowerText = text.toLowerCase()
  const terms = queryTerms(query)
  const words = terms.length ? terms : query.toLowerCase().split(/\s+/).filter(Boolean)
  return words.reduce((sum, word) => sum + (lowerTitle.includes(word) ? 3 : 0) + (lowerText.includes(word) ? 1 : 0), 0)
}

/** By words, and by meaning where that is known; `clear` are those that their meaning alone speaks for. */
export async function findKnowledge(
  query: string,
  limit: number,
  entries: readonly KnowledgeEntry[],
): Promise<{ entries: KnowledgeEntry[]; clear: ReadonlySet<KnowledgeEntry> }> {
  const near = await meanings().nearness(query, 'knowledge')
  const scored: Scored<KnowledgeEntry>[] = entries.map((item) => ({
    item,
    keyword: keywordScore(fold(query), fold(item.title), fold(knowledgeText(item))),
    semantic: near?.get(item.id) ?? null,
  }))
  const gated = gateSemantic(scored)
  return {
    entries: blendSemantic(gated, { limit, coverage: semanticShare(scored) }),
    clear: new Set(gated.filter(({ isClear }) => isClear).map(({ item }) => item)),
  }
}

/** An empty query gives the first entries. */
export const semanticSearchKnowledge = async (query: string, limit = 20, entries = listKnowledge()): Promise<KnowledgeEntry[]> =>
  query.trim() ? (await findKnowledge(query, limit, entries)).entries : entries.slice(0, limit)
