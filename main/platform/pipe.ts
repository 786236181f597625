// The debugging pipe to a browser: calls, events, and one channel for each page, guest or frame attached to.
import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'
import type { Remove } from './contract.ts'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
type Waiting = { resolve(result: unknown): void; reject(error: Error): void; method: string; session: string | undefined }
type Listener = (params: never) => void

export interface Channel {
  readonly id: string | undefined
  readonly gone: boolean
  send<M extends keyof Commands>(method: M, ...params: Commands[M]['paramsType']): Promise<Commands[M]['returnType']>
  on<E extends keyof Events>(event: E, run: (params: Events[E][0]) => void): Remove
  onGone(run: () => void): Remove
}

export interface Pipe extends Channel {
  attach(targetId: string): Promise<Channel>
  /** The channel of an automatic attachment. */
  channel(sessionId: string): Channel
}

export class PipeClosed extends Error {}

export function openPipe(input: Writable, output: Readable): Pipe {
  const waiting = new Map<number, Waiting>()
  const channels = new Map<string | undefined, ReturnType<typeof makeChannel>>()
  let last = 0

  function makeChannel(id: string | undefined) {
    const listeners = new Map<string, Set<Listener>>()
    const enders = new Set<() => void>()
    let gone = false
    return {
      id,
      get gone() {
        return gone
      },
      send<M extends keyof Commands>(method: M, ...params: Commands[M]['paramsType']) {
        return new Promise<Commands[M]['returnType']>((resolve, reject) => {
          if (gone) return reject(new PipeClosed(`${method}: the page is gone.`))
          waiting.set(++last, { resolve: resolve as Waiting['resolve'], reject, method, session: id })
          input.write(`${JSON.stringify({ id: last, method, params: params[0] ?? {}, sessionId: id })}\0`)
        })
      },
      on<E extends keyof Events>(event: E, run: (params: Events[E][0]) => void): Remove {
        const own = listeners.get(event) ?? new Set()
        listeners.set(event, own.add(run as Listener))
        return () => own.delete(run as Listener)
      },
      onGone(run: () => void): Remove {
        if (gone) run()
        enders.add(run)
        return () => enders.delete(run)
      },
      hear(event: string, params: unknown) {
        for (const run of [...(listeners.get(event) ?? [])]) run(params as never)
      },
      end() {
        if (gone) return
        gone = true
        channels.delete(id)
        for (const [key, call] of waiting) {
          if (id !== undefined && call.session !== id) continue
          waiting.delete(key)
          call.reject(new PipeClosed(`${call.method}: the page is gone.`))
        }
        for (const run of enders) run()
      },
    }
  }

  function channel(id: string | undefined) {
    const known = channels.get(id)
    if (known) return known
    const made = makeChannel(id)
    channels.set(id, made)
    return made
  }

  const root = channel(undefined)
  root.on('Target.detachedFromTarget', ({ sessionId }) => channels.get(sessionId)?.end())

  function receive(text: string) {
    const message = JSON.parse(text) as {
      id?: number
      method?: string
      params?: unknown
      result?: unknown
      error?: { message: string }
      sessionId?: string
    }
    if (message.id === undefined) {
      // Nested attachments are reported on the channel of their parent.
      if (message.method === 'Target.detachedFromTarget' && message.sessionId)
        channels.get((message.params as { sessionId: string }).sessionId)?.end()
      channels.get(message.sessionId)?.hear(message.method ?? '', message.params)
      return
    }
    const call = waiting.get(message.id)
    waiting.delete(message.id)
    if (message.error) call?.reject(new Error(`${call.method}: ${message.error.message}`))
    else call?.resolve(message.result)
  }

  // Pictures arrive in thousands of pieces, which are joined once.
  let pieces: Buffer[] = []
  output.on('data', (data: Buffer) => {
    let from = 0
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, from)) {
      pieces.push(data.subarray(from, end))
      const text = (pieces.length > 1 ? Buffer.concat(pieces) : (pieces[0] as Buffer)).toString()
      pieces = []
      from = end + 1
      receive(text)
    }
    if (from < data.length) pieces.push(data.subarray(from))
  })
  const end = () => {
    for (const one of [...channels.values()]) one.end()
  }
  output.on('close', end)
  output.on('error', end)
  input.on('error', end)

  return Object.assign(root, {
    channel: (id: string): Channel => channel(id),
    async attach(targetId: string): Promise<Channel> {
      const { sessionId } = await root.send('Target.attachToTarget', { targetId, flatten: true })
      return channel(sessionId)
    },
  })
}
