// The account service's calls for live documents. None of them throws: a failure is null or false, or a sentence for the user.
import { isObject } from '../../../shared/records/common.ts'
import type { DocumentRole, LiveComment, LiveDocMeta } from '../../../shared/service/liveDocuments.ts'
import { type CloudAnswer, cloudRequest, errorTextOf } from '../lib/cloud/accountService.ts'

const pathOf = (id: string, rest = '') => `/livedocs/${encodeURIComponent(id)}${rest}`
const commentPath = (id: string, rest = '') => `/livedocs/comments/${encodeURIComponent(id)}${rest}`
const isDone = ({ ok, json }: CloudAnswer) => ok && json?.ok !== false

export const liveDocRequest = (method: string, path: string, token: string, body?: unknown): Promise<CloudAnswer> =>
  cloudRequest(method, path, token, body)

export interface LiveDocDraft {
  docType: string
  title: string
  /** JSON text. */
  body: string
  /** The first content as an update, Base64: then nobody else has to make it. */
  update?: string | undefined
  /** For the live twin of a stored document: its own id. */
  id?: string
  /** The organisation whose document it is. */
  orgId?: string
}
/**
 * Whether a live document is that of this person's own document with its id. Whoever knows the id can make one and let this person in, and
 * all that is written in the document would go there.
 */
export const isOwnTwin = ({ role, orgId, inherited }: LiveDocMeta, ofOrg: string | null = null): boolean =>
  ofOrg ? orgId === ofOrg : role === 'owner' && !orgId && !inherited

/** One with this id that is there already is taken when it is the document's own. */
export async function createLiveDocument(token: string, draft: LiveDocDraft): Promise<{ id: string; isNew: boolean } | null> {
  const answer = await liveDocRequest('POST', '/livedocs', token, draft)
  const { id, isNew, doc } = answer.json ?? {}
  if (!isDone(answer) || typeof id !== 'string') return null
  if (isNew !== false) return { id, isNew: true }
  return isObject(doc) && isOwnTwin(doc as unknown as LiveDocMeta, draft.orgId) ? { id, isNew: false } : null
}

export type FetchedDocument = { status: 'ok'; doc: LiveDocMeta } | { status: 'gone' | 'unreachable' }
export async function readLiveDocument(token: string, id: string): Promise<FetchedDocument> {
  const answer = await liveDocRequest('GET', pathOf(id), token)
  const doc = answer.json?.doc
  if (isDone(answer) && isObject(doc) && typeof doc.id === 'string') return { status: 'ok', doc: doc as unknown as LiveDocMeta }
  return { status: answer.status === 404 || answer.status === 403 ? 'gone' : 'unreachable' }
}
export async function fetchLiveDocument(token: string, id: string): Promise<LiveDocMeta | null> {
  const answer = await readLiveDocument(token, id)
  return answer.status === 'ok' ? answer.doc : null
}
/** Null when they could not be read. */
export async function listLiveDocuments(token: string): Promise<LiveDocMeta[] | null> {
  const answer = await liveDocRequest('GET', '/livedocs', token)
  return isDone(answer) && Array.isArray(answer.json?.docs) ? (answer.json.docs as LiveDocMeta[]) : null
}
export const saveLiveBody = async (token: string, id: string, fields: { body?: string; title?: string }): Promise<boolean> =>
  isDone(await liveDocRequest('PUT', pathOf(id, '/body'), token, fields))

/** For everybody: nothing of it stays with the service. */
export const deleteLiveDocument = async (token: string, id: string): Promise<boolean> =>
  isDone(await liveDocRequest('DELETE', pathOf(id), token))

// ── people ───────────────────────────────────────────────────────────────────
export type Invited = { ok: true; accountId: string | null; handle: string | null } | { ok: false; error: string }
async function invite(token: string, path: string, who: object): Promise<Invited> {
  const answer = await liveDocRequest('POST', path, token, who)
  const { json } = answer
  if (!answer.ok || json?.ok !== true) return { ok: false, error: errorTextOf(json) ?? 'The account service could not be reached.' }
  const member = isObject(json.member) ? json.member : {}
  const accountId = json.accountId ?? member.accountId
  return {
    ok: true,
    accountId: typeof accountId === 'string' ? accountId : null,
    handle: typeof member.handle === 'string' ? member.handle : null,
  }
}
type GivenRole = Exclude<DocumentRole, 'owner'>
export const inviteToLiveDoc = (token: string, id: string, handle: string, role?: GivenRole): Promise<Invited> =>
  invite(token, pathOf(id, '/invite'), { handle, role })
export const inviteToLiveDocByEmail = (token: string, id: string, email: string, role?: GivenRole): Promise<Invited> =>
  invite(token, pathOf(id, '/invite-email'), { email, role })
export const setLiveDocMemberRole = async (token: string, id: string, accountId: string, role: GivenRole): Promise<boolean> =>
  isDone(await liveDocRequest('POST', pathOf(id, `/members/${encodeURIComponent(accountId)}/role`), token, { role }))
export const removeLiveDocMember = async (token: string, id: string, accountId: string): Promise<boolean> =>
  isDone(await liveDocRequest('DELETE', pathOf(id, `/members/${encodeURIComponent(accountId)}`), token))

// ── comments ─────────────────────────────────────────────────────────────────
export interface LiveCommentDraft {
  id?: string
  /** JSON text. */
  anchor?: string | null
  parentId?: string
  createdAt?: number
}
export const newCommentId = (): string => `cmt_${crypto.randomUUID().replaceAll('-', '').slice(0, 16)}`

export async function listLiveComments(token: string, id: string): Promise<LiveComment[] | null> {
  const answer = await liveDocRequest('GET', pathOf(id, '/comments'), token)
  return isDone(answer) && Array.isArray(answer.json?.comments) ? (answer.json.comments as LiveComment[]) : null
}
export async function addLiveComment(token: string, id: string, body: string, more: LiveCommentDraft = {}): Promise<LiveComment | null> {
  const answer = await liveDocRequest('POST', pathOf(id, '/comments'), token, { body, ...more })
  const comment = answer.json?.comment
  return isDone(answer) && isObject(comment) ? (comment as unknown as LiveComment) : null
}
export async function updateCommentAnchor(token: string, commentId: string, anchor: string | null) {
  const answer = await liveDocRequest('PATCH', commentPath(commentId, '/anchor'), token, { anchor })
  return { ok: isDone(answer), forbidden: answer.status === 403 }
}
export const resolveLiveComment = async (token: string, commentId: string, resolved: boolean): Promise<boolean> =>
  isDone(await liveDocRequest('POST', commentPath(commentId, '/resolve'), token, { resolved }))
export const deleteLiveComment = async (token: string, commentId: string): Promise<boolean> =>
  isDone(await liveDocRequest('DELETE', commentPath(commentId), token))
