// Serves one request with the model on this device: asks once more when the answer is not the JSON that was wanted, keeps
// what is whole of a cut one, and takes invented specifics out of written text.
import { featureForPurpose } from '../../../shared/ai/features.ts'
import type { AiMessage, AiRequest } from '../../../shared/ai/messages.ts'
import {
  contractFor,
  isContentWriting,
  parseStructured,
  reviewOutput,
  salvageTruncated,
  suppliedText,
  withSmallRule,
} from '../review/index.ts'
import { purposeOfModel } from '../runtime/routing.ts'
import { emitGrounding } from '../runtime/sinks.ts'
import type { CallOptions } from '../runtime/types.ts'
import { jsonIntent } from './jsonIntent.ts'
import { markUnusable, toMessage, type UnusableKind } from './reply.ts'
import { flattenRequest } from './request.ts'
import type { JsonShape, LocalGenerateResult, LocalRuntime, TextTurn } from './runtime.ts'

type Attempt = Pick<LocalGenerateResult, 'text' | 'stopReason' | 'inputTokens' | 'outputTokens'>
export interface TraceEntry {
  purpose: string
  shape: JsonShape | null
  contract: string | null
  systemChars: number
  streamed: boolean
  first: Attempt
  problem?: string
  retry?: Attempt
  retryProblem?: string
  salvaged?: string[]
  ok?: boolean
}
let traceSink: ((entry: TraceEntry & { at: string }) => void) | null = null
export function setLocalTraceSink(sink: typeof traceSink): void {
  traceSink = sink
}

const attemptOf = ({ text, stopReason, inputTokens, outputTokens }: LocalGenerateResult): Attempt => ({
  text,
  stopReason,
  inputTokens,
  outputTokens,
})
const OVERFLOW = 'model_context_window_exceeded'
/** A runaway first answer must not fill the second question. */
const MOST_ECHO = 2000

export async function runLocal(runtime: LocalRuntime, body: AiRequest, { signal, onText }: CallOptions = {}): Promise<AiMessage> {
  const purpose = purposeOfModel(body.model)
  const { system, turns, maxTokens } = flattenRequest(body)
  const shape = jsonIntent(system, turns.findLast(({ role }) => role === 'user')?.content ?? '')
  const contract = shape && contractFor(purpose, system)
  const writes = isContentWriting(system)
  const engine = await runtime.engine()
  const model = `local:${runtime.modelLabel()}`

  const generate = (messages: TextTurn[], listener?: typeof onText) =>
    engine.generate(
      { system: writes ? withSmallRule(system) : system, messages, maxTokens, json: shape ?? false, temperature: shape ? 0.1 : 0.3 },
      { signal, onText: listener, isBackground: featureForPurpose(purpose) === 'background' },
    )
  const trace = (seen: Partial<TraceEntry>) => {
    try {
      const about = { purpose, shape, contract: contract?.id ?? null, systemChars: system.length, streamed: onText !== undefined }
      traceSink?.({ at: new Date().toISOString(), ...about, first: attemptOf(first), ...seen })
    } catch {}
  }
  const reviewed = (result: LocalGenerateResult): AiMessage => {
    if (!writes || !result.text) return toMessage(model, result)
    const supplied = suppliedText(system, turns)
    const review = reviewOutput(result.text, supplied, true)
    emitGrounding({ ...review, feature: featureForPurpose(purpose), path: 'local', original: result.text, supplied, applied: true })
    return toMessage(model, { ...result, text: review.text })
  }

  const first = await generate(turns, onText)
  if (!shape) {
    trace({ ok: true })
    return reviewed(first)
  }
  // Whoever stopped the request wants no second attempt, and no question about the cloud either.
  if (signal?.aborted) return toMessage(model, first)
  const parsed = parseStructured(first.text, shape, purpose, system)
  if (parsed.ok) {
    trace({ ok: true })
    return reviewed({ ...first, text: parsed.text, stopReason: 'end_turn' })
  }
  const unusable = (result: LocalGenerateResult, kind: UnusableKind, reason: string) =>
    markUnusable(toMessage(model, result), { reason, kind, contract: parsed.contract?.describe ?? null })
  if (first.stopReason === OVERFLOW) {
    trace({ problem: 'context window exceeded', ok: false })
    return unusable(first, 'too-long', 'the request is longer than the on-device model can read at once')
  }

  const echo = first.text.length > MOST_ECHO ? `${first.text.slice(0, MOST_ECHO)}…` : first.text
  const retry = await generate([
    ...turns,
    { role: 'assistant', content: echo },
    {
      role: 'user',
      content: `That reply was not usable: ${parsed.problem}. Reply again with ONLY the corrected JSON ${shape}, following the format in the instructions exactly.`,
    },
  ])
  const totals = {
    inputTokens: first.inputTokens + retry.inputTokens,
    outputTokens: first.outputTokens + retry.outputTokens,
    totalMs: first.totalMs + retry.totalMs,
  }
  if (signal?.aborted) return toMessage(model, { ...first, ...totals })
  const again = parseStructured(retry.text, shape, purpose, system)
  const seen = { problem: parsed.problem, retry: attemptOf(retry), ...(again.ok ? {} : { retryProblem: again.problem }) }
  if (again.ok) {
    trace({ ...seen, ok: true })
    return reviewed({ ...retry, ...totals, text: again.text, stopReason: 'end_turn' })
  }
  const saved = parsed.cutOff ? salvageTruncated(first.text, shape, purpose, system) : null
  trace({ ...seen, ...(saved ? { salvaged: saved.repairs } : {}), ok: saved !== null })
  if (saved) return reviewed({ ...first, ...totals, text: saved.text, stopReason: 'end_turn' })

  const noRoom = retry.stopReason === OVERFLOW
  const cutAgain = parsed.cutOff && (retry.stopReason === 'max_tokens' || !retry.text.trim())
  return unusable({ ...first, ...totals }, noRoom || cutAgain ? 'out-of-room' : 'shape', noRoom ? parsed.problem : again.problem)
}
