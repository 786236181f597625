// The page's end of the bridge. The core hands address and token to the page's main frame over its debugging pipe;
// both stay within this module.
import { inParts, makeJoiner } from '../../../../bridge/parts.ts'
import { type Packed, packPieces, unpack } from '../../../../bridge/wire.ts'

export type Remove = () => void

/** Held by the closure of the `api` object; the rest of the page never sees it. */
export interface PageLink {
  readonly os: 'darwin' | 'win32' | 'linux'
  /** `stop` calls it off: the core then ends what it has begun for it, and answers. */
  call(channel: string, args: readonly unknown[], stop?: AbortSignal): Promise<unknown>
  post(channel: string, value: unknown): void
  on(channel: string, run: (...values: unknown[]) => void): Remove
}

export interface HandOver {
  os: PageLink['os']
  socket: string
  token: string
  /** Where stored files are served for this page alone. */
  files: string
}

/** The page's and the platform layer's private talk; its channels begin with "~". */
export interface OwnLink extends PageLink {
  readonly files: string
  /** `answer` settles what the core asked. */
  onAsked(channel: string, answer: (value: unknown) => unknown): void
}

declare global {
  var __ombrixHandOver: HandOver | ((given: HandOver) => void) | undefined
}

/** Of the page's time, for one turn of sending. */
const SLICE_MS = 4
/** What the browser holds back for a slow core it passes on at one go, however much it is. */
const MOST_WAITING = 262_144

let linked: Promise<OwnLink> | null = null
/** Resolves as soon as the core has introduced itself; calls made before the socket is open wait for it. */
export function openLink(): Promise<OwnLink> {
  linked ??= takeHandOver().then(makeLink)
  return linked
}

function takeHandOver(): Promise<HandOver> {
  const given = globalThis.__ombrixHandOver
  if (typeof given === 'object') {
    delete globalThis.__ombrixHandOver
    return Promise.resolve(given)
  }
  return new Promise((done) => {
    globalThis.__ombrixHandOver = (late) => {
      delete globalThis.__ombrixHandOver
      done(late)
    }
  })
}

interface Waiting {
  resolve(value: unknown): void
  reject(error: Error): void
}

function makeLink({ os, socket: address, token, files }: HandOver): OwnLink {
  const listeners = new Map<string, Set<(...values: unknown[]) => void>>()
  const askers = new Map<string, (value: unknown) => unknown>()
  const waiting = new Map<number, Waiting>()
  let queue: Packed[] = []
  /** Timers would wait longer and longer. */
  const turn = new MessageChannel()
  turn.port1.onmessage = () => sendQueued()
  let isResting = false
  let socket: WebSocket
  let last = 0

  function open() {
    socket = new WebSocket(address, token)
    socket.binaryType = 'arraybuffer'
    socket.onopen = () => {
      sendQueued()
    }
    const join = makeJoiner()
    socket.onmessage = ({ data }) => {
      const message = join(typeof data === 'string' ? data : new Uint8Array(data))
      if (message !== null) receive(unpack(message) as unknown[])
    }
    socket.onclose = () => {
      // What is left of a message means nothing to the next connection.
      queue = []
      // What was under way may or may not have been done; only the caller knows whether to ask again.
      for (const call of waiting.values()) call.reject(new Error('The connection to the application was interrupted. Please try again.'))
      waiting.clear()
      setTimeout(open, 300)
    }
  }
  const send = (message: unknown[]) => {
    queue.push(...inParts(packPieces(message)))
    if (!isResting || document.visibilityState === 'hidden') sendQueued()
  }
  /** A long message takes several turns, so that the window goes on answering; nothing overtakes it. */
  function sendQueued() {
    isResting = false
    const until = performance.now() + SLICE_MS
    while (queue.length && socket.readyState === WebSocket.OPEN) {
      socket.send(queue.shift() as Packed)
      // A hidden page may be gone at any moment.
      const isEnough = performance.now() >= until || socket.bufferedAmount > MOST_WAITING
      if (queue.length && isEnough && document.visibilityState !== 'hidden') {
        isResting = true
        turn.port2.postMessage(null)
        return
      }
    }
  }

  function receive([kind, key, value]: unknown[]) {
    if (kind === 'event') {
      const channel = key as string
      const values = value as unknown[]
      const asker = askers.get(channel)
      if (asker) void reply(asker, values)
      for (const run of [...(listeners.get(channel) ?? [])]) {
        try {
          run(...values)
        } catch (error) {
          reportError(error)
        }
      }
      return
    }
    const call = waiting.get(key as number)
    waiting.delete(key as number)
    if (kind === 'done') call?.resolve(value)
    else call?.reject(new Error(value as string))
  }
  async function reply(asker: (value: unknown) => unknown, [value, key]: unknown[]) {
    let answer: unknown = null
    try {
      answer = await asker(value)
    } catch (error) {
      reportError(error)
    }
    if (key !== undefined) send(['answer', key, null, answer])
  }

  open()
  return {
    os,
    files,
    call: (channel, args, stop) =>
      new Promise((resolve, reject) => {
        const key = ++last
        waiting.set(key, { resolve, reject })
        try {
          send(stop ? ['call', key, channel, args, true] : ['call', key, channel, args])
          stop?.addEventListener('abort', () => waiting.has(key) && send(['stop', key]), { once: true })
        } catch (error) {
          waiting.delete(key)
          reject(error)
        }
      }),
    post: (channel, value) => send(['post', 0, channel, value]),
    on(channel, run) {
      const own = listeners.get(channel) ?? new Set()
      // A wrapper of its own, so that the same function added twice is heard and removed each by itself.
      const once = (...values: unknown[]) => run(...values)
      listeners.set(channel, own.add(once))
      return () => own.delete(once)
    },
    onAsked: (channel, answer) => void askers.set(channel, answer),
  }
}
