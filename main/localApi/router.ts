// Every request to the local API: who may ask at all, and which part answers.
import type { IncomingMessage, ServerResponse } from 'node:http'
import { ReadyJson } from '../../bridge/wire.ts'
import { asWorkOfFlows, FLOWS_HEADER } from '../automation/flows/atWork.ts'
import { platform } from '../platform/contract.ts'
import { type Answer, type Asked, refusal } from './answer.ts'
import { workspaceDeps } from './deps/index.ts'
import { dispatchMcpBody, replyJson } from './mcp/dispatch.ts'
import { type Caller, callerMay } from './mcp/types.ts'
import { workspaceServer } from './mcp/workspaceServer.ts'
import { readBody } from './requestBody.ts'
import { answerRest } from './restRoutes.ts'
import { verifyToken } from './tokens.ts'

/** A name that only seems to be this computer comes from a page that was led here. */
const OWN_HOSTS: ReadonlySet<string> = new Set(['', 'localhost', '127.0.0.1', '[::1]', '::1'])

const READ_ONLY = refusal(403, 'This token is read-only.')
const NO_READING = refusal(403, 'This token has no read scope.')

export function sendJson(response: ServerResponse, status: number, body: unknown, isLast = false): void {
  const pieces = body instanceof ReadyJson ? body.pieces : [JSON.stringify(body)]
  const bytes = Buffer.concat(pieces.map((piece) => (typeof piece === 'string' ? Buffer.from(piece) : piece)))
  const headers: Record<string, string | number> = { 'Content-Type': 'application/json', 'Content-Length': bytes.length }
  if (isLast) headers.Connection = 'close'
  response.writeHead(status, headers).end(bytes)
}

function hostName(host: string): string {
  const name = host.startsWith('[') ? host.replace(/\]:\d*$/, ']') : host.replace(/^([^:]*):\d*$/, '$1')
  return name.toLowerCase()
}

/** Null without exactly one header that names a known token. */
function callerOf(request: IncomingMessage): Caller | null {
  // `headers` would give the first of two.
  const given = request.headersDistinct.authorization ?? []
  const [, token] = (given.length === 1 && /^Bearer\s+(.*)$/i.exec(given[0] ?? '')) || []
  const known = token ? verifyToken(token.trim()) : null
  return known && { scopes: known.scopes, client: known.name }
}

export async function handleApiRequest(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { status, body, isLast } = await answerTo(request)
  if (body === undefined) response.writeHead(status).end()
  else sendJson(response, status, body, isLast)
}

async function answerTo(request: IncomingMessage): Promise<Answer> {
  if (request.headers.origin !== undefined) return refusal(403, 'Cross-origin requests are not permitted.')
  if (!OWN_HOSTS.has(hostName(request.headers.host ?? ''))) return refusal(403, 'Only loopback host is permitted.')
  // Read as an address, "//x/mcp" would be "/mcp".
  const [path = '', query = ''] = (request.url ?? '').split('?', 2)
  const method = (request.method ?? 'GET').toUpperCase()
  if (path === '/api/health') return { status: 200, body: { ok: true } }

  const caller = callerOf(request)
  if (!caller) return refusal(401, 'Missing or invalid bearer token.')
  // A flow that asks its own workspace must not start itself again by what it writes.
  return asWorkOfFlows(request.headers[FLOWS_HEADER], () =>
    answerCaller({ method, path, query: new URLSearchParams(query), request, caller }),
  )
}

async function answerCaller(asked: Asked): Promise<Answer> {
  const { method, path, caller } = asked
  const [, flowId] = (method === 'POST' && /^\/webhooks\/([^/]+)$/.exec(path)) || []
  if (flowId) return callerMay('write', caller) ? runWebhook(flowId) : READ_ONLY
  if (path === '/mcp') return answerMcp(asked)
  if (method === 'POST' && !callerMay('write', caller)) return READ_ONLY
  return callerMay('read', caller) ? answerRest(asked) : NO_READING
}

/** Only a flow of the open organisation: in another its desk would land here, and its mail leave from the wrong account. */
async function runWebhook(flowId: string): Promise<Answer> {
  const deps = workspaceDeps
  const flow = deps.getFlow(flowId)
  if (!flow?.enabled || flow.trigger.kind !== 'webhook') return refusal(404, 'No active webhook flow with that id.')
  const { ok } = await deps.runCalledFlow(flow)
  return { status: 200, body: { ok, ran: true } }
}

async function answerMcp({ method, request, caller }: Asked): Promise<Answer> {
  if (method !== 'POST') return refusal(405, 'MCP speaks POST here.')
  if (!callerMay('read', caller)) return NO_READING
  const read = await readBody(request)
  if (!read.ok) {
    const isLarge = read.reason === 'too_large'
    const error = { code: -32700, message: isLarge ? 'Request too large.' : 'Parse error.' }
    return { status: isLarge ? 413 : 400, body: { jsonrpc: '2.0', id: null, error }, isLast: isLarge }
  }
  const reply = await dispatchMcpBody(read.value, workspaceServer(platform().host.version), workspaceDeps, caller)
  return reply === undefined ? { status: 202 } : { status: 200, body: replyJson(reply) }
}
