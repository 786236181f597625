// One road for all requests: find the route, ask who it is, read the body, ask whether they may, run, answer.
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import type { Socket } from 'node:net'
import { pipeline } from 'node:stream'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import type { Service } from './context.ts'
import { type Fields, type Readers, readFields } from './input.ts'
import { jsonReply, Reply } from './reply.ts'
import { type Action, demand, Refusal, type Thing } from './rights.ts'

export interface Asked<Body = unknown> {
  /** Empty for a visitor without a session. */
  account: string
  /** The sign-in, as its hash. */
  session: string
  /** The active organisation of the window. */
  org: string
  params: Record<string, string>
  search: URLSearchParams
  body: Body
  /** Who asks, for counting guesses. */
  address: string
  /** For bytes: a route without `takes` reads them itself. */
  request: IncomingMessage
}
interface Declared<Body> {
  takes?: Readers<Body>
  /** Not optional: a route that forgot it does not compile. "nobody" is for those without a session, "self" for any account. */
  needs: 'nobody' | 'self' | [Action, Thing, (asked: Asked<NoInfer<Body>>) => string | Promise<string>]
  /** Also for those without a session, as far as the right goes without one. */
  visitors?: true
  /** Where less than 16 MB are taken. */
  most?: { bytes: number; sentence: string }
  /** Text is JSON already. */
  run(asked: Asked<NoInfer<Body>>): Promise<object | string | Reply>
}
export type Route = Omit<Declared<Record<string, unknown>>, 'takes'> & { takes?: Fields }
export type Routes = Record<string, Route>
export const route = <Body>(declared: Declared<Body>) => declared as unknown as Route

const GONE = new Set(['ECONNRESET', 'ERR_STREAM_PREMATURE_CLOSE'])
const MOST = { bytes: 16 * 2 ** 20, sentence: 'This is too large.' }
/** The first sync of a device sends rows by the thousand; the database's pace holds them back. */
const isRow = (path: string) => path.startsWith('/workspace/')

export function serveRoutes(
  routes: Routes,
  service: Service,
  whose: (token: string) => Promise<{ account: string; session: string } | null>,
) {
  const { limits, query, settings } = service
  const find = routerOf(routes)

  async function answer(request: IncomingMessage): Promise<object | string> {
    const [path = '/', search] = (request.url ?? '/').split('?')
    const found = find(request.method ?? '', path)
    if (!found) throw new Refusal(404, `Route ${path} not found`)
    const { takes, needs, visitors, most = MOST, run } = found.route
    const token = /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1]
    const who = token && (needs !== 'nobody' || visitors) ? await whose(token) : null
    if (!who && needs !== 'nobody' && !visitors) throw new Refusal(401, 'Sign in again.')
    const address = networkOf((settings.trustProxy && lastOf(request.headers['x-forwarded-for'])) || (request.socket.remoteAddress ?? ''))
    if (!isRow(path)) limits.request(who?.account ?? address)
    const body = takes ? readFields(takes, await readBody(request, most)) : {}
    const asked = {
      account: who?.account ?? '',
      session: who?.session ?? '',
      org: String(request.headers['x-ombri-org'] ?? ''),
      params: found.params,
      search: new URLSearchParams(search),
      body,
      address,
      request,
    }
    if (Array.isArray(needs)) await demand(query, asked.account, needs[0], needs[1], await needs[2](asked))
    return run(asked)
  }
  const take = (request: IncomingMessage, response: ServerResponse) => {
    answer(request).then(
      (result) => {
        if (result instanceof Reply) send(request, response, result)
        else send(request, response, jsonReply(200, typeof result === 'string' ? result : JSON.stringify(result)))
      },
      (error: unknown) => {
        // Whoever went away in the middle of a request hears no answer, and it is no fault of ours.
        if (GONE.has(String((error as NodeJS.ErrnoException | null)?.code)) && !request.complete) response.destroy()
        else send(request, response, refusalOf(error))
      },
    )
  }
  const server = settings.tls ? createSecureServer(settings.tls, take) : createServer(take)
  // A file of 50 MB over a slow line.
  server.requestTimeout = 20 * 60_000
  // Longer than callers keep theirs: one that closes just as it is used again costs them an answer.
  server.keepAliveTimeout = 65_000
  return server
}

/** Of the disk, and of PostgreSQL when its own disk is full. */
const FULL = new Set(['ENOSPC', 'EDQUOT', '53100'])
function refusalOf(error: unknown): Reply {
  const isFull = FULL.has(String((error as { code?: unknown } | null)?.code))
  const fault = isFull
    ? new Refusal(507, 'The service has no room left. Whoever runs it has to make some.')
    : new Refusal(500, 'Something went wrong. Try again in a moment.')
  const refusal = error instanceof Refusal ? error : fault
  if (refusal === fault) console.error('[service]', error)
  return jsonReply(refusal.status, JSON.stringify({ ok: false, error: refusal.message, message: refusal.message, ...refusal.more }))
}

function send(request: IncomingMessage, response: ServerResponse, reply: Reply) {
  const { status, headers, body } = reply
  // Who goes on sending although we have answered is cut off, or it would send for ever.
  if (!request.complete) {
    response.setHeader('connection', 'close')
    // Null where the handler has given up the line itself.
    const socket: Socket | null = request.socket
    request.resume()
    setTimeout(() => socket?.destroy(), 2000).unref()
  }
  const always = { 'x-content-type-options': 'nosniff', 'referrer-policy': 'no-referrer', 'cache-control': 'no-store' }
  if (typeof body === 'string' || Buffer.isBuffer(body)) {
    const whole = (bytes: string | Buffer, more: Record<string, string> = {}) => {
      response.writeHead(status, { ...always, 'content-length': String(Buffer.byteLength(bytes)), ...headers, ...more })
      if (request.complete || request.destroyed) return void response.end(bytes)
      // The end closes the line, and whoever is still sending would find it broken instead of the answer.
      response.write(bytes)
      request.once('close', () => response.end()).once('end', () => response.end())
    }
    if (!isWorthPacking(request, headers, body)) whole(body)
    else
      packedOf(reply, body).then(
        (packed) => whole(packed, { 'content-encoding': 'gzip', vary: 'accept-encoding' }),
        () => whole(body),
      )
  } else {
    response.writeHead(status, { ...always, ...headers })
    pipeline(body, response, () => {})
  }
}
const pack = promisify(gzip)
/** One answer may go to many who ask at the same moment. */
const packed = new WeakMap<Reply, Promise<Buffer>>()
function packedOf(reply: Reply, body: string | Buffer): Promise<Buffer> {
  const made = packed.get(reply) ?? pack(body, { level: levelFor(reply.headers) })
  packed.set(reply, made)
  return made
}

/** Pages and pulls reach slow lines in a tenth of the time. Short answers, where sessions are given out, stay as they are. */
const LEAST_PACKED = 4096
/** A first pull has thousands of rows, and packing them well would take longer than reading them. */
const levelFor = (headers: Record<string, string>) => (headers['content-type']?.startsWith('application/json') ? 1 : 6)
const isWorthPacking = (request: IncomingMessage, headers: Record<string, string>, body: string | Buffer) =>
  request.method === 'GET' &&
  body.length >= LEAST_PACKED &&
  /^(?:text\/html|application\/json)/.test(headers['content-type'] ?? '') &&
  /\bgzip\b/.test(String(request.headers['accept-encoding'] ?? ''))

/** Of the newer kind each household has more addresses than anybody could count guesses for: its network stands for all of them. */
export function networkOf(address: string): string {
  if (!address.includes(':') || address.includes('.')) return address
  const [head = '', tail] = address.split('::')
  const first = head ? head.split(':') : []
  const last = tail ? tail.split(':') : []
  const zeros = tail === undefined ? [] : Array.from({ length: 8 - first.length - last.length }, () => '0')
  return [...first, ...zeros, ...last].slice(0, 4).join(':')
}
const lastOf = (header: string | string[] | undefined) =>
  String(header ?? '')
    .split(',')
    .at(-1)
    ?.trim() ?? ''

async function readBody(request: IncomingMessage, most: { bytes: number; sentence: string }): Promise<Record<string, unknown>> {
  const parts: Buffer[] = []
  let size = 0
  if (Number(request.headers['content-length']) > most.bytes) throw new Refusal(413, most.sentence)
  // Not by `for await`, which destroys the request as it leaves: the answer would never arrive.
  await new Promise<void>((done, failed) => {
    request.on('data', (part: Buffer) => {
      size += part.length
      if (size > most.bytes) failed(new Refusal(413, most.sentence))
      else parts.push(part)
    })
    request.on('end', done)
    request.on('error', failed)
  })
  if (!size) return {}
  try {
    const body: unknown = JSON.parse(Buffer.concat(parts).toString())
    if (typeof body === 'object' && body && !Array.isArray(body)) return body as Record<string, unknown>
  } catch {}
  throw new Refusal(400, 'The request cannot be read.')
}

function routerOf(routes: Routes) {
  const bySize = new Map<string, { parts: string[]; route: Route }[]>()
  for (const [name, route] of Object.entries(routes)) {
    const [method, path = ''] = name.split(' ')
    const parts = path.split('/')
    const key = `${method} ${parts.length}`
    bySize.set(key, [...(bySize.get(key) ?? []), { parts, route }])
  }
  // "/share/recipients" before "/share/:token".
  for (const list of bySize.values()) list.sort((one, other) => namesIn(other.parts) - namesIn(one.parts))
  return (method: string, path: string) => {
    const asked = path.split('/')
    const found = bySize
      .get(`${method} ${asked.length}`)
      ?.find(({ parts }) => parts.every((part, at) => (part[0] === ':' ? asked[at] : part === asked[at])))
    return (
      found && {
        route: found.route,
        params: Object.fromEntries(found.parts.flatMap((part, at) => (part[0] === ':' ? [[part.slice(1), decode(asked[at])]] : []))),
      }
    )
  }
}
const namesIn = (parts: string[]) => parts.filter((part) => part[0] !== ':').length
function decode(part = '') {
  try {
    const text = decodeURIComponent(part)
    if (text.length <= 400 && !text.includes('\0')) return text
  } catch {}
  throw new Refusal(400, 'This address cannot be read.')
}
