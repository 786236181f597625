// Gathers what of the workspace grounds an answer to a question.
import { listDocuments } from '../../db/documents.ts'
import { listOwnKnowledge } from '../../db/knowledge.ts'
import { sqlValue } from '../../db/statements.ts'
import { chunkIndexActive } from '../chunks/index.ts'
import { extractDocText, shortDocument } from '../content/index.ts'
import { findKnowledge, knowledgeText } from '../entries/index.ts'
import { type DocMetadata, listDocMetadata } from '../metadata.ts'
import {
  chunkSearchChats,
  chunkSearchFiles,
  chunkSearchWidgets,
  passageSearchDocuments,
  scoreOfPlace,
  semanticSearchDocuments,
} from '../passages/index.ts'
import {
  interleaveByAffinity,
  mergeScopedPools,
  queryTerms,
  type RetrievalSource,
  relevantInPools,
  selectPassages,
  snippetFor,
  termMatches,
} from '../ranking/index.ts'
import { collectExtraSources, readLongTables } from './corpus.ts'
import { meetingRecallSources } from './meetings.ts'

export { relatedDocuments } from '../passages/index.ts'
export type { RetrievalSource } from '../ranking/index.ts'
export { buildCorpus, collectExtraSources, signatureOver, tableToText } from './corpus.ts'

export const RETRIEVAL_SOURCE_LIMIT = 28
/** Widgets whose content is the id of what they show. */
const OBJECT_WIDGET_KINDS = ['doc', 'table', 'sheet', 'slides', 'file', 'pdf', 'living-doc', 'diagram', 'map', 'design', 'draw']

const IN_LIST = 'IN (SELECT value FROM json_each(?))'
/** The desks and what their widgets show. */
export function deskObjectIds(scopeNodeIds: readonly string[]): Set<string> {
  const contents = sqlValue<[string, string], string>(
    `SELECT trim(content) FROM widgets WHERE task_id ${IN_LIST} AND kind ${IN_LIST} AND length(content) < 200`,
  ).all(JSON.stringify(scopeNodeIds), JSON.stringify(OBJECT_WIDGET_KINDS))
  return new Set([...scopeNodeIds, ...contents.filter(Boolean)])
}
export const deskWidgetIds = (scopeNodeIds: readonly string[]): Set<string> =>
  new Set(sqlValue<[string], string>(`SELECT id FROM widgets WHERE task_id ${IN_LIST}`).all(JSON.stringify(scopeNodeIds)))

async function knowledgeSources(query: string, limit: number): Promise<RetrievalSource[]> {
  const own = listOwnKnowledge()
  const { entries, clear } = query.trim() ? await findKnowledge(query, limit, own) : { entries: own.slice(0, limit), clear: new Set() }
  return entries
    .map((entry, place) => {
      const whole = knowledgeText(entry)
      const text = selectPassages(query, whole)
      return {
        docId: entry.id,
        title: entry.title,
        docType: 'knowledge',
        snippet: snippetFor(whole, query),
        text,
        score: scoreOfPlace(place),
        ...(clear.has(entry) && { byMeaning: true as const }),
      }
    })
    .filter(({ text }) => text.trim())
}

// ── documents that only their description speaks for ─────────────────────────
const WEIGHTS = { entities: 4, keywords: 3, title: 3, category: 2, summary: 1 } as const
type Described = Pick<DocMetadata, 'entities' | 'keywords' | 'category' | 'summary'> & { title: string }

export function scoreMetadata(query: string, about: Described): number {
  const terms = queryTerms(query)
  return Object.entries(WEIGHTS).reduce((sum, [field, weight]) => {
    const value = about[field as keyof typeof WEIGHTS]
    const text = Array.isArray(value) ? value.join(' ') : value
    return sum + weight * terms.filter((term) => termMatches(text, term)).length
  }, 0)
}
export function rankByMetadata<T extends Described & { docId: string }>(
  query: string,
  candidates: readonly T[],
  limit = 6,
): (T & { score: number })[] {
  return candidates
    .map((candidate) => ({ ...candidate, score: scoreMetadata(query, candidate) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || (a.docId < b.docId ? -1 : 1))
    .slice(0, limit)
}
function describedDocuments(query: string, limit: number, found: readonly RetrievalSource[]): RetrievalSource[] {
  const known = new Set(found.map(({ docId }) => docId))
  const live = new Map(listDocuments().map((document) => [document.id, document]))
  const candidates = listDocMetadata().flatMap((about) => {
    const document = live.get(about.docId)
    return document && !known.has(about.docId) ? [{ ...about, title: document.title, docType: document.docType }] : []
  })
  return rankByMetadata(query, candidates, limit).flatMap(({ docId, title, docType, score, summary, category, dates, entities }) => {
    const text = extractDocText(docType, shortDocument(docId)?.body)
    if (!text) return []
    const about = { ...(summary ? { summary } : {}), ...(category ? { category } : {}), dates, entities }
    return [
      { docId, title: title || 'Untitled', docType, snippet: snippetFor(text, query), text: selectPassages(query, text), score, ...about },
    ]
  })
}

// ── all together ─────────────────────────────────────────────────────────────

/** What cannot be read leaves an empty place: the answer rests on the rest. */
async function attempt<T>(name: string, work: () => T | Promise<T>, otherwise: T): Promise<T> {
  try {
    return await work()
  } catch (error) {
    console.error(`[knowledge] ${name} could not be searched:`, error)
    return otherwise
  }
}

export async function retrieveSources(
  query: string,
  limit = RETRIEVAL_SOURCE_LIMIT,
  scopeNodeIds?: readonly string[],
  { excludeChatId }: { excludeChatId?: string } = {},
): Promise<RetrievalSource[]> {
  const scope = scopeNodeIds?.length ? scopeNodeIds : undefined
  const objects = scope ? await attempt('the desks', () => deskObjectIds(scope), new Set(scope)) : new Set<string>()
  const byDesk = (pool: RetrievalSource[]) =>
    scope
      ? mergeScopedPools(
          pool.filter(({ docId }) => objects.has(docId)),
          pool.filter(({ docId }) => !objects.has(docId)),
          limit,
        )
      : pool
  const none: RetrievalSource[] = []
  const documents = await attempt(
    'documents',
    async () => byDesk(await (chunkIndexActive() ? passageSearchDocuments(query, limit) : semanticSearchDocuments(query, limit))),
    none,
  )
  const pools = [
    await attempt('knowledge', () => knowledgeSources(query, limit), none),
    documents,
    await attempt('desks and tables', () => readLongTables().then(() => collectExtraSources(query, limit, scope)), none),
    await attempt('work widgets', () => chunkSearchWidgets(query, limit, scope), none),
    await attempt('files', () => byDesk(chunkSearchFiles(query, limit)), none),
    await attempt('conversations', () => chunkSearchChats(query, limit, excludeChatId, scope), none),
    await attempt('meetings', () => meetingRecallSources(query, limit), none),
  ]
  const onDesk = scope && new Set([...objects, ...(await attempt('the desks', () => deskWidgetIds(scope), new Set<string>()))])
  const described = await attempt('descriptions', () => describedDocuments(query, limit, documents), none)
  return interleaveByAffinity([...relevantInPools(query, pools, onDesk), described], limit)
}
