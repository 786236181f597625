// Knowledge, files and the search over everything for the tools of outside agents.
import { docBodyToText } from '../../../shared/contentText/documentText.ts'
import type { FileEntry } from '../../../shared/records/file.ts'
import type { KnowledgeDraft, KnowledgeEntry } from '../../../shared/records/knowledge.ts'
import { getFileEntry as findEntry, listFileEntries } from '../../db/fileManager.ts'
import { listKnowledge, searchKnowledge } from '../../db/knowledge.ts'
import { createKnowledge as makeEntry, updateKnowledge as writeEntry } from '../../knowledge/entries/index.ts'
import { extractFileText, isFailureText } from '../../knowledge/files/index.ts'
import { searchAll } from '../../knowledge/search/index.ts'
import { meanings } from '../../knowledge/vectors/index.ts'
import { getDocument } from './documents.ts'
import { tellWritten } from './notices.ts'
import { isOwn } from './own.ts'

export { listFileEntries, listKnowledge, searchAll, searchKnowledge }

/** Search by meaning finds it soon; nobody waits for that. */
function told<T>(entry: T): T {
  tellWritten('knowledge')
  meanings()
    .refresh('knowledge')
    .catch((error: unknown) => console.error('[localApi] meanings could not be read:', error))
  return entry
}

export const createKnowledge = (draft: KnowledgeDraft): KnowledgeEntry => told(makeEntry(draft))

export function updateKnowledge(id: string, patch: KnowledgeDraft): KnowledgeEntry | null {
  return isOwn('zv_knowledge', id) ? told(writeEntry(id, patch)) : null
}

export const getFileEntry = (id: string): FileEntry | null => (isOwn('zv_files', id) ? findEntry(id) : null)

/** Null when it has no words. */
export async function fileText(id: string): Promise<string | null> {
  const entry = getFileEntry(id)
  if (entry?.kind === 'doc') {
    const document = getDocument(entry.docId)
    return document && docBodyToText(document.docType, document.body)
  }
  const text = await extractFileText(id)
  return text === null || isFailureText(text) ? null : text
}
