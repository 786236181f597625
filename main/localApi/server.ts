// The server of the local API: one for this computer alone, apart from the one that serves the window.
import { createServer, type Server } from 'node:http'
import { API_HOST } from '../../shared/localApi/access.ts'
import { platform } from '../platform/contract.ts'
import { handleApiRequest, sendJson } from './router.ts'

const REQUEST_MS = 30_000
const HEADERS_MS = 20_000

let running: { server: Server; port: number } | null = null

export type Started = { ok: true; port: number } | { ok: false; port: number; error: string }

export const isApiServerRunning = (): boolean => running !== null

function makeServer(): Server {
  const server = createServer((request, response) => {
    handleApiRequest(request, response).catch((error: unknown) => {
      console.error('[localApi] a request failed:', error)
      if (response.headersSent) response.destroy()
      else sendJson(response, 500, { error: 'Internal error.' })
    })
  })
  server.requestTimeout = REQUEST_MS
  server.headersTimeout = HEADERS_MS
  return server
}

export function startApiServer(port: number): Promise<Started> {
  if (running) {
    const isSame = running.port === port
    return Promise.resolve(isSame ? { ok: true, port } : { ok: false, port, error: `Server already running on port ${running.port}.` })
  }
  const server = makeServer()
  return new Promise((done) => {
    const fail = (error: NodeJS.ErrnoException) =>
      done({ ok: false, port, error: error.code === 'EADDRINUSE' ? `Port ${port} is in use.` : error.message })
    server.once('error', fail)
    server.listen(port, API_HOST, () => {
      server.off('error', fail)
      server.on('error', (error) => console.error('[localApi]', error))
      const forget = platform().life.onQuit(stopApiServer)
      server.on('close', forget)
      running = { server, port }
      done({ ok: true, port })
    })
  })
}

/** Cuts whoever is connected: a client that waits would keep the port. */
export function stopApiServer(): Promise<void> {
  if (!running) return Promise.resolve()
  const { server } = running
  return new Promise((done) => {
    server.close(() => {
      if (running?.server === server) running = null
      done()
    })
    server.closeAllConnections()
  })
}
