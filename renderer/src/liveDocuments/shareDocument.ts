// Makes a document of one's own one that several people write in. It stays the same document: it is shared once, under its own id, and
// opens as the shared one from then on.
import { PERSONAL_ORG_ID } from '../../../shared/records/common.ts'
import type { LiveDocMeta } from '../../../shared/service/liveDocuments.ts'
import { api } from '../lib/api/index.ts'
import { settleDocument } from '../lib/documentSaver/documentSaver.ts'
import { liveTwinOf, noteLiveTwin } from '../lib/documents/liveTwins.ts'
import { carryDocumentFiles, filesIn } from './documentFiles.ts'
import { firstUpdate } from './liveDocument.ts'
import { rememberAncestor } from './rowOfDocument.ts'
import { createLiveDocument, isOwnTwin, listLiveDocuments, readLiveDocument } from './service.ts'

export type SharedDocument =
  /** `body`: what the shared document began with, where this is known. */
  { ok: true; liveId: string; isNew: boolean; body: string } | { ok: false; reason: 'missing' | 'refused' }

const REFUSED = { ok: false, reason: 'refused' } as const

export async function shareDocument(token: string, documentId: string): Promise<SharedDocument> {
  // What was typed last belongs to it.
  await settleDocument(documentId)
  const document = await api.documents.get(documentId)
  if (!document) return { ok: false, reason: 'missing' }
  const body = JSON.stringify(document.body)
  const known = liveTwinOf(documentId)
  if (known) {
    const { status } = await readLiveDocument(token, known)
    if (status === 'unreachable') return REFUSED
    if (status === 'ok') return { ok: true, liveId: known, isNew: false, body }
  }
  const { docType, title, orgId } = document
  const draft = { docType, title, body, update: await firstUpdate(docType, body) }
  const isOfTeam = orgId !== null && orgId !== PERSONAL_ORG_ID
  let live = await createLiveDocument(token, { ...draft, id: documentId, ...(isOfTeam && { orgId }) })
  if (!live) {
    // A copy of this workspace may have shared it from another account, or only the answer was lost.
    const found = await readLiveDocument(token, documentId)
    if (found.status === 'unreachable' || isOfTeam) return REFUSED
    const isOurs = found.status === 'ok' && isOwnTwin(found.doc)
    live = isOurs ? { id: documentId, isNew: false } : await createLiveDocument(token, draft)
  }
  if (!live) return REFUSED
  const pictures = filesIn(body)
  if (live.isNew && pictures.length)
    carryDocumentFiles({ id: live.id, named: pictures, own: pictures }).catch((error: unknown) =>
      console.error('[live documents] the pictures could not be sent:', error),
    )
  if (!isOfTeam) {
    rememberAncestor(documentId, { body: JSON.parse(body), title })
    noteLiveTwin(documentId, live.id)
  }
  return { ok: true, liveId: live.id, isNew: live.isNew, body }
}

/** Documents that were shared on another device are known by their ids. */
export async function findSharedDocuments(token: string): Promise<void> {
  const list = await listLiveDocuments(token)
  const candidates = list?.filter(
    (live) => isOwnTwin(live) && live.docType !== 'folder' && live.docType !== 'canvas' && !liveTwinOf(live.id),
  )
  if (!candidates?.length) return
  const own = new Set((await api.documents.list()).map(({ id }) => id))
  for (const { id } of candidates) if (own.has(id)) noteLiveTwin(id, id)
}

/** Whether it can be opened as the shared one now. What is shared no more is one's own again. */
export async function isStillShared(token: string, documentId: string, liveId: LiveDocMeta['id']): Promise<boolean> {
  const { status } = await readLiveDocument(token, liveId)
  if (status === 'gone') noteLiveTwin(documentId, null)
  return status === 'ok'
}
