// The seam to the model on this device. Whoever runs one installs it here; until then there is none, and requests say so.
import type { AiTurn } from '../../../shared/ai/messages.ts'

export class LocalModelMissingError extends Error {
  override readonly name = 'LocalModelMissingError'
  constructor() {
    super(
      'The on-device model is not downloaded yet. Open Settings → AI and download it under "Local on this device", or choose another AI source.',
    )
  }
}
export class LocalModelNoMemoryError extends Error {
  override readonly name = 'LocalModelNoMemoryError'
  readonly ramGB: number
  readonly neededGB: number
  constructor(ramGB: number, neededGB: number) {
    super(
      `This computer has ${ramGB} GB of memory and the on-device model needs at least ${neededGB} GB, so AI cannot run on this computer. To use AI, choose your own Anthropic or OpenAI key as the AI source in Settings › AI.`,
    )
    this.ramGB = ramGB
    this.neededGB = neededGB
  }
}
/** Why no model is active on a computer with this much memory. */
export function noLocalModelError(ramGB: number, tiers: readonly { minRamGB: number }[]): Error {
  const needed = Math.min(...tiers.map((tier) => tier.minRamGB))
  return tiers.length && ramGB < needed ? new LocalModelNoMemoryError(ramGB, needed) : new LocalModelMissingError()
}

export type JsonShape = 'object' | 'array'
export interface TextTurn {
  role: AiTurn['role']
  content: string
}
export interface LocalGenerateRequest {
  system: string
  messages: TextTurn[]
  maxTokens: number
  /** The output is held to a JSON value of this shape. */
  json: JsonShape | false
  jsonSchema?: object
  temperature: number
}
export interface LocalGenerateResult {
  text: string
  stopReason: 'end_turn' | 'max_tokens' | 'aborted' | 'model_context_window_exceeded'
  inputTokens: number
  outputTokens: number
  totalMs: number
  ttftMs?: number | null
}
export interface LocalEngine {
  generate(request: LocalGenerateRequest, options: { signal?: AbortSignal; onText?: (piece: string) => void }): Promise<LocalGenerateResult>
}
export interface LocalRuntime {
  installed(): boolean
  /** Written into answers, such as "qwen3-4b". */
  modelLabel(): string
  contextTokens?(): number
  engine(): Promise<LocalEngine>
}

let runtime: LocalRuntime = {
  installed: () => false,
  modelLabel: () => 'none',
  engine: async () => {
    throw new LocalModelMissingError()
  },
}
export function setLocalRuntime(installed: LocalRuntime): void {
  runtime = installed
}
export const getLocalRuntime = (): LocalRuntime => runtime

/** How much text the model on this device can read at once; null when nobody knows. */
export function localContextTokens(): number | null {
  try {
    const tokens = runtime.contextTokens?.()
    return tokens && tokens > 0 ? tokens : null
  } catch {
    return null
  }
}
