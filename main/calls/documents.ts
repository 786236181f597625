import type { documents } from '../../bridge/families/documents.ts'
import { addDocComment, listDocComments, resolveDocComment, setDocCommentAnchor } from '../db/comments.ts'
import { changeDocument, listDocSnapshots, restoreDocSnapshot, saveDocumentBody } from '../db/documentSnapshots.ts'
import {
  createDocument,
  getDocument,
  listDocuments,
  listTrashedDocuments,
  purgeDocument,
  restoreDocument,
  trashDocument,
} from '../db/documents.ts'
import { byOrigin } from '../db/origin.ts'
import { meanings } from '../knowledge/vectors/index.ts'
import type { Handlers } from './handlers.ts'

type Own = Omit<Handlers<typeof documents>, 'generate' | 'generateSlides' | 'enrich' | 'enrichAll' | 'metadata'>

export const handlers: Own = {
  list: () => listDocuments(),
  get: getDocument,
  create: (draft, origin) => byOrigin(origin, () => createDocument(draft)),
  update(id, patch, ...rest) {
    // Callers give the label and the origin in either order.
    const label = rest.find((text) => text && text !== 'sync')
    return byOrigin(rest.includes('sync') ? 'sync' : undefined, () => changeDocument(id, patch, label))
  },
  updateBody: (id, body, expectedBodyRev, label) => saveDocumentBody(id, body, expectedBodyRev, label ?? ''),
  delete: (id, origin) => byOrigin(origin, () => trashDocument(id)),
  listTrashed: () => listTrashedDocuments(),
  listComments: listDocComments,
  addComment: addDocComment,
  resolveComment: resolveDocComment,
  setCommentAnchor: setDocCommentAnchor,
  listSnapshots: listDocSnapshots,
  restoreSnapshot: restoreDocSnapshot,
  restore: restoreDocument,
  reindex: () => meanings().refresh('document'),
  semanticActive: () => meanings().isActive('document'),
  purge: purgeDocument,
  upsert: ({ id, docType, title, body }) => changeDocument(id, { title, body }) ?? createDocument({ id, docType, title, body }),
}
