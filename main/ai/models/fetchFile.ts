// Fetches for models, also from a folder of this computer: whoever has the files already needs no server.
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { fileURLToPath } from 'node:url'

export type FetchFile = (address: string, init?: { headers?: Record<string, string>; signal?: AbortSignal }) => Promise<Response>

export const fetchModelFile: FetchFile = async (address, init = {}) => {
  if (!address.startsWith('file:')) return fetch(address, init)
  const path = fileURLToPath(address)
  const size = await stat(path).then(
    (found) => (found.isFile() ? found.size : null),
    () => null,
  )
  if (size === null) return new Response('not found', { status: 404 })
  const range = /^bytes=(\d*)-$/.exec(init.headers?.Range ?? '')
  const start = Number(range?.[1] ?? 0)
  if (range && start >= size) return new Response(null, { status: 416 })
  const body = Readable.toWeb(createReadStream(path, { start, signal: init.signal })) as ReadableStream<Uint8Array>
  return new Response(body, { status: range ? 206 : 200, headers: { 'content-length': String(size - start) } })
}
