// How much of the workspace has been indexed, described and read, counted for the live things of the active organisation.
import type { BrainCoverage } from '../../../bridge/families/localAi.ts'
import { type WorkspaceCoverage, workspaceCoverage } from '../../ai/chat/coverage.ts'
import { listIndexableFiles } from '../../db/files.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { sqlValue } from '../../db/statements.ts'
import { isReadableFile } from '../files/index.ts'
import { documentHashes } from './texts.ts'

const idsOf = (statement: string): ReadonlySet<string> => new Set(sqlValue<[string], string>(statement).all(getActiveOrgId()))
const chunked = (type: string) => idsOf(`SELECT DISTINCT source_id FROM zv_chunks WHERE source_type = '${type}' AND org_id = ?`)

function byMeaning(): WorkspaceCoverage | null {
  try {
    return workspaceCoverage()
  } catch (error) {
    console.error('[brain] what is known by meaning could not be counted:', error)
    return null
  }
}

export async function brainCoverage(): Promise<BrainCoverage> {
  const documents = await documentHashes()
  const withText = documents.filter(({ hash }) => hash !== null).map(({ id }) => id)
  const count = (ids: readonly string[], found: ReadonlySet<string>) => ids.filter((id) => found.has(id)).length
  // A picture has no words to find.
  const files = listIndexableFiles().flatMap(({ id, ext }) => (isReadableFile(ext) ? [id] : []))
  const chats = [...idsOf('SELECT id FROM ai_chat_conversations WHERE org_id = ?')]
  const meaning = byMeaning()
  return {
    documents: {
      total: documents.length,
      withText: withText.length,
      indexed: count(withText, chunked('document')),
      embedded: count(withText, idsOf("SELECT item_id FROM zv_embeddings WHERE item_type = 'document' AND org_id = ?")),
      enriched: count(
        withText,
        idsOf('SELECT m.doc_id FROM zv_document_metadata m JOIN documents d ON d.id = m.doc_id WHERE d.org_id = ?'),
      ),
      memoryScanned: count(withText, idsOf("SELECT source_id FROM zv_local_ai_ledger WHERE pass = 'memory' AND org_id = ?")),
      ...(meaning && { meaningUsable: meaning.documents.usable, meaningStale: meaning.documents.stale }),
    },
    files: { total: files.length, indexed: count(files, chunked('file')) },
    conversations: { total: chats.length, indexed: count(chats, chunked('chat')) },
    knowledge: {
      total: idsOf('SELECT id FROM zv_knowledge WHERE org_id = ?').size,
      ...(meaning && { meaningUsable: meaning.knowledge.usable }),
    },
    ...(meaning && {
      passages: { total: meaning.documentChunks.total, usable: meaning.documentChunks.usable },
      meaningModel: meaning.model,
    }),
  }
}
