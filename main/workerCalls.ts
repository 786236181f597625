// A process of the worker build that answers numbered requests. It starts with the first one; when it ends, whoever waits hears why.
import { join, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { isObject } from '../shared/records/common.ts'
import { platform, type Worker } from './platform/contract.ts'

interface Waiting {
  done: (value: unknown) => void
  fail: (error: Error) => void
  onText?: (piece: string) => void
}
export interface Exit {
  code: number | null
  signal: string | null
  /** How many requests it left without an answer. */
  unanswered: number
}
interface Options {
  start: () => Worker
  /** The process ended by itself. What comes back is told to everyone who waits. */
  onExit(exit: Exit): Error
}

/** `script` is the name of a file of the worker build; what the process prints goes into the log under `tag`. */
export function startBuiltWorker(script: string, name: string, tag: string): Worker {
  const here = fileURLToPath(import.meta.url)
  const worker = platform().workers.start(join(here.slice(0, here.lastIndexOf(`${sep}core${sep}`)), 'worker', `${script}.js`), name)
  worker.onOutput((text, isError) => {
    if (text.trim()) (isError ? console.warn : console.log)(`[${tag}] ${text.trimEnd()}`)
  })
  return worker
}

export const exitReason = ({ code, signal }: Exit): string => (signal ? `signal ${signal}` : `exit code ${code}`)

export class WorkerCalls {
  readonly #options: Options
  readonly #waiting = new Map<number, Waiting>()
  #worker: Worker | null = null
  /** Never begins anew, so that a late answer of an earlier process meets nobody. */
  #last = 0
  #ended: Promise<void> = Promise.resolve()

  constructor(options: Options) {
    this.#options = options
  }

  get isRunning(): boolean {
    return this.#worker !== null
  }

  #start(): Worker {
    const worker = this.#options.start()
    worker.onMessage((message) => {
      if (isObject(message)) this.#receive(message)
    })
    worker.onExit((code, signal = null) => {
      if (this.#worker !== worker) return
      this.#worker = null
      const left = [...this.#waiting.values()]
      this.#waiting.clear()
      const error = this.#options.onExit({ code, signal, unanswered: left.length })
      for (const { fail } of left) fail(error)
    })
    return worker
  }

  #receive({ id, type, delta, ok, value, error }: Record<string, unknown>): void {
    const waiting = this.#waiting.get(Number(id))
    if (!waiting) return
    if (type === 'text') {
      waiting.onText?.(String(delta))
      return
    }
    this.#waiting.delete(Number(id))
    if (ok === true) waiting.done(value)
    else waiting.fail(new Error(String(error)))
  }

  /** Without anybody who waits for an answer. */
  post(message: object): number {
    this.#worker ??= this.#start()
    const id = ++this.#last
    this.#worker.post({ ...message, id })
    return id
  }

  call<T>(message: object, onText?: (piece: string) => void): { id: number; done: Promise<T> } {
    const id = this.post(message)
    const done = new Promise<T>((keep, fail) => {
      this.#waiting.set(id, { done: (value) => keep(value as T), fail, onText })
    })
    return { id, done }
  }

  /** Who waits hears `reason` at once. The promise settles when the process is gone, and with it what it held open. */
  stop(reason: string): Promise<void> {
    const worker = this.#worker
    if (!worker) return this.#ended
    this.#worker = null
    const left = [...this.#waiting.values()]
    this.#waiting.clear()
    for (const { fail } of left) fail(new Error(reason))
    const before = this.#ended
    this.#ended = new Promise<void>((done) => worker.onExit(() => done())).then(() => before)
    worker.stop()
    return this.#ended
  }
}
