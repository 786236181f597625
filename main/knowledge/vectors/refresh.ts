// Reads the meaning of what has none yet, or one of another model than now reads.
import { setImmediate as nextTurn } from 'node:timers/promises'
import { backgroundModelAllowed, EMBED_BATCH, type EmbedResult, embedAs, gatedActiveEmbedModel } from '../../ai/embedding/index.ts'
import { databaseIsOpen } from '../../db/database.ts'
import { getKnowledge } from '../../db/knowledge.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { sql, sqlValue } from '../../db/statements.ts'
import { DOCUMENT_IS_INDEXED } from '../chunks/index.ts'
import { extractDocText, shortDocument } from '../content/index.ts'
import { knowledgeText } from '../entries/index.ts'
import { getDocMetadata } from '../metadata.ts'
import type { MeaningType, Refreshed } from './index.ts'
import { forgetMeanings, type NewVector, setEmbeddings } from './kept.ts'

/** A passage can be as long as a whole sheet. */
const MOST_TEXT = 8000
const PAGE = 400

/** The things of a type in the active organisation as `s`, and what is read of each. */
interface Source {
  table: string
  condition: string
  textOf: (id: string) => string
}

function documentText(id: string): string {
  const document = shortDocument(id)
  const text = document ? extractDocText(document.docType, document.body) : ''
  if (!document || !text) return ''
  const { category = '', summary = '', keywords = [], entities = [] } = getDocMetadata(id) ?? {}
  const about = [category, summary, keywords.join(' '), entities.join(' ')].map((part) => part.trim())
  return [document.title, ...about, text].join('\n').replace(/\n\s*\n/g, '\n')
}
function passageText(id: string): string {
  const passage = sql<[string], { title: string; text: string }>('SELECT title, text FROM zv_chunks WHERE id = ?').get(id)
  return passage ? `${passage.title}\n${passage.text}` : ''
}
function sourceOf(type: MeaningType): Source {
  if (type === 'document') return { table: 'documents', condition: DOCUMENT_IS_INDEXED.replaceAll('d.', 's.'), textOf: documentText }
  if (type !== 'knowledge')
    return { table: 'zv_chunks', condition: `s.source_type = '${type.slice('chunk:'.length)}'`, textOf: passageText }
  const textOf = (id: string) => {
    const entry = getKnowledge(id)
    return entry ? knowledgeText(entry) : ''
  }
  return { table: 'zv_knowledge', condition: '1', textOf }
}

/** The ids whose meaning is missing or out of date, a page of the table at a time. */
async function* unread(type: MeaningType, { table, condition }: Source, model: string | null, force: boolean) {
  const page = sql<[object], { id: string; missing: number }>(
    `SELECT s.id, ${condition} AND (@force OR NOT EXISTS (
       SELECT 1 FROM zv_embeddings e WHERE e.item_type = @type AND e.item_id = s.id AND (@model IS NULL OR e.model = @model)
     )) AS missing FROM (SELECT * FROM ${table} WHERE org_id = @org AND id > @after ORDER BY id LIMIT ${PAGE}) s`,
  )
  const org = getActiveOrgId()
  for (let after = ''; databaseIsOpen() && org === getActiveOrgId(); await nextTurn()) {
    const rows = page.all({ type, model, force: Number(force), org, after })
    for (const { id, missing } of rows) if (missing) yield id
    const last = rows.at(-1)
    if (!last) return
    after = last.id
  }
}

async function* inBatches(ids: AsyncIterable<string>): AsyncGenerator<string[]> {
  let batch: string[] = []
  for await (const id of ids) {
    batch.push(id)
    if (batch.length < EMBED_BATCH) continue
    yield batch
    batch = []
  }
  if (batch.length) yield batch
}

interface Reading {
  id: string
  text: string
}
async function textsOf(ids: readonly string[], { textOf }: Source): Promise<Reading[]> {
  const readings: Reading[] = []
  for (const id of ids) {
    const text = textOf(id).trim().slice(0, MOST_TEXT)
    if (text) readings.push({ id, text })
    await nextTurn()
  }
  return readings
}

/** A text that the model refuses must not keep all others from being read. */
async function readBatch(model: string, batch: readonly Reading[]): Promise<{ made: NewVector[]; failure: EmbedResult | null }> {
  const ask = (readings: readonly Reading[]) =>
    embedAs(
      model,
      readings.map(({ text }) => text),
      'document',
    )
  const whole = await ask(batch)
  if (whole.ok) return { made: batch.map(({ id }, at) => ({ id, numbers: whole.vectors[at] ?? [] })), failure: null }
  const made: NewVector[] = []
  if (batch.length > 1 && whole.reason !== 'network')
    for (const reading of batch) {
      const single = await ask([reading])
      if (single.ok) made.push({ id: reading.id, numbers: single.vectors[0] ?? [] })
    }
  return { made, failure: made.length ? null : whole }
}

async function readMeanings(type: MeaningType, force: boolean, onBatch: () => void): Promise<Refreshed> {
  const model = await gatedActiveEmbedModel()
  const source = sourceOf(type)
  const org = getActiveOrgId()
  let embedded = 0
  for await (const ids of inBatches(unread(type, source, model, force))) {
    if (!model) return { embedded, reason: backgroundModelAllowed() ? 'no_key' : 'background_ai_off' }
    const batch = await textsOf(ids, source)
    if (!batch.length) continue
    const { made, failure } = await readBatch(model, batch)
    // Kept now, it would count as read, and be found in the other organisation only.
    if (!databaseIsOpen() || org !== getActiveOrgId()) break
    // What was written meanwhile is another text, whose meaning this is not.
    const texts = new Map(batch.map(({ id, text }) => [id, text]))
    const current = made.filter(({ id }) => source.textOf(id).trim().slice(0, MOST_TEXT) === texts.get(id))
    setEmbeddings(type, model, current)
    embedded += current.length
    if (failure && !failure.ok) return { embedded, reason: failure.error ?? failure.reason }
    onBatch()
  }
  return { embedded }
}

let line: Promise<unknown> = Promise.resolve()
const waiting = new Map<MeaningType, Promise<Refreshed>>()

/** One after another; asked for again before its turn, a type is read once. */
export function refresh(type: MeaningType, force = false, onBatch: () => void = () => {}): Promise<Refreshed> {
  const asked = force ? undefined : waiting.get(type)
  if (asked) return asked
  const work = line.then(() => {
    if (waiting.get(type) === work) waiting.delete(type)
    return databaseIsOpen() ? readMeanings(type, force, onBatch) : { embedded: 0 }
  })
  if (!force) waiting.set(type, work)
  line = work.catch(() => {})
  return work
}

/** Removes the meanings of passages that are no more. */
export async function pruneMeanings(type: MeaningType): Promise<number> {
  const page = sqlValue<[string, string], string>(
    `SELECT item_id FROM zv_embeddings WHERE item_type = ? AND item_id > ? ORDER BY item_id LIMIT ${PAGE}`,
  )
  const missing = sqlValue<[string], string>('SELECT value FROM json_each(?) WHERE value NOT IN (SELECT id FROM zv_chunks)')
  let pruned = 0
  for (let after = ''; databaseIsOpen(); await nextTurn()) {
    const ids = page.all(type, after)
    const last = ids.at(-1)
    if (last === undefined) break
    const gone = missing.all(JSON.stringify(ids))
    forgetMeanings(type, gone)
    pruned += gone.length
    after = last
  }
  return pruned
}
