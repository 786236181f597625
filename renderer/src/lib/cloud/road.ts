// Requests to the account service as the core sends them: the page itself may ask nobody but its own server.
import { api } from '../api/index.ts'
import { cloudEndpoints } from './endpoints.ts'

const WITHOUT_BODY = new Set([101, 204, 205, 304])

/** Like `fetch`, for addresses below that of the service. */
export const fetchThroughCore: typeof fetch = async (input, init) => {
  const address = input instanceof Request ? input.url : String(input)
  const base = cloudEndpoints.httpUrl.replace(/\/+$/, '')
  if (!base || !address.startsWith(`${base}/`)) throw new TypeError('this address is not one of the account service')
  const asked = input instanceof Request ? input : null
  const signal = init?.signal ?? asked?.signal
  signal?.throwIfAborted()
  const reply = await Promise.race([
    api.accountService.request({
      method: (init?.method ?? asked?.method ?? 'GET').toUpperCase(),
      path: address.slice(base.length),
      headers: Object.fromEntries(new Headers(init?.headers ?? asked?.headers)),
      ...(await bodyOf(init?.body, asked)),
    }),
    ...(signal ? [whenAborted(signal)] : []),
  ])
  if ('unreachable' in reply) throw new TypeError(reply.unreachable)
  const { status, headers, body } = reply
  return new Response(WITHOUT_BODY.has(status) ? null : (body as Uint8Array<ArrayBuffer>), { status, headers })
}

async function bodyOf(body: BodyInit | null | undefined, asked: Request | null): Promise<{ body?: string | Uint8Array }> {
  if (typeof body === 'string' || body instanceof Uint8Array) return { body }
  if (body) return { body: new Uint8Array(await new Response(body).arrayBuffer()) }
  const bytes = asked?.body ? await asked.clone().arrayBuffer() : null
  return bytes ? { body: new Uint8Array(bytes) } : {}
}

const whenAborted = (signal: AbortSignal) =>
  new Promise<never>((_, fail) => signal.addEventListener('abort', () => fail(signal.reason), { once: true }))
