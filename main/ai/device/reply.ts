// The answer of the model on this device, in the shape of every answer, with a hidden note when it cannot be used.
import type { AiMessage } from '../../../shared/ai/messages.ts'
import type { LocalGenerateResult } from './runtime.ts'

let made = 0
export function toMessage(model: string, { text, stopReason, inputTokens, outputTokens }: LocalGenerateResult): AiMessage {
  return {
    id: `local_msg_${Date.now().toString(36)}_${++made}`,
    type: 'message',
    role: 'assistant',
    model,
    content: [{ type: 'text', text, citations: null }],
    stop_reason: stopReason === 'aborted' ? 'end_turn' : stopReason,
    stop_sequence: null,
    usage: { input_tokens: inputTokens, output_tokens: outputTokens, cache_creation_input_tokens: 0, cache_read_input_tokens: 0 },
  }
}

export const UNUSABLE_KINDS = ['too-long', 'out-of-room', 'shape'] as const
export type UnusableKind = (typeof UNUSABLE_KINDS)[number]
interface Unusable {
  reason: string
  kind: UnusableKind
  /** What the answer should have been: completes "could not write …". */
  contract: string | null
}

const REASON = Symbol.for('ombrix.localUnusable')
const KIND = Symbol.for('ombrix.localUnusableKind')
const CONTRACT = Symbol.for('ombrix.localContract')

/** Last of all: every copy of the answer loses the note. */
export function markUnusable(message: AiMessage, { reason, kind, contract }: Unusable): AiMessage {
  const notes: [symbol, string | null][] = [
    [REASON, reason],
    [KIND, kind],
    [CONTRACT, contract],
  ]
  for (const [key, value] of notes) if (value !== null) Object.defineProperty(message, key, { value })
  return message
}
function noteOf(message: unknown, key: symbol): string | null {
  const value = typeof message === 'object' && message !== null ? (message as Record<symbol, unknown>)[key] : null
  return typeof value === 'string' ? value : null
}
export const localUnusableReason = (message: unknown): string | null => noteOf(message, REASON)
export const localUnusableKind = (message: unknown): UnusableKind | null =>
  UNUSABLE_KINDS.find((kind) => kind === noteOf(message, KIND)) ?? null
export const localContractOf = (message: unknown): string | null => noteOf(message, CONTRACT)
