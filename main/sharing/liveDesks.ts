// Desks that can be watched on the web: one record each, and every request about them. No call fails; each answer is one to show.
import type { Answered, LiveDeskRecord, LiveDeskResult } from '../../bridge/families/liveDesk.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { askService } from '../account/serviceRequests.ts'
import { sessionForCore } from '../db/session.ts'
import { sql } from '../db/statements.ts'
import { buildSendableBundle } from './sendableBundle.ts'

const SIGN_IN_TO_PUBLISH = 'Sign in to publish a desk to the web.'
const SIGN_IN_TO_MANAGE = 'Sign in to manage this desk.'
const NOT_PUBLISHED = 'This desk is not published.'
const PAUSED = 'Publishing is paused for this desk.'

// ── records ──────────────────────────────────────────────────────────────────
type Row = Omit<LiveDeskRecord, 'paused'> & { paused: number }
const recordOf = (row: Row): LiveDeskRecord => ({ ...row, paused: row.paused === 1 })
const SELECT = `SELECT desk_id AS deskId, token, revision, last_published_at AS lastPublishedAt, last_error AS lastError, paused,
  created_at AS createdAt FROM zv_live_desks`

export function getLiveDesk(deskId: string): LiveDeskRecord | null {
  const row = sql<[string], Row>(`${SELECT} WHERE desk_id = ?`).get(deskId)
  return row ? recordOf(row) : null
}
export const listLiveDesks = (): LiveDeskRecord[] => sql<[], Row>(`${SELECT} ORDER BY created_at DESC`).all().map(recordOf)

function notePublished(deskId: string, revision: number): void {
  sql('UPDATE zv_live_desks SET revision = ?, last_published_at = ?, last_error = NULL WHERE desk_id = ?').run(revision, Date.now(), deskId)
}
function failed<Result extends { ok: false; error: string }>(deskId: string, result: Result): Result {
  sql('UPDATE zv_live_desks SET last_error = ? WHERE desk_id = ?').run(result.error, deskId)
  return result
}
/** For whoever looks into why a page does not follow its desk. */
export function recordCheck(deskId: string, skip: string | null): void {
  sql(`UPDATE zv_live_desks SET last_check_at = ?, last_skip = ? ${deskId === '*' ? 'WHERE ? IS NOT NULL' : 'WHERE desk_id = ?'}`).run(
    Date.now(),
    skip,
    deskId,
  )
}

// ── requests ─────────────────────────────────────────────────────────────────
interface Reply {
  status: number
  ok: boolean
  json: Record<string, unknown>
}
interface Request {
  method: string
  path: string
  body?: string | Uint8Array
  headers?: Record<string, string>
}
const text = (value: unknown) => (typeof value === 'string' && value.trim() ? value.trim() : null)
const refuse = (error: string) => ({ ok: false as const, error })

async function send(session: string, { method, path, body, headers }: Request): Promise<Reply | { unreachable: string }> {
  const reply = await askService({
    method,
    path,
    headers: { authorization: `Bearer ${session}`, 'content-type': 'application/json', ...headers },
    ...(body === undefined ? {} : { body }),
  })
  if ('unreachable' in reply) return { unreachable: `Could not reach the server: ${reply.unreachable}.` }
  const json = parseJson(new TextDecoder().decode(reply.body))
  return { status: reply.status, ok: reply.status >= 200 && reply.status < 300, json: isObject(json) ? json : {} }
}
const sessionToken = sessionForCore
const addressOf = ({ token }: LiveDeskRecord, ...rest: string[]) =>
  `/shares/desks/${[token, ...rest].map((part) => encodeURIComponent(part)).join('/')}`

export async function createLiveDesk(deskId: string, fromHandle?: string): Promise<LiveDeskResult<{ token: string }>> {
  const session = await sessionToken()
  if (!session) return refuse(SIGN_IN_TO_PUBLISH)
  const reply = await send(session, { method: 'POST', path: '/shares/desks', body: JSON.stringify({ deskId, fromHandle }) })
  if ('unreachable' in reply) return refuse(reply.unreachable)
  const token = text(reply.json.token)
  if (!reply.ok || !token) return refuse(text(reply.json.error) ?? `HTTP ${reply.status}`)
  sql(
    `INSERT INTO zv_live_desks (desk_id, token, created_at) VALUES (?, ?, ?) ON CONFLICT (desk_id) DO UPDATE SET token = excluded.token`,
  ).run(deskId, token, Date.now())
  return { ok: true, token }
}

type Ready = { desk: LiveDeskRecord; session: string }
async function ready(deskId: string, sentence = SIGN_IN_TO_PUBLISH): Promise<Ready | { ok: false; error: string }> {
  const desk = getLiveDesk(deskId)
  if (!desk) return refuse(NOT_PUBLISHED)
  const session = await sessionToken()
  return session ? { desk, session } : refuse(sentence)
}

export async function publishProjection(deskId: string, projection: unknown): Promise<LiveDeskResult<{ revision: number }>> {
  if (getLiveDesk(deskId)?.paused) return refuse(PAUSED)
  const asked = await ready(deskId)
  if ('error' in asked) return failed(deskId, asked)
  const { desk, session } = asked
  const reply = await send(session, {
    method: 'PUT',
    path: addressOf(desk, 'projection'),
    body: JSON.stringify(projection),
    headers: { 'if-match': `"${desk.revision}"` },
  })
  if ('unreachable' in reply) return failed(deskId, refuse(reply.unreachable))
  const { revision, error, details } = reply.json
  if (reply.status === 412) {
    if (typeof revision === 'number') notePublished(deskId, revision)
    return refuse('A newer version was published elsewhere.')
  }
  if (!reply.ok || typeof revision !== 'number') {
    const detail = Array.isArray(details) && details.length ? `: ${String(details[0])}` : ''
    return failed(deskId, refuse((text(error) ?? `HTTP ${reply.status}`) + detail))
  }
  notePublished(deskId, revision)
  return { ok: true, revision }
}

export async function publishLiveBundle(
  deskId: string,
  request?: unknown,
): Promise<Answered<{ bundleUpdatedAt: number }, { unsupported?: true }>> {
  const asked = await ready(deskId)
  if ('error' in asked) return asked
  if (asked.desk.paused) return refuse(PAUSED)
  const built = await buildSendableBundle(deskId, request)
  if (!built.ok) return built
  const reply = await send(asked.session, {
    method: 'PUT',
    path: addressOf(asked.desk, 'bundle'),
    body: JSON.stringify({ bundle: built.json }),
  })
  if ('unreachable' in reply) return refuse(reply.unreachable)
  const { message, error, bundleUpdatedAt } = reply.json
  if (reply.status === 404 && /^Route .* not found$/i.test(text(message) ?? ''))
    return { ok: false, unsupported: true, error: 'This server does not keep live desks yet.' }
  if (!reply.ok) return refuse(text(message) ?? text(error) ?? `HTTP ${reply.status}`)
  return { ok: true, bundleUpdatedAt: typeof bundleUpdatedAt === 'number' ? bundleUpdatedAt : Date.now() }
}

export async function uploadLiveAsset(deskId: string, assetId: string, mime: string, bytes: unknown): Promise<LiveDeskResult> {
  const asked = await ready(deskId)
  if ('error' in asked) return asked
  if (!(bytes instanceof Uint8Array)) return refuse('Upload failed.')
  const reply = await send(asked.session, {
    method: 'PUT',
    path: `${addressOf(asked.desk, 'assets', assetId)}?mime=${encodeURIComponent(mime)}`,
    body: bytes,
    headers: { 'content-type': 'application/octet-stream' },
  })
  if ('unreachable' in reply) return refuse(reply.unreachable)
  return reply.ok ? { ok: true } : refuse(text(reply.json.error) ?? `HTTP ${reply.status}`)
}

export async function setLivePaused(deskId: string, paused: boolean): Promise<LiveDeskResult> {
  const asked = await ready(deskId, SIGN_IN_TO_MANAGE)
  if ('error' in asked) return asked
  const reply = await send(asked.session, { method: 'POST', path: addressOf(asked.desk, 'pause'), body: JSON.stringify({ paused }) })
  if ('unreachable' in reply) return refuse(reply.unreachable)
  if (!reply.ok) return refuse(`HTTP ${reply.status}`)
  sql('UPDATE zv_live_desks SET paused = ? WHERE desk_id = ?').run(paused ? 1 : 0, deskId)
  return { ok: true }
}

export async function stopLiveDesk(deskId: string): Promise<LiveDeskResult> {
  if (!getLiveDesk(deskId)) return { ok: true }
  const asked = await ready(deskId, SIGN_IN_TO_MANAGE)
  if ('error' in asked) return asked
  const reply = await send(asked.session, { method: 'DELETE', path: `/share/${encodeURIComponent(asked.desk.token)}` })
  if ('unreachable' in reply) return refuse(reply.unreachable)
  if (!reply.ok && reply.status !== 404) return refuse(`HTTP ${reply.status}`)
  sql('DELETE FROM zv_live_desks WHERE desk_id = ?').run(deskId)
  return { ok: true }
}
