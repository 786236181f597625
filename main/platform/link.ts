// The core's end of the bridge: one socket a window page. The token that opens it is handed to the page's main frame
// over the debugging pipe, so who calls is known from the connection and never from what a message says.
import { isAscii } from 'node:buffer'
import { randomBytes } from 'node:crypto'
import type { WebSocket } from 'ws'
import { cutTexts, inParts, makeJoiner } from '../../bridge/parts.ts'
import { pack, ReadyJson, unpack } from '../../bridge/wire.ts'
import { type AppWindow, type Bridge, type Caller, type Handler, type Remove, withStop } from './contract.ts'
import type { PageServer } from './server.ts'
import { appOrigin } from './webApp.ts'

/** What the page's end understands beside calls; channels of the layer itself begin with this sign. */
export const ownChannel = '~'

interface Line {
  caller: Caller
  socket: WebSocket | null
  /** Events sent while the page is between its first script and its connection. */
  early: unknown[][]
}

export interface Link {
  listenOn(server: PageServer): Promise<void>
  readonly bridge: Bridge
  /** A new token for the page that now fills the window; whatever the window held before is cut off. */
  admit(window: AppWindow, address: string): string
  dismiss(window: AppWindow): void
  connected(window: AppWindow): boolean
  /** The application is closing: calls that come now would open again what is already closed. */
  stopCalls(): void
  /** Messages of the layer's own page script, which the guard does not see. */
  onOwn(channel: string, run: (caller: Caller, value: unknown) => void): Remove
  /** Calls of the layer's own page script; the caller is as sure as with every call. */
  serveOwn(channel: string, handler: Handler): void
  sendOwn(window: AppWindow, channel: string, value: unknown): void
  /** Asks the page's own script; null when it does not answer in time. */
  ask(window: AppWindow, channel: string, value: unknown, wait?: number): Promise<unknown>
}

function send(socket: WebSocket, message: unknown[]) {
  for (const part of inParts(pack(message))) socket.send(part)
}
/** Most text is plain, and taken as such it is read many times faster. */
const readText = (data: Buffer) => (isAscii(data) ? data.toString('latin1') : data.toString())

export function makeLink(): Link {
  const lines = new Map<string, Line>()
  const handlers = new Map<string, Handler>()
  const listeners = new Map<string, Set<(caller: Caller, value: unknown) => void>>()
  const asked = new Map<number, (answer: unknown) => void>()
  /** Of the calls that their page may call off, by its connection and their number there. */
  const stoppable = new WeakMap<WebSocket, Map<number, AbortController>>()
  let wrap: ((channel: string, handler: Handler) => Handler) | null = null
  let questions = 0
  let closing = false

  async function listenOn(server: PageServer) {
    const { WebSocketServer } = await import('ws')
    const sockets = new WebSocketServer({
      noServer: true,
      perMessageDeflate: false,
      maxPayload: 2 ** 30,
      handleProtocols: (offered) => [...offered][0] ?? false,
    })
    server.onSocket((request, socket, head) => {
      const line = lines.get(request.headers['sec-websocket-protocol'] ?? '')
      if (line && request.headers.origin === appOrigin) sockets.handleUpgrade(request, socket, head, (opened) => take(line, opened))
      else socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
    })
  }

  function take(line: Line, socket: WebSocket) {
    line.socket?.close()
    line.socket = socket
    socket.binaryType = 'nodebuffer'
    socket.on('error', () => socket.terminate())
    const join = makeJoiner()
    socket.on('message', (data: Buffer, binary) => {
      const message = join(binary ? data : readText(data))
      if (message !== null) receive(line, socket, message)
    })
    for (const event of line.early.splice(0)) send(socket, event)
  }

  function receive(line: Line, socket: WebSocket, data: string | Uint8Array) {
    let message: unknown[]
    try {
      message = unpack(data) as unknown[]
    } catch (error) {
      return console.error('[bridge] unreadable message:', error)
    }
    const [kind, key, channel, content, isStoppable] = message
    if (kind === 'call') void answer(line, socket, key as number, String(channel), content as unknown[], isStoppable === true)
    else if (kind === 'stop')
      stoppable
        .get(socket)
        ?.get(key as number)
        ?.abort()
    else if (kind === 'post') {
      for (const run of [...(listeners.get(String(channel)) ?? [])]) {
        try {
          run(line.caller, content)
        } catch (error) {
          console.error(`[bridge] ${channel}:`, error)
        }
      }
    } else if (kind === 'answer') {
      asked.get(key as number)?.(content)
      asked.delete(key as number)
    }
  }

  async function runStoppable<T>(socket: WebSocket, key: number, work: () => T): Promise<Awaited<T>> {
    const running = stoppable.get(socket) ?? new Map<number, AbortController>()
    stoppable.set(socket, running)
    const control = new AbortController()
    running.set(key, control)
    try {
      return await withStop(control.signal, work)
    } finally {
      running.delete(key)
    }
  }

  async function answer(line: Line, socket: WebSocket, key: number, channel: string, args: unknown[], isStoppable: boolean) {
    const reply = (kind: string, value: unknown) => {
      if (socket.readyState !== socket.OPEN) return
      if (!(value instanceof ReadyJson)) return send(socket, [kind, key, value])
      for (const part of cutTexts([`["${kind}",${key},`, ...value.pieces, ']'])) socket.send(part, { binary: false })
    }
    try {
      if (closing && !channel.startsWith(ownChannel)) throw new Error('OmbrixDesk is closing.')
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`The "${channel}" operation is not available.`)
      const work = () => handler(line.caller, args)
      reply('done', await (isStoppable ? runStoppable(socket, key, work) : work()))
    } catch (error) {
      // A reply that cannot be packed fails here too, and the page must not wait for ever.
      reply('failed', error instanceof Error ? error.message : String(error))
    }
  }

  const lineOf = (window: AppWindow) => [...lines].find(([, line]) => line.caller.window === window)
  function push(line: Line, event: unknown[]) {
    if (line.socket?.readyState === 1) send(line.socket, event)
    else if (!line.socket && line.early.length < 1000) line.early.push(event)
  }
  function listen(channel: string, run: (caller: Caller, value: unknown) => void): Remove {
    const own = listeners.get(channel) ?? new Set()
    listeners.set(channel, own.add(run))
    return () => own.delete(run)
  }
  function dismiss(window: AppWindow) {
    const [token, line] = lineOf(window) ?? []
    if (token) lines.delete(token)
    line?.socket?.terminate()
  }

  return {
    listenOn,
    bridge: {
      page: appOrigin,
      guard: (way) => {
        wrap = way
      },
      serve: (channel, handler) => void handlers.set(channel, wrap ? wrap(channel, handler) : handler),
      listen,
      send(to, channel, ...values) {
        const packed = ['event', channel, values]
        for (const line of lines.values()) if ((to === 'all' || line.caller.window === to) && !line.caller.window.gone) push(line, packed)
      },
    },
    admit(window, address) {
      dismiss(window)
      const token = randomBytes(32).toString('hex')
      lines.set(token, { caller: { window, address, mainFrame: true }, socket: null, early: [] })
      return token
    },
    dismiss,
    stopCalls: () => {
      closing = true
    },
    connected: (window) => lineOf(window)?.[1].socket?.readyState === 1,
    serveOwn: (channel, handler) => void handlers.set(ownChannel + channel, handler),
    onOwn: (channel, run) => listen(ownChannel + channel, run),
    sendOwn(window, channel, value) {
      const line = lineOf(window)?.[1]
      if (line) push(line, ['event', ownChannel + channel, [value]])
    },
    ask(window, channel, value, wait = 5000) {
      const line = lineOf(window)?.[1]
      if (!line) return Promise.resolve(null)
      const key = ++questions
      return new Promise((done) => {
        const late = setTimeout(() => {
          asked.delete(key)
          done(null)
        }, wait)
        asked.set(key, (answer) => {
          clearTimeout(late)
          done(answer)
        })
        push(line, ['event', ownChannel + channel, [value, key]])
      })
    },
  }
}
