// What a model said about documents: a summary, a category and the names and dates in them.
import { parseTextList } from '../../shared/records/common.ts'
import { sql } from '../db/statements.ts'

export interface DocMetadata {
  docId: string
  summary: string
  category: string
  entities: string[]
  dates: string[]
  keywords: string[]
  language: string
  wordCount: number
  model: string
  enrichedAt: number | null
}
type Row = Omit<DocMetadata, 'entities' | 'dates' | 'keywords'> & Record<'entities' | 'dates' | 'keywords', string>

const SELECT = `SELECT doc_id AS docId, summary, category, entities_json AS entities, dates_json AS dates, keywords_json AS keywords, language,
  word_count AS wordCount, model, enriched_at AS enrichedAt FROM zv_document_metadata`
const rowToDocMetadata = (row: Row): DocMetadata => ({
  ...row,
  entities: parseTextList(row.entities),
  dates: parseTextList(row.dates),
  keywords: parseTextList(row.keywords),
})

export function getDocMetadata(docId: string): DocMetadata | null {
  const row = sql<[string], Row>(`${SELECT} WHERE doc_id = ?`).get(docId)
  return row ? rowToDocMetadata(row) : null
}
export const listDocMetadata = (): DocMetadata[] => sql<[], Row>(SELECT).all().map(rowToDocMetadata)

export function setDocMetadata(data: Omit<DocMetadata, 'enrichedAt'>): void {
  sql(
    `INSERT OR REPLACE INTO zv_document_metadata (doc_id, summary, category, language, model, entities_json, dates_json, keywords_json, word_count,
       enriched_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    data.docId,
    data.summary,
    data.category,
    data.language,
    data.model,
    JSON.stringify(data.entities),
    JSON.stringify(data.dates),
    JSON.stringify(data.keywords),
    data.wordCount,
    Date.now(),
  )
}

/** Of documents that were deleted for good nothing stays; without an id, of all of them. */
export function deleteDocMetadata(docId: string | null = null): number {
  const gone = 'DELETE FROM zv_document_metadata WHERE doc_id NOT IN (SELECT id FROM documents)'
  return docId === null ? sql(gone).run().changes : sql(`${gone} AND doc_id = ?`).run(docId).changes
}
