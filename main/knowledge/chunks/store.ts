// The stored passages: written whole for each source, read by words.
import { getActiveOrgId } from '../../db/session.ts'
import { inTransaction, sql, sqlValue } from '../../db/statements.ts'
import { termVariants } from '../ranking/terms.ts'
import { forgetMeanings } from '../vectors/index.ts'
import { chunkText, contentHash } from './passages.ts'
import { addWords, wordsWith } from './words.ts'

export type ChunkSourceType = 'document' | 'widget' | 'file' | 'chat'

export interface ChunkSourceInput {
  sourceType: ChunkSourceType
  sourceId: string
  title: string
  text: string
  sourceKind?: string | null
  roomId?: string | null
  orgId: string
  updatedAt?: number | null
}
export interface ChunkSearchHit {
  sourceId: string
  title: string
  sourceKind: string | null
  roomId: string | null
  /** Lower is better. */
  rank: number
  /** The best first. */
  passages: string[]
}

/** The numbers of each type lie together, so that a search in one type never reads the others. */
const SPAN = 2 ** 40
const ORDER: readonly ChunkSourceType[] = ['document', 'widget', 'file', 'chat']
export const numbersOf = (type: ChunkSourceType): [first: number, last: number] => {
  const first = ORDER.indexOf(type) * SPAN + 1
  return [first, first + SPAN - 2]
}

interface StoredSource {
  count: number
  hash: string | null
  roomId: string | null
  orgId: string | null
}

/** Work in steps: between two of them others have their turn. */
export type Steps<T> = Generator<void, T>
export function toTheEnd<T>(steps: Steps<T>): T {
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
  }
}

/** Of one step. Sorting them into the index takes the core longer than everything else about a source. */
const WRITTEN_AT_ONCE = 4
/** In the ledger while a long source is being written: should that end half-way, it is written anew. */
export const HALF_WRITTEN = 'half'

/** Gives the number of passages that the source has now. An unchanged source is left as it is. */
export function* indexSource(source: ChunkSourceInput): Steps<number> {
  const { sourceType, sourceId, title, text, orgId } = source
  const roomId = source.roomId ?? null
  const hash = contentHash(title, text)
  const stored = sql<[string, string], StoredSource>(
    `SELECT count(*) AS count, min(content_hash) AS hash, min(room_id) AS roomId, min(org_id) AS orgId FROM zv_chunks
     WHERE source_type = ? AND source_id = ?`,
  ).get(sourceType, sourceId)
  if (stored?.count && stored.hash === hash && ledgerGet(sourceType, sourceId) !== HALF_WRITTEN) {
    // Moving to another desk or organisation leaves the text as it was.
    if (stored.roomId !== roomId || stored.orgId !== orgId)
      sql('UPDATE zv_chunks SET room_id = ?, org_id = ? WHERE source_type = ? AND source_id = ?').run(roomId, orgId, sourceType, sourceId)
    return stored.count
  }
  const passages = chunkText(text)
  const most = Math.max(passages.length, stored?.count ?? 0)
  const isLong = most > WRITTEN_AT_ONCE
  if (isLong) ledgerPut(sourceType, sourceId, orgId, HALF_WRITTEN, 0)
  addWords(title)
  // Each takes the place of the one before it, so that a search meanwhile finds the source.
  for (let from = 0; from < most; from += WRITTEN_AT_ONCE) {
    yield
    replacePassages(source, hash, passages, from)
  }
  if (stored?.count && sourceType === 'document') forgetMeanings('document', [sourceId])
  if (isLong) ledgerDelete(sourceType, sourceId)
  return passages.length
}

function replacePassages(source: ChunkSourceInput, hash: string, passages: readonly string[], from: number): void {
  const { sourceType, sourceId, title, roomId = null, sourceKind = null, orgId } = source
  const idAt = (at: number) => `${sourceType}:${sourceId}:${at}`
  const now = Date.now()
  inTransaction(() => {
    const places = Array.from({ length: WRITTEN_AT_ONCE }, (_, at) => idAt(from + at))
    const replaced = sqlValue<[string], string>('DELETE FROM zv_chunks WHERE id IN (SELECT value FROM json_each(?)) RETURNING id')
    forgetMeanings(chunkKind(sourceType), replaced.all(JSON.stringify(places)))
    const [first, last] = numbersOf(sourceType)
    const newest = sqlValue<[number, number], number>('SELECT max(number) FROM zv_chunks WHERE number BETWEEN ? AND ?').get(first, last)
    const insert = sql(
      `INSERT INTO zv_chunks (number, id, source_type, source_id, chunk_index, title, text, content_hash, room_id, chunk_date, source_kind,
         sensitivity, org_id, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, NULL, ?, ?, ?)`,
    )
    for (const [at, passage] of passages.slice(from, from + WRITTEN_AT_ONCE).entries()) {
      const number = (newest ?? first - 1) + 1 + at
      const date = source.updatedAt ?? now
      const index = from + at
      insert.run(number, idAt(index), sourceType, sourceId, index, title, passage, hash, roomId, date, sourceKind, orgId, now, now)
      addWords(passage)
    }
  })
}

/** In one go. */
export const reindexSourceChunks = (source: ChunkSourceInput): number => inTransaction(() => toTheEnd(indexSource(source)))

/** With the vectors of the passages: kept, they would stand for whatever text comes next. */
export function* removeSource(sourceType: ChunkSourceType, sourceId: string): Steps<boolean> {
  const some = sqlValue<[string, string], string>(
    `DELETE FROM zv_chunks WHERE number IN (SELECT number FROM zv_chunks WHERE source_type = ? AND source_id = ? LIMIT ${WRITTEN_AT_ONCE})
     RETURNING id`,
  )
  let isFound = false
  for (let ids = some.all(sourceType, sourceId); ids.length; ids = some.all(sourceType, sourceId)) {
    forgetMeanings(chunkKind(sourceType), ids)
    isFound = true
    yield
  }
  if (sourceType === 'document') forgetMeanings('document', [sourceId])
  ledgerDelete(sourceType, sourceId)
  return isFound
}

/** Under this type the vectors of passages are stored. */
export const chunkKind = (sourceType: ChunkSourceType) => `chunk:${sourceType}` as const

// ── sources whose text is dear to get ────────────────────────────────────────

export function ledgerGet(sourceType: ChunkSourceType, sourceId: string): string | null {
  return (
    sqlValue<[string, string], string>('SELECT content_hash FROM zv_chunk_ledger WHERE source_type = ? AND source_id = ?').get(
      sourceType,
      sourceId,
    ) ?? null
  )
}

export function ledgerPut(sourceType: ChunkSourceType, sourceId: string, orgId: string, hash: string, chunkCount: number): void {
  sql(
    `INSERT INTO zv_chunk_ledger (source_type, source_id, org_id, content_hash, chunk_count, updated_at) VALUES (?, ?, ?, ?, ?, ?)
     ON CONFLICT (source_type, source_id) DO UPDATE SET org_id = excluded.org_id, content_hash = excluded.content_hash,
       chunk_count = excluded.chunk_count, updated_at = excluded.updated_at`,
  ).run(sourceType, sourceId, orgId, hash, chunkCount, Date.now())
}

export function ledgerDelete(sourceType: ChunkSourceType, sourceId: string): boolean {
  return sql('DELETE FROM zv_chunk_ledger WHERE source_type = ? AND source_id = ?').run(sourceType, sourceId).changes > 0
}

// ── reading ──────────────────────────────────────────────────────────────────
const MOST_TERMS = 12
const MOST_TOKENS = 24
const MOST_ROWS = 80
/** Scripts that write words without spaces: two signs are a word there. */
const WITHOUT_SPACES =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u

/** For each word of the question what finds it in any of its forms. */
function formsOf(query: string): string[] {
  const terms = (query.toLowerCase().match(/[\p{L}\p{N}\p{M}]{2,}/gu) ?? []).slice(0, MOST_TERMS)
  const known = new Set<string>()
  const words: string[] = []
  for (const term of terms) {
    if (known.size >= MOST_TOKENS) break
    const forms = WITHOUT_SPACES.test(term)
      ? [`"${term}"*`]
      : termVariants(term).map((form) => (form.length >= 4 ? `"${form}"*` : `"${form}"`))
    const own = forms.filter((form) => !known.has(form) && known.add(form))
    if (own.length) words.push(own.join(' OR '))
  }
  return words
}
/** Any word of the question in any of its forms; null when it has none that could find something. */
export const ftsQuery = (query: string): string | null => formsOf(query).join(' OR ') || null

/** Ranking costs for every passage that matches. Beyond this the rarest words decide, which tell the most, and then the newest passages. */
const MOST_RANKED = 8000
function tellingWords(words: readonly string[], first: number, last: number): string {
  const count = sqlValue<[string, number, number], number>(
    `SELECT count(*) FROM (SELECT 1 FROM zv_chunks_fts WHERE zv_chunks_fts MATCH ? AND rowid BETWEEN ? AND ? LIMIT ${MOST_RANKED + 1})`,
  )
  const matches = (match: string) => count.get(match, first, last) ?? 0
  const all = words.join(' OR ')
  if (words.length < 2 || matches(all) <= MOST_RANKED) return all
  const counted = words.map((word) => ({ word, found: matches(word) })).filter(({ found }) => found)
  const chosen: string[] = []
  let sum = 0
  for (const { word, found } of counted.sort((a, b) => a.found - b.found)) {
    sum += found
    if (chosen.length && sum > MOST_RANKED) break
    chosen.push(word)
  }
  return chosen.join(' OR ')
}

export interface ChunkSearch {
  orgId: string
  sourceType?: ChunkSourceType
  limit?: number
  passagesPerSource?: number
}
interface PassageRow extends Omit<ChunkSearchHit, 'passages'> {
  text: string
}

export function searchChunks(query: string, { orgId, sourceType, limit = 6, passagesPerSource = 3 }: ChunkSearch): ChunkSearchHit[] {
  const words = formsOf(query)
  if (!words.length) return []
  const [first, last] = sourceType ? numbersOf(sourceType) : [0, ORDER.length * SPAN]
  const match = tellingWords(words, first, last)
  // Reading the organisation of every match doubles the time, and most workspaces have one only.
  const isMixed = sqlValue<[string, string], number>('SELECT 1 FROM zv_chunks WHERE org_id < ? OR org_id > ? LIMIT 1').get(orgId, orgId)
  const rows = sql<unknown[], PassageRow>(
    `SELECT c.source_id AS sourceId, c.title, c.source_kind AS sourceKind, c.room_id AS roomId, c.text, found.rank FROM (
       SELECT * FROM (
         SELECT f.rowid AS number, bm25(zv_chunks_fts, 0, 0, 5.0, 1.0) AS rank FROM zv_chunks_fts f
         WHERE f.zv_chunks_fts MATCH ? AND f.rowid BETWEEN ? AND ?${isMixed ? ' AND f.org_id = ?' : ''} ORDER BY f.rowid DESC LIMIT ${MOST_RANKED}
       ) ORDER BY rank LIMIT ${MOST_ROWS}
     ) found JOIN zv_chunks c ON c.number = found.number ORDER BY found.rank`,
  ).all(match, first, last, ...(isMixed ? [orgId] : []))
  const hits = new Map<string, ChunkSearchHit>()
  for (const { text, ...row } of rows) {
    const hit = hits.get(row.sourceId) ?? { ...row, passages: [] }
    hits.set(row.sourceId, hit)
    if (hit.passages.length < passagesPerSource) hit.passages.push(text)
  }
  return [...hits.values()].slice(0, limit)
}

/** Words as they are typed: each must begin a word of the passage, or stand inside one. */
export interface TypedSearch {
  words: readonly string[]
  sourceType: ChunkSourceType
  limit: number
}
export interface TypedHit {
  sourceId: string
  text: string
}
const quoted = (word: string): string => `"${word.replaceAll('"', '""')}"`

/** The passages written last come first: with so many that match, reading all to find the best would take too long. */
export async function searchTyped({ words, sourceType, limit }: TypedSearch): Promise<TypedHit[]> {
  const said = words.filter((word) => /[\p{L}\p{N}]/u.test(word))
  if (!said.length) return []
  const [first, last] = numbersOf(sourceType)
  // The index would go through every passage of the other types first.
  if (!sqlValue<[number, number], number>('SELECT 1 FROM zv_chunks WHERE number BETWEEN ? AND ? LIMIT 1').get(first, last)) return []
  const find = sql<[string, number, number, number], TypedHit>(
    `SELECT c.source_id AS sourceId, c.text FROM zv_chunks_fts f JOIN zv_chunks c ON c.number = f.rowid
     WHERE f.zv_chunks_fts MATCH ? AND f.rowid BETWEEN ? AND ? ORDER BY f.rowid DESC LIMIT ?`,
  )
  const begin = find.all(said.map((word) => `${quoted(word)}*`).join(' AND '), first, last, limit)
  if (begin.length >= limit) return begin
  const inside = await Promise.all(said.map(async (word) => [`${quoted(word)}*`, ...(await wordsWith(word)).map(quoted)].join(' OR ')))
  const seen = new Set(begin.map(({ sourceId }) => sourceId))
  const more = find.all(inside.map((choice) => `(${choice})`).join(' AND '), first, last, limit)
  return [...begin, ...more.filter(({ sourceId }) => !seen.has(sourceId))].slice(0, limit)
}

export interface ChunkRow {
  id: string
  sourceId: string
  title: string
  text: string
}

export function listChunkRows(sourceType: ChunkSourceType): (ChunkRow & { sourceKind: string | null })[] {
  return sql<[string, string], ChunkRow & { sourceKind: string | null }>(
    `SELECT id, source_id AS sourceId, title, text, source_kind AS sourceKind FROM zv_chunks WHERE source_type = ? AND org_id = ?
     ORDER BY source_id, chunk_index`,
  ).all(sourceType, getActiveOrgId())
}

/** Whether the active organisation has documents in the index. */
export function chunkIndexActive(): boolean {
  try {
    return (
      sqlValue<[string], number>("SELECT 1 FROM zv_chunks WHERE org_id = ? AND source_type = 'document' LIMIT 1").get(getActiveOrgId()) ===
      1
    )
  } catch {
    return false
  }
}
