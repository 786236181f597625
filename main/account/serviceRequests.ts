// Requests to the account service, sent for the page or for the core itself.
import type { ServiceReply, ServiceRequest, ServiceUnreachable, StoredBytes } from '../../bridge/families/accountService.ts'
import { isObject } from '../../shared/records/common.ts'
import { readFileBytesForSync } from '../db/files.ts'
import { type Taken, takeFileBytes } from '../sync/fileVersions.ts'
import { readTimes } from '../sync/rows.ts'
import { addressOnService } from './serviceAddress.ts'

const ANSWER_WAIT_MS = 30_000
/** Slower lines than this give up on large files. */
const LEAST_BYTES_A_MS = 20

const REASONS: Readonly<Record<string, string>> = {
  ECONNREFUSED: 'nothing answers at its address',
  ENOTFOUND: 'its name is not known',
  EAI_AGAIN: 'there is no connection',
  ENETUNREACH: 'there is no connection',
  EHOSTUNREACH: 'there is no connection',
  ECONNRESET: 'the connection broke off',
  UND_ERR_SOCKET: 'the connection broke off',
  UND_ERR_CONNECT_TIMEOUT: 'it did not answer in time',
}

function reasonOf(error: unknown): string {
  if (error instanceof Error && error.name === 'TimeoutError') return 'it did not answer in time'
  const cause = error instanceof Error && isObject(error.cause) ? error.cause : {}
  const code = String(cause.code ?? '')
  if (/CERT|SSL|TLS|SELF_SIGNED/.test(code)) return 'its certificate is not valid'
  return REASONS[code] ?? 'the connection failed'
}

export async function askService({ method, path, headers, body }: ServiceRequest): Promise<ServiceReply | ServiceUnreachable> {
  const address = addressOnService(path)
  if (!address) return { unreachable: 'no account service is set in Settings › Account' }
  const wait = ANSWER_WAIT_MS + Math.ceil((body?.length ?? 0) / LEAST_BYTES_A_MS)
  try {
    const response = await fetch(address, {
      method,
      headers,
      ...(body === undefined ? {} : { body: body as string | Uint8Array<ArrayBuffer> }),
      // A password must not be sent on to wherever an answer points.
      redirect: 'error',
      signal: AbortSignal.timeout(wait),
    })
    const bytes = new Uint8Array(await response.arrayBuffer())
    return { status: response.status, headers: Object.fromEntries(response.headers), body: bytes }
  } catch (error) {
    return { unreachable: reasonOf(error) }
  }
}

/** For what the core itself asks; null without an answer in JSON. */
export async function askServiceJson(method: string, path: string, body: unknown, token?: string) {
  const headers: Record<string, string> = { 'content-type': 'application/json' }
  if (token) headers.authorization = `Bearer ${token}`
  const reply = await askService({ method, path, headers, ...(body === undefined ? {} : { body: JSON.stringify(body) }) })
  if ('unreachable' in reply) return { ok: false, status: 0, json: null }
  const json = readJson(reply.body)
  return { ok: reply.status >= 200 && reply.status < 300, status: reply.status, json }
}

function readJson(bytes: Uint8Array): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(new TextDecoder().decode(bytes))
    return isObject(value) ? value : null
  } catch {
    return null
  }
}

export async function sendFile(fileId: string, path: string, headers: Record<string, string>): Promise<number> {
  const file = await readFileBytesForSync(fileId)
  if (!file) return 404
  const savedAt = readTimes('file', fileId).byte_marks ?? 0
  const query = new URLSearchParams({ ext: file.ext, mime: file.mimeType || 'application/octet-stream', savedAt: String(savedAt) })
  const sent = { ...headers, 'content-type': 'application/octet-stream' }
  const reply = await askService({ method: 'PUT', path: `${path}?${query}`, headers: sent, body: file.bytes })
  return 'unreachable' in reply ? 0 : reply.status
}

export async function storeFile(fileId: string, path: string, headers: Record<string, string>): Promise<StoredBytes> {
  const reply = await askService({ method: 'GET', path, headers })
  if ('unreachable' in reply) return { status: 0 }
  if (reply.status !== 200) return { status: reply.status }
  const { isDone, other }: Taken = await takeFileBytes(fileId, reply.body).catch((error) => {
    console.error(`[files] the bytes of ${fileId} could not take their place:`, error)
    return { isDone: false }
  })
  return { status: isDone ? 200 : 404, other }
}
