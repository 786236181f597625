// The account service's live documents, as far as shared folders need them. Without a configured service everything fails.
import { isObject } from '../../../../shared/records/common.ts'
import { accountServiceUrl, askAccountService } from '../../lib/cloud/accountService.ts'
import { cloudEndpoints } from '../../lib/cloud/endpoints.ts'

const pathOf = (liveId: string, rest = '') => `/livedocs/${encodeURIComponent(liveId)}${rest}`
const idOf = (value: unknown): string | null => (isObject(value) && typeof value.id === 'string' && value.id ? value.id : null)

export async function createLiveFolder(token: string, title: string, body: string): Promise<string | null> {
  const answer = await askAccountService(token, '/livedocs', { method: 'POST', body: { docType: 'folder', title, body } }).catch(() => null)
  return isObject(answer) ? (idOf(answer.doc) ?? idOf(answer.document) ?? idOf(answer)) : null
}

export const replaceLiveBody = (token: string, liveId: string, body: string): Promise<boolean> =>
  askAccountService(token, pathOf(liveId), { method: 'PUT', body: { body } }).then(
    () => true,
    () => false,
  )

export const deleteLiveFolder = (token: string, liveId: string): Promise<unknown> =>
  askAccountService(token, pathOf(liveId), { method: 'DELETE' }).catch(() => null)

export interface Upload {
  bytes: Uint8Array
  name: string
  mime: string
  ext: string
}
export async function uploadLiveFolderFile(token: string, liveId: string, { bytes, name, mime, ext }: Upload): Promise<string | null> {
  if (!cloudEndpoints.httpUrl) return null
  const query = new URLSearchParams({ name: name.slice(0, 400), mime: mime || 'application/octet-stream', ext })
  try {
    const response = await fetch(accountServiceUrl(`${pathOf(liveId, '/files')}?${query}`), {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/octet-stream' },
      body: bytes as BodyInit,
    })
    const answer: unknown = response.ok ? await response.json() : null
    return isObject(answer) && answer.ok === true ? idOf(answer.file) : null
  } catch {
    return null
  }
}

export async function downloadLiveFile(token: string, liveId: string, blobId: string): Promise<Uint8Array | null> {
  if (!cloudEndpoints.httpUrl) return null
  try {
    const address = accountServiceUrl(pathOf(liveId, `/files/${encodeURIComponent(blobId)}`))
    const response = await fetch(address, { headers: { authorization: `Bearer ${token}` } })
    return response.ok ? new Uint8Array(await response.arrayBuffer()) : null
  } catch {
    return null
  }
}
