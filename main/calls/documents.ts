import type { documents } from '../../bridge/families/documents.ts'
import { generateDocument } from '../ai/features/documents.ts'
import { generateSlides } from '../ai/features/slides.ts'
import { addDocComment, listDocComments, removeDocComment, resolveDocComment, setDocCommentAnchor } from '../db/comments.ts'
import { writeWhenSound } from '../db/documentBodies.ts'
import {
  captureDocSnapshot,
  changeDocument,
  keepDocVersion,
  listDocSnapshots,
  restoreDocSnapshot,
  saveWhenSound,
} from '../db/documentSnapshots.ts'
import {
  createDocument,
  getDocument,
  getDocumentMeta,
  getReadyDocument,
  listDocuments,
  listTrashedDocuments,
  purgeDocument,
  restoreDocument,
  trashDocument,
} from '../db/documents.ts'
import { byOrigin } from '../db/origin.ts'
import { getDocMetadata } from '../knowledge/metadata.ts'
import { meanings } from '../knowledge/vectors/index.ts'
import { saveLiveCopy } from '../sync/liveCopies.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof documents> = {
  list: () => listDocuments(),
  get: (id) => getReadyDocument(id) ?? getDocument(id),
  about: getDocumentMeta,
  create: (draft, origin) => writeWhenSound(draft.body, () => byOrigin(origin, () => createDocument(draft))),
  update(id, patch, ...rest) {
    // Callers give the label and the origin in either order.
    const label = rest.find((text) => text && text !== 'sync')
    const change = () => changeDocument(id, patch, label)
    return writeWhenSound(patch.body, () => byOrigin(rest.includes('sync') ? 'sync' : undefined, change))
  },
  updateBody: (id, body, expectedBodyRev, label) => saveWhenSound(id, body, expectedBodyRev, label ?? ''),
  keepLiveCopy: saveLiveCopy,
  delete: (id, origin) => byOrigin(origin, () => trashDocument(id)),
  listTrashed: () => listTrashedDocuments(),
  listComments: listDocComments,
  addComment: addDocComment,
  removeComment: removeDocComment,
  resolveComment: resolveDocComment,
  setCommentAnchor: setDocCommentAnchor,
  listSnapshots: listDocSnapshots,
  keepVersion(id, label, body) {
    if (body === undefined) return captureDocSnapshot(id, label)
    const { title = '' } = getDocumentMeta(id) ?? {}
    keepDocVersion(id, { label, title, body })
    return null
  },
  restoreSnapshot: restoreDocSnapshot,
  restore: restoreDocument,
  reindex: () => meanings().refresh('document'),
  semanticActive: () => meanings().isActive('document'),
  purge: purgeDocument,
  enrich: async (id) => (await import('../knowledge/brain/enrich.ts')).enrichDocument(id),
  async enrichAll(force) {
    const described = await (await import('../knowledge/brain/enrich.ts')).enrichAllDocuments(force === true)
    // Their meaning takes in what is now known of them.
    if (described.enriched)
      await meanings()
        .refresh('document', true)
        .catch(() => {})
    return described
  },
  metadata: (id) => getDocMetadata(String(id)),
  generate: generateDocument,
  generateSlides,
  upsert: ({ id, docType, title, body }) =>
    writeWhenSound(body, () => changeDocument(id, { title, body }) ?? createDocument({ id, docType, title, body })),
}
