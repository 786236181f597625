// Documents for whoever wants their words. A long body is gone through bit by bit and only in part: to read all of it would hold up the
// core for seconds, and its first pages already fill what is kept of its words.
import type { Document } from '../../../shared/records/document.ts'
import { readDocumentBody } from '../../db/documentBodies.ts'
import { getDocument, getLongDocument } from '../../db/documents.ts'
import { type Picked, pickFromJson } from '../../db/longJson.ts'
import { diagramToday } from './boundShapes.ts'

/** Of each tab of a sheet. */
export const MOST_ROWS = 500
const inSheet = (rows: number): Picked => ({ fields: new Set(['sheets', 'columns', 'rows', 'names']), items: { rows } })

type ShortDocument = Pick<Document, 'docType' | 'title' | 'updatedAt' | 'orgId' | 'body'>

/** In steps, between which others have their turn. Null when there is no such document. */
export function* readShortDocument(id: string, rows = MOST_ROWS): Generator<void, ShortDocument | null> {
  const long = getLongDocument(id)
  // What a widget holds is a single text, of which a part says nothing.
  if (!long || long.docType === 'widget') return asRead(getDocument(id))
  const body = readDocumentBody(long.docType, yield* pickFromJson(long.body, long.docType === 'sheet' ? inSheet(rows) : {}))
  return asRead({ ...long, body })
}
const asRead = (document: ShortDocument | null): ShortDocument | null =>
  document?.docType === 'map' ? { ...document, body: diagramToday(document.body) } : document

/** At one go: for whoever answers a question about this one document. */
export function shortDocument(id: string): ShortDocument | null {
  const steps = readShortDocument(id)
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
  }
}
