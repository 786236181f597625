// The seam to the model on this device. Whoever runs one installs it here; until then there is none, and requests say so.
import type { JsonShape, LocalGenerateRequest, LocalGenerateResult, TextTurn } from '../../../shared/ai/localModel.ts'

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

export type { JsonShape, LocalGenerateRequest, LocalGenerateResult, TextTurn }

export interface GenerateOptions {
  signal?: AbortSignal
  onText?: (piece: string) => void
  /** Nobody waits for it: what the user asks goes first. */
  isBackground?: boolean
}
export interface LocalEngine {
  generate(request: LocalGenerateRequest, options: GenerateOptions): Promise<LocalGenerateResult>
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
