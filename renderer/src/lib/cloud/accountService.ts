// Requests to the account service. Without a configured address every one fails, and the callers keep what they know.
import { isObject } from '../../../../shared/records/common.ts'
import { cloudEndpoints } from './endpoints.ts'

export const accountServiceUrl = (path: string) => `${cloudEndpoints.httpUrl.replace(/\/+$/, '')}${path}`

export async function askAccountService(token: string, path: string, request: { method?: string; body?: unknown } = {}): Promise<unknown> {
  if (!cloudEndpoints.httpUrl) throw new Error('No account service is configured.')
  const { method = 'GET', body } = request
  const response = await fetch(accountServiceUrl(path), {
    method,
    headers: { authorization: `Bearer ${token}`, ...(body === undefined ? {} : { 'content-type': 'application/json' }) },
    ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    signal: AbortSignal.timeout(15_000),
  })
  const answer: unknown = await response.json().catch(() => null)
  if (response.ok && !(isObject(answer) && answer.ok === false)) return answer
  const said = isObject(answer) ? (answer.error ?? answer.message) : null
  throw new Error(typeof said === 'string' ? said : `The account service answered ${response.status}.`)
}

export async function readAccountPreference(token: string, key: string): Promise<unknown> {
  const answer = await askAccountService(token, `/account/preferences/${encodeURIComponent(key)}`)
  return isObject(answer) && 'value' in answer ? answer.value : null
}

export async function writeAccountPreference(token: string, key: string, value: unknown): Promise<void> {
  await askAccountService(token, `/account/preferences/${encodeURIComponent(key)}`, { method: 'PUT', body: { value } })
}

export interface ListedOrganisation {
  id: string
  name: string
  personal?: boolean
}

export async function listOrganisations(token: string): Promise<ListedOrganisation[]> {
  const answer = await askAccountService(token, '/orgs')
  const list = Array.isArray(answer) ? answer : isObject(answer) ? answer.orgs : null
  if (!Array.isArray(list)) throw new Error('The account service gave no list of organisations.')
  return list.filter((org): org is ListedOrganisation => isObject(org) && typeof org.id === 'string' && typeof org.name === 'string')
}
