// The language model: one is loaded at a time, and it answers one request after another.
import type { ChatHistoryItem, ChatWrapper, Llama, LlamaContext, LlamaContextSequence, LlamaGrammar, LlamaModel } from 'node-llama-cpp'
import type {
  JsonShape,
  LoadBreakdown,
  LoadOptions,
  LocalEngineStatus,
  LocalGenerateRequest,
  LocalGenerateResult,
  TextTurn,
} from '../../shared/ai/localModel.ts'
import { joinTurns } from './messages.ts'
import { isRunaway } from './runaway.ts'
import { release, startRuntime } from './runtime.ts'
import { TaskLine } from './taskLine.ts'

/** Less room than this is no answer. */
const LEAST_ROOM = 64
/**
 * Characters that must be added before the text is looked at again. The check gets the whole text,
 * so doing it for each small piece would cost more and more.
 */
const RUNAWAY_STEP = 256

interface Loaded {
  path: string
  llama: Llama
  model: LlamaModel
  context: LlamaContext
  /**
   * Serves one request after another, so the session of a single answer must not dispose it.
   */
  sequence: LlamaContextSequence
  template: ChatWrapper
  grammars: Record<JsonShape, LlamaGrammar>
  /** By the text of the schema; null: it cannot be expressed. */
  schemas: Map<string, LlamaGrammar | null>
  loadMs: number
  breakdown: LoadBreakdown
}

export interface GenerateOptions {
  signal: AbortSignal
  onText: (piece: string) => void
}

/**
 * Loading, unloading and answering share one line of tasks, and the loaded model changes only
 * within a turn there. An answer can therefore hold on to its model until it has ended.
 */
export class ChatModel {
  readonly #line = new TaskLine()
  #loaded: Loaded | null = null

  /**
   * Does not wait in the line: while one model gives way to another it reports that none is
   * loaded.
   */
  status(): LocalEngineStatus {
    const { path, context, llama, loadMs, breakdown } = this.#loaded ?? {}
    return {
      loaded: this.#loaded !== null,
      modelPath: path ?? null,
      contextSize: context?.contextSize ?? null,
      gpu: llama?.gpu ?? null,
      loadMs: loadMs ?? null,
      loadBreakdownMs: breakdown ?? null,
    }
  }

  /** Takes its turn, so that no model goes from under an answer. */
  load(options: LoadOptions): Promise<LocalEngineStatus> {
    return this.#line.add(async () => {
      // Only the path is compared. Other options for the same file leave the open model as it is
      // until it is unloaded.
      if (this.#loaded?.path !== options.modelPath) {
        // The old model goes before the new one is opened, so the two need not fit into memory
        // together. If opening fails, none is loaded.
        await this.#release()
        this.#loaded = await openModel(options)
      }
      return this.status()
    })
  }

  unload(): Promise<void> {
    return this.#line.add(() => this.#release())
  }

  async #release(): Promise<void> {
    const loaded = this.#loaded
    this.#loaded = null
    await release(loaded?.context, loaded?.model)
  }

  generate(request: LocalGenerateRequest, options: GenerateOptions, isBackground = false): Promise<LocalGenerateResult> {
    return this.#line.add(async () => {
      // Asked within the turn, since an unload further ahead in the line may have taken the model
      // away.
      if (!this.#loaded) throw new Error('No local model is loaded.')
      return new Answer(this.#loaded, request, options).write()
    }, isBackground)
  }
}

async function openModel({ modelPath, contextSize, gpu, kvCache }: LoadOptions): Promise<Loaded> {
  const begin = performance.now()
  let last = begin
  // Gives the time since the last call and moves the mark on by the unrounded figure, so that
  // rounding errors don't add up over the steps.
  const lap = () => {
    const took = performance.now() - last
    last += took
    return Math.round(took)
  }
  // Newest first, so that after a failure the context is released before the model it was made
  // from.
  const made: { dispose(): Promise<void> }[] = []
  try {
    const llama = await startRuntime(gpu)
    const runtime = lap()
    const model = await llama.loadModel({ modelPath })
    made.unshift(model)
    const modelMs = lap()
    const cache = kvCache === 'q8_0' ? 'Q8_0' : undefined
    const context = await model.createContext({
      contextSize: { max: contextSize },
      flashAttention: true,
      experimentalKvCacheKeyType: cache,
      experimentalKvCacheValueType: cache,
    })
    made.unshift(context)
    const sequence = context.getSequence()
    const contextMs = lap()
    const { resolveChatWrapper } = await import('node-llama-cpp')
    const template = resolveChatWrapper(model, {
      customWrapperSettings: { qwen: { thoughts: 'discourage' }, gemma4: { reasoning: false } },
      warningLogs: false,
    })
    // Both end at four line breaks, where a model that has said everything goes on with nothing.
    const grammars = { object: await llama.getGrammarFor('json'), array: await llama.getGrammarFor('json_arr') }
    // The last lap also holds the import and the choice of the template, which come after the
    // context.
    const breakdown = { runtime, model: modelMs, context: contextMs, grammars: lap() }
    const loadMs = Math.round(performance.now() - begin)
    return { path: modelPath, llama, model, context, sequence, template, grammars, schemas: new Map(), loadMs, breakdown }
  } catch (error) {
    await release(...made)
    throw error
  }
}

async function grammarFor(loaded: Loaded, { json, jsonSchema }: LocalGenerateRequest): Promise<LlamaGrammar | undefined> {
  // An array at the top is more than a schema's grammar can promise.
  if (json === 'array') return loaded.grammars.array
  if (jsonSchema) {
    const key = JSON.stringify(jsonSchema)
    const known = loaded.schemas.get(key)
    // Undefined means not tried yet, null means tried in vain. A schema that failed is not tried
    // again; its request gets the general JSON grammar if it asks for JSON, otherwise none.
    const made = known === undefined ? await loaded.llama.createGrammarForJsonSchema(jsonSchema as never).catch(() => null) : known
    loaded.schemas.set(key, made as LlamaGrammar | null)
    if (made) return made as LlamaGrammar
  }
  return json ? loaded.grammars.object : undefined
}

const historyItem = ({ role, content }: TextTurn): ChatHistoryItem =>
  role === 'user' ? { type: 'user', text: content } : { type: 'model', response: [content] }

/** One request from its first look at the room to its last word. */
class Answer {
  readonly #loaded: Loaded
  readonly #request: LocalGenerateRequest
  readonly #options: GenerateOptions
  readonly #begin = performance.now()
  /**
   * Ends the generation for either of two causes, the caller's signal or a runaway text. The
   * caller's own signal could not be fired from here.
   */
  readonly #stop = new AbortController()
  #text = ''
  #checked = 0
  #firstAt: number | null = null
  #isRunaway = false

  constructor(loaded: Loaded, request: LocalGenerateRequest, options: GenerateOptions) {
    this.#loaded = loaded
    this.#request = request
    this.#options = options
  }

  #result(stopReason: LocalGenerateResult['stopReason'], inputTokens: number): LocalGenerateResult {
    const text = this.#text
    return {
      text,
      stopReason,
      inputTokens,
      outputTokens: text ? this.#loaded.model.tokenize(text).length : 0,
      ttftMs: this.#firstAt === null ? null : Math.round(this.#firstAt - this.#begin),
      totalMs: Math.round(performance.now() - this.#begin),
    }
  }

  #take(piece: string): void {
    if (!piece) return
    this.#firstAt ??= performance.now()
    this.#text += piece
    this.#options.onText(piece)
    // If the text grows from 250 to 260 characters it is checked at 260, and next once it has 516
    // or more.
    if (this.#text.length - this.#checked < RUNAWAY_STEP) return
    this.#checked = this.#text.length
    if (!isRunaway(this.#text)) return
    this.#isRunaway = true
    this.#stop.abort()
  }

  async write(): Promise<LocalGenerateResult> {
    const { signal } = this.#options
    // A request given up while it waited in the line costs no work on the model.
    if (signal.aborted) return { ...this.#result('aborted', 0), totalMs: 0 }
    const { system, messages, maxTokens } = this.#request
    const { model, context } = this.#loaded
    const turns = joinTurns(messages)
    const last = turns.pop()
    if (last?.role !== 'user') throw new Error('A local request must end with a user message.')
    const words = [system, ...turns.map(({ content }) => content), last.content].join('\n')
    // The last turn was popped, hence the 1. Three turns add 32 + 64 * 3 = 224: words of 3900
    // tokens count as 4124, and a context of 4096 then refuses them before anything is generated.
    const inputTokens = model.tokenize(words).length + 32 + 64 * (turns.length + 1)
    const room = context.contextSize - inputTokens
    if (room < LEAST_ROOM) return this.#result('model_context_window_exceeded', inputTokens)

    const onAbort = () => this.#stop.abort()
    // Nothing is awaited between the look at the signal above and this line, so no abort can slip
    // through unheard.
    signal.addEventListener('abort', onAbort, { once: true })
    try {
      // The answer may not outgrow the room left in the context, even if the request allows more,
      // and is given at least one token.
      return this.#result(await this.#ask(last.content, turns, Math.max(1, Math.min(maxTokens, room))), inputTokens)
    } finally {
      signal.removeEventListener('abort', onAbort)
    }
  }

  async #ask(question: string, before: TextTurn[], maxTokens: number): Promise<LocalGenerateResult['stopReason']> {
    const { LlamaChatSession } = await import('node-llama-cpp')
    const { sequence, template } = this.#loaded
    const session = new LlamaChatSession({ contextSequence: sequence, chatWrapper: template, autoDisposeSequence: false })
    try {
      session.setChatHistory([{ type: 'system', text: this.#request.system }, ...before.map(historyItem)])
      const { response, stopReason } = await session.promptWithMeta(question, {
        maxTokens,
        temperature: this.#request.temperature ?? 0.2,
        minP: 0.05,
        topP: 0.9,
        repeatPenalty: { penalty: 1.05, lastTokens: 128 },
        budgets: { thoughtTokens: 0 },
        grammar: await grammarFor(this.#loaded, this.#request),
        signal: this.#stop.signal,
        stopOnAbortSignal: true,
        onTextChunk: (piece) => this.#take(piece),
      })
      // Parts that are not plain text are left out of the answer.
      const whole = response.filter((part) => typeof part === 'string').join('')
      // A shorter response does not replace the text gathered so far, which the caller has already
      // received piece by piece.
      if (whole.length >= this.#text.length) this.#text = whole
      // The order counts: a runaway text also ends through an abort, so its flag is asked before
      // the stop reason, and the caller's own abort goes ahead of both.
      if (this.#options.signal.aborted) return 'aborted'
      if (this.#isRunaway || stopReason === 'maxTokens') return 'max_tokens'
      return stopReason === 'abort' ? 'aborted' : 'end_turn'
    } catch (error) {
      // A stop can also surface as an error. It then counts as a normal end, and the text gathered
      // until then is still returned.
      if (this.#options.signal.aborted) return 'aborted'
      if (this.#isRunaway) return 'max_tokens'
      throw error
    } finally {
      session.dispose()
    }
  }
}
