// Finds the documents that answer a question, with the passages that do, by words and where known by meaning.
import { setImmediate as nextTurn } from 'node:timers/promises'
import { listDocuments } from '../../db/documents.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { listChunkRows, searchChunks } from '../chunks/index.ts'
import { extractDocText, shortDocument } from '../content/index.ts'
import { keywordScore } from '../entries/index.ts'
import {
  blendSemantic,
  gateSemantic,
  PASSAGE_GAP,
  PASSAGE_TEXT_CAP,
  queryTerms,
  type RetrievalSource,
  type Scored,
  type SourceRecord,
  selectPassages,
  semanticShare,
  snippetFor,
} from '../ranking/index.ts'
import { meanings } from '../vectors/index.ts'
import { aboutDocument, chunkSearchDocuments, scoreOfPlace } from './chunkSearches.ts'

// ── whole documents ──────────────────────────────────────────────────────────
const SLICE_MS = 10
let kept: { signature: string; items: SourceRecord[] } | null = null

/** The live documents of the active organisation that have words. */
async function loadDocItems(): Promise<SourceRecord[]> {
  const live = listDocuments()
  const signature = `${getActiveOrgId()}:${live.length}:${Math.max(0, ...live.map(({ updatedAt }) => updatedAt))}`
  if (kept?.signature === signature) return kept.items
  const items: SourceRecord[] = []
  let turn = performance.now()
  for (const { id, title, docType } of live) {
    const text = extractDocText(docType, shortDocument(id)?.body)
    if (text) items.push({ docId: id, title, docType, text })
    if (performance.now() - turn < SLICE_MS) continue
    await nextTurn()
    turn = performance.now()
  }
  kept = { signature, items }
  return items
}

function toSource(query: string, { docId, title, docType }: Omit<SourceRecord, 'text'>, text: string, place: number): RetrievalSource {
  const snippet = snippetFor(text, query)
  return { docId, title: title || 'Untitled', docType, snippet, text, score: scoreOfPlace(place), ...aboutDocument(docId) }
}

/** For a workspace whose passages are not indexed yet. */
export async function semanticSearchDocuments(query: string, limit = 6): Promise<RetrievalSource[]> {
  if (!query.trim()) return []
  const near = await meanings().nearness(query, 'document')
  const scored: Scored<SourceRecord>[] = (await loadDocItems()).map((item) => ({
    item,
    keyword: keywordScore(query, item.title, item.text),
    semantic: near?.get(item.docId) ?? null,
  }))
  const gated = gateSemantic(scored)
  const clear = new Set(gated.filter(({ isClear }) => isClear).map(({ item }) => item))
  return blendSemantic(gated, { limit, coverage: semanticShare(scored) }).map((item, place) => ({
    ...toSource(query, item, selectPassages(query, item.text), place),
    ...(clear.has(item) && { byMeaning: true }),
  }))
}

// ── passages ─────────────────────────────────────────────────────────────────
const HITS_BY_WORDS = 40
const PASSAGES_BY_MEANING = 2

interface Candidate extends Omit<SourceRecord, 'text'> {
  byWords: string[]
  /** The nearest first. */
  byMeaning: { text: string; near: number }[]
}

export async function passageSearchDocuments(query: string, limit = 6): Promise<RetrievalSource[]> {
  if (!query.trim()) return []
  try {
    const near = await meanings().nearness(query, 'chunk:document')
    if (near?.size) return rankDocumentPassages(query, near, (await meanings().nearness(query, 'document')) ?? new Map(), limit)
  } catch (error) {
    console.error('[knowledge] documents could not be searched by meaning:', error)
  }
  return chunkSearchDocuments(query, limit)
}

function rankDocumentPassages(
  query: string,
  near: ReadonlyMap<string, number>,
  nearDocuments: ReadonlyMap<string, number>,
  limit: number,
): RetrievalSource[] {
  const hits = searchChunks(query, { orgId: getActiveOrgId(), sourceType: 'document', limit: HITS_BY_WORDS })
  const candidates = new Map<string, Candidate>()
  for (const { sourceId, title, sourceKind, passages } of hits)
    candidates.set(sourceId, { docId: sourceId, title, docType: sourceKind || 'doc', byWords: passages, byMeaning: [] })
  for (const { id, sourceId, title, sourceKind, text } of listChunkRows('document')) {
    const value = near.get(id)
    if (value === undefined) continue
    const candidate = candidates.get(sourceId) ?? { docId: sourceId, title, docType: sourceKind || 'doc', byWords: [], byMeaning: [] }
    candidate.byMeaning.push({ text, near: value })
    candidates.set(sourceId, candidate)
  }
  const scored: Scored<Candidate>[] = [...candidates.values()].map((item, place) => {
    item.byMeaning.sort((a, b) => b.near - a.near)
    const semantic = item.byMeaning[0]?.near ?? nearDocuments.get(item.docId) ?? null
    return { item, keyword: Math.max(0, hits.length - place), semantic }
  })
  const gated = gateSemantic(scored)
  const isNear = new Set(gated.filter(({ semantic }) => semantic !== null).map(({ item }) => item))
  const clear = new Set(gated.filter(({ isClear }) => isClear).map(({ item }) => item))
  return blendSemantic(gated, { limit, coverage: semanticShare(scored) }).map((item, place) => {
    const nearest = isNear.has(item) ? item.byMeaning.slice(0, PASSAGES_BY_MEANING).map(({ text }) => text) : []
    const passages = new Set([...nearest, ...item.byWords].map((text) => text.trim()).filter(Boolean))
    const source = toSource(query, item, [...passages].join(PASSAGE_GAP).slice(0, PASSAGE_TEXT_CAP), place)
    return clear.has(item) ? { ...source, byMeaning: true } : source
  })
}

// ── documents like one ───────────────────────────────────────────────────────
const TELLING_TERMS = 12
const READ_CHARS = 8000

/** Asks for the words that the document says most often. */
export function relatedDocuments(docId: string, limit = 5): RetrievalSource[] {
  const document = shortDocument(docId)
  if (!document) return []
  const text = `${document.title} ${extractDocText(document.docType, document.body)}`.slice(0, READ_CHARS)
  const counts = new Map(queryTerms(text).map((term) => [term, 0]))
  for (const word of text.toLowerCase().match(/[\p{L}\p{N}\p{M}]+/gu) ?? []) {
    const count = counts.get(word)
    if (count !== undefined) counts.set(word, count + 1)
  }
  const terms = [...counts].sort((a, b) => b[1] - a[1]).slice(0, TELLING_TERMS)
  return chunkSearchDocuments(terms.map(([term]) => term).join(' '), limit + 1)
    .filter((source) => source.docId !== docId)
    .slice(0, limit)
}
