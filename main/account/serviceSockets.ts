// Sockets of the account service, held for the windows: each text goes on as it is.
import { WebSocket } from 'ws'
import { realtime, type SocketPath } from '../../bridge/families/realtime.ts'
import { tellWindow } from '../calls/events.ts'
import type { AppWindow } from '../platform/contract.ts'
import { addressOnService } from './serviceAddress.ts'

interface Held {
  id: string
  path: SocketPath
  window: AppWindow
  socket: WebSocket
}
const held = new Map<string, Held>()
const keyOf = (window: AppWindow, id: string) => `${window.id} ${id}`
const UNREACHABLE = 1006
const PATHS: readonly SocketPath[] = ['/ws', '/body-double']

export function openServiceSocket(window: AppWindow, id: string, path: SocketPath): void {
  // A page that was loaded anew knows nothing of its former sockets.
  for (const other of held.values()) if (other.window.id === window.id && other.path === path) end(other)
  const address = PATHS.includes(path) ? addressOnService(path) : null
  if (!address) {
    tellWindow(window, realtime.onClosed, id, UNREACHABLE)
    return
  }
  address.protocol = address.protocol.replace('http', 'ws')
  const socket = new WebSocket(address, { handshakeTimeout: 15_000 })
  const one: Held = { id, path, window, socket }
  held.set(keyOf(window, id), one)
  const removeListener = window.on('closed', () => end(one))
  socket.on('open', () => tellWindow(window, realtime.onOpened, id))
  socket.on('message', (data, isBinary) => {
    if (!isBinary && held.get(keyOf(window, id)) === one) tellWindow(window, realtime.onText, id, String(data))
  })
  // "close" follows every error.
  socket.on('error', () => {})
  socket.on('close', (code) => {
    removeListener()
    if (held.get(keyOf(window, id)) !== one) return
    held.delete(keyOf(window, id))
    tellWindow(window, realtime.onClosed, id, code)
  })
}

export function sendOnServiceSocket(window: AppWindow, id: string, text: string): void {
  const socket = held.get(keyOf(window, id))?.socket
  if (socket?.readyState === WebSocket.OPEN) socket.send(text)
}

export function closeServiceSocket(window: AppWindow, id: string): void {
  const one = held.get(keyOf(window, id))
  if (one) end(one)
}

/** Whoever ends it hears nothing more of it. */
function end({ window, id, socket }: Held): void {
  held.delete(keyOf(window, id))
  socket.close()
}
