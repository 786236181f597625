// One road for all requests: find the route, ask who it is, read the body, ask whether they may, run, answer.
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { Accounts } from './accounts.ts'
import type { Query } from './database.ts'
import { type Fields, type Read, readFields } from './input.ts'
import { type Action, demand, Refusal, type Thing } from './rights.ts'

export interface Asked<Body = unknown> {
  account: string
  /** The active organisation of the window. */
  org: string
  params: Record<string, string>
  search: URLSearchParams
  body: Body
  /** For bytes: a route without `takes` reads them itself. */
  request: IncomingMessage
}
interface Declared<F extends Fields> {
  takes?: F
  /** Not optional: a route that forgot it does not compile. "nobody" is for those without a session. */
  needs: 'nobody' | [Action, Thing, (asked: Asked<Read<F>>) => string]
  /** Text is JSON already. */
  run(asked: Asked<Read<F>>): Promise<object | string>
}
export type Route = Declared<Fields>
export const route = <F extends Fields>(declared: Declared<F>) => declared as unknown as Route

/** An answer that is no success and still carries something. */
export class Answer extends Refusal {
  readonly json: string
  constructor(status: number, json: string) {
    super(status, '')
    this.json = json
  }
}
const MOST = 16 * 2 ** 20

export function serveRoutes(routes: Record<string, Route>, accounts: Accounts, query: Query) {
  const find = routerOf(routes)
  async function answer(request: IncomingMessage): Promise<string> {
    const [path = '/', search] = (request.url ?? '/').split('?')
    const found = find(request.method ?? '', path)
    if (!found) throw new Refusal(404, `Route ${request.method} ${path} not found`)
    const { takes, needs, run } = found.route
    const account = needs === 'nobody' ? '' : await accounts.whose(request.headers.authorization?.replace(/^Bearer /, ''))
    const body = takes ? readFields(takes, await readBody(request)) : {}
    const asked = {
      account,
      org: String(request.headers['x-ombri-org'] ?? ''),
      params: found.params,
      search: new URLSearchParams(search),
      body,
      request,
    }
    if (needs !== 'nobody') await demand(query, account, needs[0], needs[1], needs[2](asked))
    const result = await run(asked)
    return typeof result === 'string' ? result : JSON.stringify(result)
  }
  return createServer((request, response) => {
    answer(request).then(
      (json) => send(response, 200, json),
      (error: unknown) => {
        if (error instanceof Answer) return send(response, error.status, error.json)
        const refusal = error instanceof Refusal ? error : new Refusal(500, 'Something went wrong. Try again in a moment.')
        if (refusal.status === 500) console.error('[service]', error)
        send(response, refusal.status, JSON.stringify({ ok: false, error: refusal.message, message: refusal.message }))
      },
    )
  })
}

function send(response: ServerResponse, status: number, json: string) {
  response.writeHead(status, { 'content-type': 'application/json', 'content-length': Buffer.byteLength(json) }).end(json)
}

async function readBody(request: IncomingMessage): Promise<Record<string, unknown>> {
  const parts: Buffer[] = []
  let size = 0
  for await (const part of request) {
    size += part.length
    if (size > MOST) throw new Refusal(413, 'This is too large.')
    parts.push(part)
  }
  if (!size) return {}
  try {
    const body: unknown = JSON.parse(Buffer.concat(parts).toString())
    if (typeof body === 'object' && body && !Array.isArray(body)) return body as Record<string, unknown>
  } catch {}
  throw new Refusal(400, 'The request cannot be read.')
}

function routerOf(routes: Record<string, Route>) {
  const bySize = new Map<string, { parts: string[]; route: Route }[]>()
  for (const [name, route] of Object.entries(routes)) {
    const [method, path = ''] = name.split(' ')
    const parts = path.split('/')
    const key = `${method} ${parts.length}`
    bySize.set(key, [...(bySize.get(key) ?? []), { parts, route }])
  }
  return (method: string, path: string) => {
    const asked = path.split('/')
    const found = bySize
      .get(`${method} ${asked.length}`)
      ?.find(({ parts }) => parts.every((part, at) => part[0] === ':' || part === asked[at]))
    return (
      found && {
        route: found.route,
        params: Object.fromEntries(found.parts.flatMap((part, at) => (part[0] === ':' ? [[part.slice(1), decode(asked[at])]] : []))),
      }
    )
  }
}
function decode(part = '') {
  try {
    return decodeURIComponent(part)
  } catch {
    throw new Refusal(400, 'This address cannot be read.')
  }
}
