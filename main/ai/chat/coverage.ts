// How much of the workspace can be found by its meaning.
import { listDocuments } from '../../db/documents.ts'
import { listKnowledgeIds } from '../../db/knowledge.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { sql } from '../../db/statements.ts'
import { type Coverage, coverageFor } from '../../knowledge/ranking/index.ts'
import { meanings } from '../../knowledge/vectors/index.ts'

export interface WorkspaceCoverage {
  knowledge: Coverage
  documents: Coverage
  documentChunks: Coverage
  /** null when nothing reads meanings. */
  model: string | null
  fraction: number
}
interface Row {
  id: string
  model: string | null
}

const rowsOf = (type: string): Row[] =>
  sql<[string, string], Row>('SELECT item_id AS id, model FROM zv_embeddings WHERE item_type = ? AND org_id = ?').all(
    type,
    getActiveOrgId(),
  )
/** The model of the newest meaning: an older one's are out of date. */
const activeModel = () =>
  sql<[string], { model: string | null }>(
    'SELECT model FROM zv_embeddings WHERE org_id = ? AND model IS NOT NULL ORDER BY updated_at DESC LIMIT 1',
  ).get(getActiveOrgId())?.model ?? null

export function workspaceCoverage(): WorkspaceCoverage {
  const isOn = meanings().isActive('knowledge') || meanings().isActive('document') || meanings().isActive('chunk:document')
  const model = isOn ? activeModel() : null
  const byId = (rows: readonly Row[]) => new Map(rows.map((row) => [row.id, row]))
  const knowledge = coverageFor(listKnowledgeIds(), byId(rowsOf('knowledge')), model)
  const chunks = sql<[string], { id: string; source: string }>(
    "SELECT id, source_id AS source FROM zv_chunks WHERE source_type = 'document' AND org_id = ?",
  ).all(getActiveOrgId())
  const passages = byId(rowsOf('chunk:document'))
  const ofDocuments = byId(rowsOf('document'))
  for (const { id, source } of chunks) {
    const passage = passages.get(id)
    // One passage of the present model is enough to find its document.
    if (passage && (passage.model === model || !ofDocuments.has(source))) ofDocuments.set(source, passage)
  }
  const documents = coverageFor(
    listDocuments().map(({ id }) => id),
    ofDocuments,
    model,
  )
  const documentChunks = coverageFor(
    chunks.map(({ id }) => id),
    passages,
    model,
  )
  const total = knowledge.total + documents.total
  return { knowledge, documents, documentChunks, model, fraction: total ? (knowledge.usable + documents.usable) / total : 1 }
}
