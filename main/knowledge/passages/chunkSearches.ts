// Finds passages by words, in each kind of source, as material for an answer. A search that fails finds nothing.
import { getActiveOrgId } from '../../db/session.ts'
import { sqlValue } from '../../db/statements.ts'
import { type ChunkSearchHit, type ChunkSourceType, searchChunks } from '../chunks/index.ts'
import { getDocMetadata } from '../metadata.ts'
import { mergeScopedPools, PASSAGE_GAP, type RetrievalSource, selectPassages, snippetFor } from '../ranking/index.ts'

/** The score of a source that is known by its place in a list only. */
export const scoreOfPlace = (place: number): number => 1 - 0.01 * place

export function aboutDocument(id: string): Pick<RetrievalSource, 'summary' | 'category' | 'dates' | 'entities'> {
  const data = getDocMetadata(id)
  if (!data) return {}
  const { summary, category, dates, entities } = data
  return { ...(summary ? { summary } : {}), ...(category ? { category } : {}), dates, entities }
}

interface Kind {
  type: ChunkSourceType
  untitled: string
  docType: (hit: ChunkSearchHit) => string
}
/** To the reader of an answer these are all notes. */
const NOTES: ReadonlySet<string> = new Set(['note', 'sticky', 'markdown', 'page'])
const KINDS = {
  document: { type: 'document', untitled: 'Untitled', docType: ({ sourceKind }) => sourceKind || 'doc' },
  widget: {
    type: 'widget',
    untitled: 'Untitled',
    docType: ({ sourceKind }) => (NOTES.has(sourceKind ?? '') ? 'note' : sourceKind || 'widget'),
  },
  file: { type: 'file', untitled: 'Untitled file', docType: () => 'file' },
  chat: { type: 'chat', untitled: 'Untitled chat', docType: () => 'chat' },
} satisfies Record<ChunkSourceType, Kind>

type Found = RetrievalSource & { roomId: string | null }
function find(query: string, { type, untitled, docType }: Kind, limit: number): Found[] {
  try {
    return searchChunks(query, { orgId: getActiveOrgId(), sourceType: type, limit }).map((hit, place) => {
      const joined = hit.passages.join(PASSAGE_GAP)
      return {
        docId: hit.sourceId,
        title: hit.title || untitled,
        docType: docType(hit),
        snippet: snippetFor(joined, query),
        text: selectPassages(query, joined),
        score: scoreOfPlace(place),
        roomId: hit.roomId,
      }
    })
  } catch (error) {
    console.error(`[knowledge] passages of ${type}s could not be searched:`, error)
    return []
  }
}
const withoutRoom = ({ roomId: _, ...source }: Found): RetrievalSource => source

function inScopeFirst(found: readonly Found[], limit: number, scope: readonly string[]): RetrievalSource[] {
  const isInScope = ({ roomId }: Found) => roomId !== null && scope.includes(roomId)
  const inScope = found.filter(isInScope).map(withoutRoom)
  return mergeScopedPools(inScope, found.filter((source) => !isInScope(source)).map(withoutRoom), limit)
}

export const chunkSearchDocuments = (query: string, limit = 6): RetrievalSource[] =>
  find(query, KINDS.document, limit).map((source) => ({ ...withoutRoom(source), ...aboutDocument(source.docId) }))

export const chunkSearchFiles = (query: string, limit = 6): RetrievalSource[] => find(query, KINDS.file, limit).map(withoutRoom)

/** Passages of a desk in the trash stay in the index, but are nobody's material. */
function onLiveDesks(found: readonly Found[]): Found[] {
  const rooms = JSON.stringify([...new Set(found.map(({ roomId }) => roomId))])
  const live = new Set(
    sqlValue<[string], string>('SELECT id FROM nodes WHERE trashed_at IS NULL AND id IN (SELECT value FROM json_each(?))').all(rooms),
  )
  return found.filter(({ roomId }) => roomId !== null && live.has(roomId))
}

export function chunkSearchWidgets(query: string, limit = 6, scopeNodeIds?: readonly string[]): RetrievalSource[] {
  const found = onLiveDesks(find(query, KINDS.widget, 2 * limit))
  return inScopeFirst(found, limit, scopeNodeIds ?? found.flatMap(({ roomId }) => roomId ?? []))
}

/**
 * What the user told the assistant. Its own answers prove nothing, or a mistake would be the source of the next answer; and a question
 * that was asked before says nothing about what is so.
 */
function toldBy(conversationId: string): string {
  const said = sqlValue<[string], string>(
    "SELECT content FROM ai_chat_messages WHERE conversation_id = ? AND role = 'user' ORDER BY ts, rowid",
  ).all(conversationId)
  return said
    .flatMap((text) => text.split(/(?<=[.!?。？！])\s+|\n+/))
    .filter((sentence) => sentence.trim() && !/[?？]\s*$/.test(sentence))
    .join('\n')
}

/** Without the conversation that is being answered. */
export function chunkSearchChats(
  query: string,
  limit = 6,
  excludeConversationId?: string,
  scopeNodeIds?: readonly string[],
): RetrievalSource[] {
  const found = find(query, KINDS.chat, (scopeNodeIds ? 2 : 1) * limit + 1).flatMap((chat) => {
    const told = chat.docId === excludeConversationId ? '' : toldBy(chat.docId)
    // Its title is its first question, whose words would count as found.
    const source = { ...chat, title: snippetFor(told, query, 60), snippet: snippetFor(told, query), text: selectPassages(query, told) }
    return told ? [source] : []
  })
  return scopeNodeIds ? inScopeFirst(found, limit, scopeNodeIds) : found.slice(0, limit).map(withoutRoom)
}
