// What the core and the process of the language model say to each other.
export type JsonShape = 'object' | 'array'
export interface TextTurn {
  role: 'user' | 'assistant'
  content: string
}
export interface LocalGenerateRequest {
  system: string
  messages: TextTurn[]
  maxTokens: number
  /** The output is held to a JSON value of this shape. */
  json: JsonShape | false
  jsonSchema?: object
  temperature?: number
}
export interface LocalGenerateResult {
  text: string
  stopReason: 'end_turn' | 'max_tokens' | 'aborted' | 'model_context_window_exceeded'
  inputTokens: number
  outputTokens: number
  totalMs: number
  /** To the first words; null when none came. */
  ttftMs?: number | null
}

export interface LoadBreakdown {
  runtime: number
  model: number
  context: number
  grammars: number
}
export interface LocalEngineStatus {
  loaded: boolean
  modelPath: string | null
  /** As large as it became, which a small computer may make less than was asked for. */
  contextSize: number | null
  gpu: string | false | null
  loadMs: number | null
  loadBreakdownMs: LoadBreakdown | null
}

export interface LoadOptions {
  modelPath: string
  contextSize: number
  gpu: 'auto' | false
  kvCache?: string
}
export type EmbedKind = 'document' | 'query'

/** Each has an `id` of its own beside it. */
export type ModelRequest =
  | ({ type: 'load' } & LoadOptions)
  /** `isBackground`: nobody waits for it, so questions of the user go first. */
  | { type: 'generate'; req: LocalGenerateRequest; isBackground?: boolean }
  | { type: 'abort'; target: number }
  | { type: 'embed'; modelPath: string; texts: readonly string[]; kind: EmbedKind }
  | { type: 'unload' }

export type ModelReply =
  | { id: number; type: 'text'; delta: string }
  | { id: number; type: 'done'; ok: true; value: unknown }
  | { id: number; type: 'done'; ok: false; error: string }
