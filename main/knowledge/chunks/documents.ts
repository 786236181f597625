// Documents in the index of passages.
import { mentionsInWords } from '../../../shared/mentions/mentions.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import { columnLetters } from '../../../shared/sheets/address.ts'
import { sql } from '../../db/statements.ts'
import { extractDocText, FAR, readShortDocument } from '../content/index.ts'
import { indexSource, removeSource, type Steps } from './store.ts'

// The words of a widget that stands on a desk are found there, not a second time as its file. That holds for
// a desk in the trash too, or deleting a desk would bring its notes up as loose files.
export const DOCUMENT_IS_INDEXED = `d.trashed_at IS NULL AND d.archived = 0 AND d.doc_type <> 'draw' AND NOT (d.doc_type = 'widget' AND EXISTS (
  SELECT 1 FROM widgets i WHERE i.sync_group_id = 'wf:' || d.id AND i.trashed_at IS NULL))`

/** The letters over the columns of a spreadsheet and the counts of a diagram are nobody's words: "AM" would find every sheet. */
export function ownWords(docType: string, text: string): string {
  if (docType === 'map') return text.replace(/^Diagram with .*\n?/, '')
  if (docType === 'widget') return mentionsInWords(text)
  if (docType !== 'sheet') return text
  const isHead = (line: string) => line.startsWith('A') && line.split(' | ').every((cell, at) => cell === columnLetters(at))
  return text
    .split('\n')
    .filter((line) => !isHead(line))
    .join('\n')
}

/** A voice note is read as what was made of it. People look for what was said, too. */
export function withTranscript(text: string, kind: unknown, content: unknown): string {
  const note = kind === 'voice-recorder' ? parseJson(content) : null
  const said = isObject(note) && typeof note.transcript === 'string' ? note.transcript.trim() : ''
  return text.includes(said) ? text : `${text}\n\n${said}`
}

/** Gives whether the document has passages now. */
export function* writeDocumentChunks(id: string): Steps<boolean> {
  const isIndexed = sql<[string], unknown>(`SELECT 1 FROM documents d WHERE d.id = ? AND ${DOCUMENT_IS_INDEXED}`).get(id)
  const document = isIndexed ? yield* readShortDocument(id, FAR.rows) : null
  const words = document ? ownWords(document.docType, extractDocText(document.docType, document.body, FAR)) : ''
  const widget = document?.docType === 'widget' && isObject(document.body) ? document.body : null
  const text = widget && words ? withTranscript(words, widget.kind, widget.content) : words
  if (!document || !text) {
    yield* removeSource('document', id)
    return false
  }
  const { title, docType, updatedAt, orgId } = document
  yield* indexSource({ sourceType: 'document', sourceId: id, title, text, sourceKind: docType, updatedAt, orgId: orgId || 'personal' })
  return true
}
