// Finds the sources whose passages are missing, old or left over, and puts them right.
import { getMeta, setMeta } from '../../db/session.ts'
import { sql } from '../../db/statements.ts'
import { writeChatChunks } from './chats.ts'
import { DOCUMENT_IS_INDEXED, writeDocumentChunks } from './documents.ts'
import { CHUNK_PARAMS_VERSION } from './passages.ts'
import { attempt, inSlices } from './queue.ts'
import { type ChunkSourceType, HALF_WRITTEN, numbersOf, removeSource, type Steps } from './store.ts'
import { INDEXED_WIDGET_KINDS, writeWidgetChunks } from './widgets.ts'

export interface Swept {
  indexed: number
  removed: number
}
interface Family {
  type: Exclude<ChunkSourceType, 'file'>
  /** Sources as `s`, with what the passages remember of them. */
  table: string
  org: string
  /** Which of them have passages. */
  condition: string
  /** Read every time, because their text also changes with something else. */
  always?: string
  write: (id: string) => Steps<boolean>
}

const KINDS = INDEXED_WIDGET_KINDS.map((kind) => `'${kind}'`).join(', ')
const DOCUMENTS: Family = {
  type: 'document',
  table: 'documents',
  org: 's.org_id',
  condition: DOCUMENT_IS_INDEXED.replaceAll('d.', 's.'),
  // Their shapes may stand for rows of a table.
  always: "s.doc_type = 'map'",
  write: writeDocumentChunks,
}
const WIDGETS: Family = {
  type: 'widget',
  table: 'widgets',
  org: '(SELECT n.org_id FROM nodes n WHERE n.id = s.task_id)',
  condition: `s.trashed_at IS NULL AND s.kind IN (${KINDS})`,
  always: "s.kind = 'chart'",
  write: writeWidgetChunks,
}
const CHATS: Family = { type: 'chat', table: 'ai_chat_conversations', org: 's.org_id', condition: '1', write: writeChatChunks }

const PAGE = 100
/** Rises when some sources are read in another way. Those that say the same as before keep their passages. */
const READING = 4
const VERSION = `${CHUNK_PARAMS_VERSION}.${READING}`

function* staleSources({ type, table, org, condition, always = '0', write }: Family, isCurrent: boolean, swept: Swept) {
  const page = sql<[{ after: string; current: number }], { id: string; stale: number }>(
    `SELECT s.id, ${condition} AND (${always} OR NOT @current OR NOT EXISTS (
       SELECT 1 FROM zv_chunks c WHERE c.source_type = '${type}' AND c.source_id = s.id AND c.chunk_date = s.updated_at AND c.org_id = ${org}
     ) OR EXISTS (
       SELECT 1 FROM zv_chunk_ledger l WHERE l.source_type = '${type}' AND l.source_id = s.id AND l.content_hash = '${HALF_WRITTEN}'
     )) AS stale FROM (SELECT * FROM ${table} WHERE id > @after ORDER BY id LIMIT ${PAGE}) s`,
  )
  for (let after = ''; ; ) {
    const rows = page.all({ after, current: Number(isCurrent) })
    yield
    for (const { id, stale } of rows) {
      if (!stale) continue
      if (yield* attempt(`${type} ${id}`, () => write(id))) swept.indexed++
      yield
    }
    const last = rows.at(-1)
    if (!last) return
    after = last.id
  }
}

function* leftovers({ type, table, condition }: Family, swept: Swept) {
  const [first, last] = numbersOf(type)
  const page = sql<[number, number], { number: number; id: string; gone: number }>(
    `SELECT c.number, c.source_id AS id, NOT EXISTS (SELECT 1 FROM ${table} s WHERE s.id = c.source_id AND ${condition}) AS gone
     FROM zv_chunks c WHERE c.number > ? AND c.number <= ? ORDER BY c.number LIMIT ${PAGE}`,
  )
  for (let after = first - 1; ; ) {
    const rows = page.all(after, last)
    yield
    for (const id of new Set(rows.filter(({ gone }) => gone).map(({ id }) => id))) {
      if (yield* removeSource(type, id)) swept.removed++
      yield
    }
    const end = rows.at(-1)
    if (!end) return
    after = end.number
  }
}

async function sweep(family: Family): Promise<Swept> {
  const key = `chunk_index_version:${family.type}`
  const isCurrent = getMeta(key) === VERSION
  const swept = { indexed: 0, removed: 0 }
  await inSlices(function* () {
    yield* staleSources(family, isCurrent, swept)
    yield* leftovers(family, swept)
    if (!isCurrent) setMeta(key, VERSION)
  })
  return swept
}
export const sweepDocumentChunks = (): Promise<Swept> => sweep(DOCUMENTS)
export const sweepWidgetChunks = (): Promise<Swept> => sweep(WIDGETS)
export const sweepChatChunks = (): Promise<Swept> => sweep(CHATS)
