// Requests to the account service. Without an address every one fails, and the callers keep what they know.
import { isObject } from '../../../../shared/records/common.ts'
import { isKeptLocal } from '../services/keepLocal.ts'
import { cloudEndpoints } from './endpoints.ts'

export const accountServiceUrl = (path: string) => `${cloudEndpoints.httpUrl.replace(/\/+$/, '')}${path}`

const ANSWER_WAIT_MS = 30_000
/** Slower lines than this give up on large bodies. */
const LEAST_LETTERS_A_MS = 20

/** Answers like `fetch`, for a path of the service. The session, where there is one, goes along as `authorization`. */
export function accountFetch(path: string, options: RequestInit = {}): Promise<Response> {
  if (!cloudEndpoints.httpUrl) return Promise.reject(new TypeError('no account service is set in Settings › Account'))
  return fetch(accountServiceUrl(path), { signal: AbortSignal.timeout(ANSWER_WAIT_MS), ...options })
}

export interface CloudAnswer {
  ok: boolean
  /** 0: the request did not reach the service, `reason` says why. */
  status: number
  json: Record<string, unknown> | null
  reason?: string
}

/** Never fails. */
export async function cloudRequest(
  method: string,
  path: string,
  token?: string | null,
  body?: unknown,
  headers: Record<string, string> = {},
): Promise<CloudAnswer> {
  try {
    const sent = body === undefined ? undefined : JSON.stringify(body)
    const response = await accountFetch(path, {
      method,
      headers: {
        ...(token ? { authorization: `Bearer ${token}` } : {}),
        ...(sent === undefined ? {} : { 'content-type': 'application/json' }),
        ...headers,
      },
      ...(sent === undefined ? {} : { body: sent }),
      signal: AbortSignal.timeout(ANSWER_WAIT_MS + Math.ceil((sent?.length ?? 0) / LEAST_LETTERS_A_MS)),
    })
    const json: unknown = await response.json().catch(() => null)
    return { ok: response.ok, status: response.status, json: isObject(json) ? json : null }
  } catch (error) {
    return { ok: false, status: 0, json: null, reason: error instanceof Error ? error.message : String(error) }
  }
}

const sentence = (value: unknown): string | null => (typeof value === 'string' && value.trim() ? value : null)

/** The service's own sentence. */
export function errorTextOf(answer: unknown): string | null {
  if (!isObject(answer)) return null
  const message = sentence(answer.message)
  if ('statusCode' in answer && message) return message
  return sentence(answer.error) ?? message
}

/** The answer, or an error with the service's sentence. */
export async function askAccountService(token: string, path: string, request: { method?: string; body?: unknown } = {}): Promise<unknown> {
  const { method = 'GET', body } = request
  const response = await accountFetch(path, {
    method,
    headers: { authorization: `Bearer ${token}`, ...(body === undefined ? {} : { 'content-type': 'application/json' }) },
    ...(body === undefined ? {} : { body: JSON.stringify(body) }),
  })
  const answer: unknown = await response.json().catch(() => null)
  if (response.ok && !(isObject(answer) && answer.ok === false)) return answer
  throw new Error(errorTextOf(answer) ?? `The account service answered ${response.status}.`)
}

/** Preferences belong to the person's own workspace: while that stays on this computer, so do they. */
function demandSyncing(): void {
  if (isKeptLocal()) throw new Error('This computer keeps its preferences to itself.')
}

export async function readAccountPreference(token: string, key: string): Promise<unknown> {
  demandSyncing()
  const answer = await askAccountService(token, `/account/preferences/${encodeURIComponent(key)}`)
  return isObject(answer) && 'value' in answer ? answer.value : null
}

export async function writeAccountPreference(token: string, key: string, value: unknown): Promise<void> {
  demandSyncing()
  await askAccountService(token, `/account/preferences/${encodeURIComponent(key)}`, { method: 'PUT', body: { value } })
}

export interface ListedOrganisation {
  id: string
  name: string
  personal?: boolean
  role?: string
  memberCount?: number
  domain?: string | null
}

export async function listOrganisations(token: string): Promise<ListedOrganisation[]> {
  const answer = await askAccountService(token, '/orgs')
  const list = Array.isArray(answer) ? answer : isObject(answer) ? answer.orgs : null
  if (!Array.isArray(list)) throw new Error('The account service gave no list of organisations.')
  return list.filter((org): org is ListedOrganisation => isObject(org) && typeof org.id === 'string' && typeof org.name === 'string')
}
