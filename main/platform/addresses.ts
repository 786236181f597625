// The product's own address schemes: answers for the window's page go through its server, those for frames and guests
// through request interception.
import { createReadStream } from 'node:fs'
import { open, stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { pipeline } from 'node:stream'
import { frameDomain, realAddress, standInAddress } from '../../bridge/pageAddress.ts'
import type { Addresses, AddressReply, AddressRequest } from './contract.ts'
import type { Channel } from './pipe.ts'
import type { PageServer } from './server.ts'
import { appOrigin } from './webApp.ts'

type Answer = (request: AddressRequest) => Promise<AddressReply>
type Range = AddressRequest['range']

export interface AddressBook extends Addresses {
  listenOn(server: PageServer): void
  /** What to intercept for a guest session, or for the window's frames. */
  patterns(session: string | null): string[]
  /** Answers a held request; false when it is none of ours. */
  fulfil(channel: Channel, session: string | null, requestId: string, address: string, headers: Record<string, string>): Promise<boolean>
}

/** Stored content must never run as a script of the application, whatever type it was stored with. */
const running = /javascript|ecmascript|wasm|text\/css/i
/** Bodies handed over the pipe are held in memory, so films come in parts of this size. */
const partSize = 4 * 2 ** 20

export function keepAddresses(files: string): AddressBook {
  const answers = new Map<string, Answer>()
  const find = (scheme: string, session: string | null) => answers.get(`${scheme} ${session ?? ''}`)

  function listenOn(server: PageServer) {
    server.route(files, (request, response) => {
      respond(request, response).catch((error) => {
        console.error('[address]', error)
        response.destroy()
      })
    })
  }

  async function respond(request: IncomingMessage, response: ServerResponse) {
    const url = new URL((request.url ?? '').slice(files.length), 'http://x/')
    const [, scheme = '', host = '', ...rest] = url.pathname.split('/')
    const answer = find(scheme, null)
    if (!answer) return response.writeHead(404).end('Not found')
    const range = readRange(request.headers.range)
    const reply = await answer({ scheme, host: decodeURIComponent(host), path: `/${rest.join('/')}`, query: url.searchParams, range })
    const whole = await sizeOf(reply.body)
    const part = reply.status === 200 && range ? within(range, whole, whole) : null
    const headers = lower(reply.headers)
    if (running.test(headers['content-type'] ?? '')) headers['content-type'] = 'text/plain; charset=utf-8'
    response.writeHead(part ? 206 : reply.status, {
      'content-security-policy': 'sandbox',
      ...headers,
      'x-content-type-options': 'nosniff',
      'cross-origin-resource-policy': 'same-origin',
      'accept-ranges': 'bytes',
      'content-length': part ? part[1] - part[0] + 1 : whole,
      ...(part && { 'content-range': `bytes ${part[0]}-${part[1]}/${whole}` }),
    })
    const [start, end] = part ?? [0, whole - 1]
    if (request.method === 'HEAD' || whole === 0) return response.end()
    if (typeof reply.body === 'object' && 'file' in reply.body) {
      return pipeline(createReadStream(reply.body.file, { start, end }), response, () => {})
    }
    return response.end(Buffer.from(reply.body as string).subarray(start, end + 1))
  }

  async function fulfil(channel: Channel, session: string | null, requestId: string, address: string, given: Record<string, string>) {
    const served = `${appOrigin}${files}`
    if (address.startsWith(served)) {
      // Players ask for parts in earnest only where the address is one of the web.
      const [name, host = ''] = address.slice(served.length).split(/[/?#]/)
      const location = standInAddress(`${name}://${decodeURIComponent(host)}`, null)
      await channel.send('Fetch.fulfillRequest', { requestId, responseCode: 307, responseHeaders: [{ name: 'location', value: location }] })
      return true
    }
    const real = realAddress(address)
    const url = new URL(real ?? address)
    const scheme = url.protocol.slice(0, -1)
    const answer = find(scheme, session)
    if (!answer) return false
    const range = readRange(lower(given).range)
    let reply: AddressReply
    try {
      // The host of an own scheme keeps its capitals only in the text.
      const host = real ? decodeURIComponent(/^[^/]+\/\/([^/?#]*)/.exec(real)?.[1] ?? '') : url.host
      reply = await answer({ scheme, host, path: url.pathname || '/', query: url.searchParams, range })
    } catch (error) {
      reply = { status: 500, headers: { 'content-type': 'text/plain' }, body: String(error) }
    }
    const whole = await sizeOf(reply.body)
    const part = reply.status === 200 && range ? within(range, whole, partSize) : null
    const body = await readPart(reply.body, part ?? [0, whole - 1])
    const headers: Record<string, string> = {
      'cross-origin-resource-policy': 'cross-origin',
      'cross-origin-embedder-policy': 'require-corp',
      'accept-ranges': 'bytes',
      ...lower(reply.headers),
      ...(part && { 'content-range': `bytes ${part[0]}-${part[1]}/${whole}` }),
    }
    await channel.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: part ? 206 : reply.status,
      responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
      body: body.toString('base64'),
    })
    return true
  }

  return {
    listenOn,
    fulfil,
    serve: (scheme, where, answer) => void answers.set(`${scheme} ${where === 'windows' ? '' : where.name}`, answer),
    forPage: (address) => standInAddress(address, files),
    patterns: (session) =>
      [...answers.keys()].flatMap((key) => {
        const [scheme, of] = key.split(' ')
        if (of !== (session ?? '')) return []
        return /^https?$/.test(scheme ?? '') ? [`${scheme}://*`] : [`https://*.${scheme}.${frameDomain}/*`]
      }),
  }
}

function lower(headers: Readonly<Record<string, string>>): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]))
}

/** Several ranges at once are answered with the whole, as the standard allows. */
function readRange(header: string | undefined): Range {
  const found = /^bytes=(\d+)-(\d*)$/.exec(header ?? '')
  return found ? [Number(found[1]), found[2] ? Number(found[2]) : null] : null
}

function within([start, end]: NonNullable<Range>, whole: number, most: number): [number, number] | null {
  return start < whole ? [start, Math.min(end ?? whole - 1, whole - 1, start + most - 1)] : null
}

async function sizeOf(body: AddressReply['body']): Promise<number> {
  if (typeof body === 'string') return Buffer.byteLength(body)
  return 'file' in body ? (await stat(body.file)).size : body.length
}

async function readPart(body: AddressReply['body'], [start, end]: [number, number]): Promise<Buffer> {
  if (typeof body === 'string' || !('file' in body)) return Buffer.from(body as string).subarray(start, end + 1)
  const file = await open(body.file)
  try {
    const part = Buffer.alloc(Math.max(0, end - start + 1))
    const { bytesRead } = await file.read(part, 0, part.length, start)
    return part.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}
