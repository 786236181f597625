// The loopback server behind the window: the built page (or the development server's), the web app's manifest,
// stored files for the page, and the socket of the bridge.
import { createReadStream } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { connect, createServer as holdPort, type Server } from 'node:net'
import { extname, join, normalize, sep } from 'node:path'
import type { Duplex } from 'node:stream'

export const pageHost = 'desk.localhost'

const types: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.webmanifest': 'application/manifest+json',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.ttf': 'font/ttf',
  '.otf': 'font/otf',
  '.txt': 'text/plain; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.pdf': 'application/pdf',
}

export interface PageServer {
  readonly port: number
  /** Answers below this path go to `answer` and not to the page's files. */
  route(path: string, answer: (request: IncomingMessage, response: ServerResponse) => void): void
  onSocket(take: (request: IncomingMessage, socket: Duplex, head: Buffer) => void): void
  close(): void
}

export const socketPath = '/-/link'

/** Nobody answers there yet. The browser is told of it and starts while the server is loaded. */
export async function takePort(): Promise<Server> {
  const server = holdPort()
  await new Promise<void>((done, fail) => {
    server.once('error', fail)
    server.listen(0, '127.0.0.1', done)
  })
  return server
}
export function portOf(server: Server): number {
  const address = server.address()
  return typeof address === 'object' && address ? address.port : 0
}

interface Served {
  /** The folder of the built page, or the address of the development server. */
  page: string
  port: Server
  /** What the built page gets before it is sent. */
  dress(html: string): string
}

export async function servePage({ page, port, dress }: Served): Promise<PageServer> {
  const { createServer, request: makeRequest } = await import('node:http')
  const routes = new Map<string, (request: IncomingMessage, response: ServerResponse) => void>()
  let takeSocket: ((request: IncomingMessage, socket: Duplex, head: Buffer) => void) | null = null
  const development = /^https?:/.test(page) ? new URL(page) : null

  const server = createServer((request, response) => {
    // Another name in "Host" means that a website resolved its own name to this machine.
    if (request.headers.host !== pageHost) return void response.writeHead(403).end()
    const path = request.url ?? '/'
    for (const [start, answer] of routes) if (path.startsWith(start)) return answer(request, response)
    if (development) forward(makeRequest, development, request, response)
    else sendFile(page, path, request, response, dress).catch(() => response.destroy())
  })
  server.on('upgrade', (request, socket, head) => {
    socket.on('error', () => socket.destroy())
    if (request.headers.host !== pageHost) socket.destroy()
    else if (request.url === socketPath && takeSocket) takeSocket(request, socket, head)
    else if (development) forwardSocket(development, request, socket, head)
    else socket.destroy()
  })
  await new Promise<void>((done, fail) => {
    server.once('error', fail)
    server.listen(port, done)
  })
  return {
    port: portOf(server),
    route: (path, answer) => void routes.set(path, answer),
    onSocket: (take) => {
      takeSocket = take
    },
    close: () => {
      server.closeAllConnections()
      server.close()
    },
  }
}

async function sendFile(folder: string, address: string, request: IncomingMessage, response: ServerResponse, dress: Served['dress']) {
  let path: string
  try {
    path = decodeURIComponent(new URL(address, `http://${pageHost}`).pathname)
  } catch {
    return response.writeHead(400).end()
  }
  const file = join(folder, normalize(path.endsWith('/') ? `${path}index.html` : path))
  const found = file.startsWith(folder + sep) ? await stat(file).catch(() => null) : null
  if (!found?.isFile()) return response.writeHead(404, { 'content-type': 'text/plain' }).end('Not found')
  const dressed = extname(file) === '.html' ? Buffer.from(dress(await readFile(file, 'utf8'))) : null
  response.writeHead(200, {
    'content-type': types[extname(file).toLowerCase()] ?? 'application/octet-stream',
    'content-length': dressed?.length ?? found.size,
    // Built files carry a hash in their names.
    'cache-control': path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
    'x-content-type-options': 'nosniff',
    'cross-origin-resource-policy': 'same-origin',
  })
  if (request.method === 'HEAD') return response.end()
  if (dressed) return response.end(dressed)
  createReadStream(file)
    .on('error', () => response.destroy())
    .pipe(response)
}

function forward(makeRequest: typeof import('node:http').request, to: URL, request: IncomingMessage, response: ServerResponse) {
  const onward = makeRequest(
    { host: to.hostname, port: to.port, path: request.url, method: request.method, headers: { ...request.headers, host: to.host } },
    (answer) => {
      response.writeHead(answer.statusCode ?? 502, answer.headers)
      answer.pipe(response)
    },
  )
  onward.on('error', () => response.destroy())
  request.pipe(onward)
}

function forwardSocket(to: URL, request: IncomingMessage, socket: Duplex, head: Buffer) {
  const onward = connect(Number(to.port || 80), to.hostname, () => {
    const headers = Object.entries({ ...request.headers, host: to.host, origin: to.origin }).map(([name, value]) => `${name}: ${value}`)
    onward.write(`GET ${request.url} HTTP/1.1\r\n${headers.join('\r\n')}\r\n\r\n`)
    onward.write(head)
    socket.pipe(onward).pipe(socket)
  })
  onward.on('error', () => socket.destroy())
  socket.on('close', () => onward.destroy())
}
