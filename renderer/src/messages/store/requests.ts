// What the chat asks of the account service. No request fails: a refusal comes back with a sentence.
import { isObject } from '../../../../shared/records/common.ts'
import type { AttachmentKind, ChatCalls, MessageAttachment } from '../../../../shared/service/messages.ts'
import { accountFetch, accountServiceUrl, cloudRequest, errorTextOf } from '../../lib/cloud/accountService.ts'
import { openAddress } from '../../lib/services/openAddress.ts'

export type ChatAnswer<Result> =
  | { ok: true; result: Result }
  /** `isRefused`: the service has said no, and would do so again. */
  | { ok: false; error: string; isRefused: boolean }

const TRY_LATER = new Set([0, 401, 408, 425, 429])

export async function askChat<Name extends keyof ChatCalls>(
  token: string,
  name: Name,
  given: ChatCalls[Name][0],
): Promise<ChatAnswer<ChatCalls[Name][1]>> {
  const { ok, status, json } = await cloudRequest('POST', `/chat/${name}`, token, given)
  if (ok && json?.ok === true) return { ok: true, result: json.result as ChatCalls[Name][1] }
  const error = errorTextOf(json) ?? (status ? `The server refused this (${status}).` : 'The server could not be reached.')
  return { ok: false, error, isRefused: !TRY_LATER.has(status) && status < 500 }
}

/** The result, or null. */
export async function chatResult<Name extends keyof ChatCalls>(token: string, name: Name, given: ChatCalls[Name][0]) {
  const answer = await askChat(token, name, given)
  return answer.ok ? answer.result : null
}

const attachmentPath = (conversationId: string, attachmentId = '') =>
  `/conversations/${encodeURIComponent(conversationId)}/attachments${attachmentId && `/${encodeURIComponent(attachmentId)}`}`

export interface NewAttachment {
  kind: AttachmentKind
  name: string
  mime: string
  /** With its dot; empty without one. */
  ext: string
  bytes: Uint8Array
}
/** Slower lines than this give up on large files. */
const LEAST_BYTES_A_MS = 20
const ANSWER_WAIT_MS = 30_000

export async function uploadChatAttachment(
  token: string,
  conversationId: string,
  { kind, name, mime, ext, bytes }: NewAttachment,
): Promise<Partial<MessageAttachment> | null> {
  try {
    const response = await accountFetch(`${attachmentPath(conversationId)}?${new URLSearchParams({ kind, name, mime, ext })}`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/octet-stream' },
      body: bytes as Uint8Array<ArrayBuffer>,
      signal: AbortSignal.timeout(ANSWER_WAIT_MS + bytes.length / LEAST_BYTES_A_MS),
    })
    const json: unknown = await response.json()
    return response.ok && isObject(json) && json.ok === true && isObject(json.attachment) ? json.attachment : null
  } catch {
    return null
  }
}

export async function loadAttachment(token: string, conversationId: string, attachmentId: string): Promise<Blob | null> {
  try {
    const response = await accountFetch(attachmentPath(conversationId, attachmentId), { headers: { authorization: `Bearer ${token}` } })
    return response.ok ? await response.blob() : null
  } catch {
    return null
  }
}

/** In the system's browser, by an address that holds for a minute and tells no session. */
export async function openAttachment(token: string, conversationId: string, attachmentId: string): Promise<boolean> {
  const path = await chatResult(token, 'attachmentAddress', { conversationId, attachmentId })
  if (path) await openAddress(accountServiceUrl(path))
  return path !== null
}
