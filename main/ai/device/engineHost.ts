// The core's side of the models on this device: starts their process when it is needed, loads the model that the settings point at,
// and ends the process after a while without work.
import type { EmbedKind, LoadOptions, LocalEngineStatus, LocalGenerateRequest, LocalGenerateResult } from '../../../shared/ai/localModel.ts'
import type { LocalEngineState } from '../../../shared/ai/status.ts'
import type { Worker } from '../../platform/contract.ts'
import { type Exit, exitReason, WorkerCalls } from '../../workerCalls.ts'
import type { GenerateOptions, LocalEngine } from './runtime.ts'

export const IDLE_MS = 600_000
const UNLOADED = 'The on-device model was unloaded.'

export interface EngineHostOptions {
  idleMs: number
  log(line: string): void
  onState(state: LocalEngineState): void
  fork(): Worker
}

const isSame = (one: LoadOptions | null, other: LoadOptions): boolean =>
  one?.modelPath === other.modelPath && one.contextSize === other.contextSize

export class EngineHost implements LocalEngine {
  readonly #options: EngineHostOptions
  readonly #worker: WorkerCalls
  #want: LoadOptions | null = null
  #loaded: LoadOptions | null = null
  #loading: Promise<void> | null = null
  /** Tells a load whether a newer one has begun. */
  #loads = 0
  #active = 0
  #waiting = 0
  #idle: ReturnType<typeof setTimeout> | undefined
  #state: LocalEngineState['state'] = 'idle'
  lastLoadMs: number | null = null
  lastError: string | null = null
  gpu: string | null = null
  /** Of the loaded model: a small computer gives it less than was asked for. */
  contextTokens: number | null = null

  constructor(options: EngineHostOptions) {
    this.#options = options
    this.#worker = new WorkerCalls({ start: options.fork, onExit: (exit) => this.#onExit(exit) })
  }

  get state(): LocalEngineState['state'] {
    return this.#state
  }
  get waitingCount(): number {
    return this.#waiting
  }
  running(): boolean {
    return this.#worker.isRunning
  }

  #emit(): void {
    this.#options.onState({ state: this.#state, waiting: this.#waiting, lastLoadMs: this.lastLoadMs, error: this.lastError })
  }
  #become(state: LocalEngineState['state']): void {
    this.#state = state
    this.#emit()
  }
  #forgetLoaded(): void {
    this.#loaded = null
    this.#loading = null
    this.contextTokens = null
  }

  /** Takes effect with the next request; null also ends the process. */
  setModel(model: LoadOptions | null): void {
    this.#want = model
    if (!model) void this.stop()
  }

  async #load(want: LoadOptions): Promise<void> {
    const own = ++this.#loads
    this.#become('loading')
    try {
      const status = await this.#worker.call<LocalEngineStatus>({ type: 'load', ...want }).done
      // What was wanted then: another model may have been chosen meanwhile.
      this.#loaded = want
      this.lastError = null
      this.lastLoadMs = status.loadMs
      this.gpu = status.gpu || null
      this.contextTokens = status.contextSize
      this.#become('ready')
      const parts = status.loadBreakdownMs
      const times = parts
        ? `; runtime ${parts.runtime} ms, model ${parts.model} ms, context ${parts.context} ms, grammars ${parts.grammars} ms)`
        : ')'
      this.#options.log(`[local-ai] model loaded in ${status.loadMs} ms (gpu=${status.gpu}, ctx=${status.contextSize}${times}`)
    } catch (error) {
      const message = `The on-device model could not be loaded: ${error instanceof Error ? error.message : String(error)}`
      if (own === this.#loads) {
        this.lastError = message
        this.#become('error')
      }
      throw new Error(message)
    } finally {
      if (own === this.#loads) this.#loading = null
    }
  }

  async #ensureLoaded(): Promise<void> {
    for (;;) {
      const want = this.#want
      if (!want) throw new Error('No on-device model is selected.')
      if (!this.#loading && isSame(this.#loaded, want)) return
      this.#loading ??= this.#load(want)
      await this.#loading
    }
  }

  async #work<T>(task: () => Promise<T>): Promise<T> {
    this.#active++
    clearTimeout(this.#idle)
    try {
      return await task()
    } finally {
      this.#active--
      this.#armIdle()
    }
  }
  #armIdle(): void {
    clearTimeout(this.#idle)
    if (this.#active > 0 || !this.running()) return
    this.#idle = setTimeout(() => {
      if (this.#active === 0) void this.stop()
    }, this.#options.idleMs)
    this.#idle.unref()
  }

  async #waitForModel(): Promise<void> {
    if (this.#state !== 'loading' && this.#loaded) return this.#ensureLoaded()
    this.#waiting++
    this.#emit()
    try {
      await this.#ensureLoaded()
    } finally {
      this.#waiting--
      this.#emit()
    }
  }

  generate(req: LocalGenerateRequest, { signal, onText, isBackground = false }: GenerateOptions = {}): Promise<LocalGenerateResult> {
    return this.#work(async () => {
      await this.#waitForModel()
      const { id, done } = this.#worker.call<LocalGenerateResult>({ type: 'generate', req, isBackground }, onText)
      const abort = () => {
        if (this.running()) this.#worker.post({ type: 'abort', target: id })
      }
      if (signal?.aborted) abort()
      signal?.addEventListener('abort', abort, { once: true })
      try {
        return await done
      } finally {
        signal?.removeEventListener('abort', abort)
      }
    })
  }

  /** Loads the model before somebody needs it, and tells how long that took. */
  preload(): Promise<number | null> {
    return this.#work(async () => {
      await this.#ensureLoaded()
      return this.lastLoadMs
    })
  }

  embed(modelPath: string, texts: readonly string[], kind: EmbedKind): Promise<number[][]> {
    return this.#work(() => this.#worker.call<number[][]>({ type: 'embed', modelPath, texts, kind }).done)
  }

  /** Settles when the process is gone, and the model's file is no longer open. */
  stop(): Promise<void> {
    clearTimeout(this.#idle)
    if (!this.running()) return this.#worker.stop(UNLOADED)
    this.#forgetLoaded()
    const ended = this.#worker.stop(UNLOADED)
    if (this.#state !== 'error') this.#become('idle')
    this.#options.log('[local-ai] worker stopped')
    return ended
  }

  #onExit(exit: Exit): Error {
    const reason = exitReason(exit)
    const message = `The on-device model stopped unexpectedly (${reason}). This usually means it ran out of memory. Try again, or choose the smaller model in Settings → AI.`
    clearTimeout(this.#idle)
    // A load under way ends with its own, later sentence; this one tells more.
    this.#loads++
    this.#forgetLoaded()
    if (exit.unanswered > 0) {
      this.lastError = message
      this.#become('error')
      this.#options.log(`[local-ai] worker exited with ${reason} during ${exit.unanswered} request(s)`)
    } else if (this.#state !== 'error') this.#become('idle')
    return new Error(message)
  }
}
