// The requests about links to the account service. Those that fail do so with a whole sentence.
import { isObject } from '../../../../shared/records/common.ts'
import type { ShareRecipient, ShareRecord } from '../../../../shared/service/sharing.ts'
import { accountFetch, accountServiceUrl, type CloudAnswer, cloudRequest, errorTextOf } from '../../lib/cloud/accountService.ts'
import { cloudEndpoints } from '../../lib/cloud/endpoints.ts'

const UPLOAD_WAIT_MS = 5 * 60_000
const unreachable = ({ reason }: CloudAnswer) => new Error(`The share service could not be reached: ${reason ?? 'the connection failed'}.`)
const detail = ({ json, status }: CloudAnswer) => errorTextOf(json) ?? `no reason given (${status})`

/** The service, or this computer, has said why; trying again would not help. */
export class Refused extends Error {}

export class ShareServiceClient {
  async mint(record: ShareRecord, session: string | null): Promise<string> {
    const answer = await cloudRequest('POST', '/share', session, { ...record, makerKey: makerKey() })
    if (!answer.status) throw unreachable(answer)
    if (!answer.ok) throw new Refused(errorTextOf(answer.json) ?? `The service refused the link (${answer.status}).`)
    const viewerUrl = answer.json?.viewerUrl
    if (typeof viewerUrl !== 'string' || !viewerUrl) throw new Error('Share service returned no viewerUrl.')
    return viewerUrl
  }

  /** What a link holds that somebody sent. It is a stranger's: nothing of it is checked yet. */
  async lookup(token: string): Promise<Record<string, unknown>> {
    const answer = await cloudRequest('GET', `/share/${encodeURIComponent(token)}`)
    if (!answer.status) throw unreachable(answer)
    if (answer.status === 404) throw new Error('Share not found, expired, or revoked.')
    if (!answer.ok) throw new Error(`Share service error (${answer.status}).`)
    const record = isObject(answer.json?.record) ? answer.json.record : answer.json
    if (!record?.snapshot)
      throw new Error('This share could not be read. It may be from an incompatible version, or the link may have expired.')
    return record
  }

  async invite(token: string, email: string, session: string): Promise<{ recipient: ShareRecipient; emailDelivered: boolean }> {
    const answer = await cloudRequest('POST', '/share/invite', session, { token, email })
    const { json } = answer
    if (!answer.status) throw unreachable(answer)
    if (!answer.ok || json?.ok !== true || !isObject(json.recipient))
      throw new Error(errorTextOf(json) ?? `Invite failed (${answer.status}).`)
    return { recipient: json.recipient as unknown as ShareRecipient, emailDelivered: json.emailDelivered === true }
  }

  /** Null when the service did not say. */
  async recipients(tokens: readonly string[], session: string): Promise<Record<string, ShareRecipient[]> | null> {
    if (!tokens.length) return {}
    const { ok, json } = await cloudRequest('GET', `/share/recipients?tokens=${encodeURIComponent(tokens.join())}`, session)
    return ok && json?.ok === true && isObject(json.byToken) ? (json.byToken as Record<string, ShareRecipient[]>) : null
  }

  async uploadFileBlob(token: string, { bytes, mimeType, ext }: FileBlob, session: string): Promise<boolean> {
    const query = `mime=${encodeURIComponent(mimeType || 'application/octet-stream')}&ext=${encodeURIComponent(ext)}`
    try {
      const response = await accountFetch(`/share/${encodeURIComponent(token)}/blob?${query}`, {
        method: 'PUT',
        headers: { authorization: `Bearer ${session}`, 'content-type': 'application/octet-stream' },
        body: bytes as Uint8Array<ArrayBuffer>,
        signal: AbortSignal.timeout(UPLOAD_WAIT_MS),
      })
      return response.ok
    } catch {
      return false
    }
  }

  /** Session and key go along: everybody who reads a link knows its token. */
  async revoke(token: string, session: string | null): Promise<void> {
    const answer = await cloudRequest('DELETE', `/share/${encodeURIComponent(token)}`, session, { makerKey: makerKey() })
    if (!answer.status) throw unreachable(answer)
    if (!answer.ok && answer.status !== 404) throw new Error(`Share service rejected revoke (${answer.status}): ${detail(answer)}`)
  }
}
export interface FileBlob {
  bytes: Uint8Array
  mimeType: string
  ext: string
}

const client = new ShareServiceClient()
/** Null while no account service is set. */
export const shareClient = (): ShareServiceClient | null => (cloudEndpoints.httpUrl ? client : null)

/** Where a browser opens it. */
export const publicAddress = (kind: 'share' | 'use' | 'live', token: string): string =>
  accountServiceUrl(`/${kind}/${encodeURIComponent(token)}`)

/** Of this computer: shows that a link made without an account was made here. */
function makerKey(): string {
  const key = localStorage.getItem(MAKER_KEY) ?? newShareToken()
  localStorage.setItem(MAKER_KEY, key)
  return key
}
const MAKER_KEY = 'sharing.makerKey'

const TOKEN_BYTES = 24
export function newShareToken(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(TOKEN_BYTES))
  return btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
}
