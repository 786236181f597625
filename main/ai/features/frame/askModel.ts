// One question to a model, as most features ask it. A feature is then a prompt, a reader of the answer, and its sentences.
import type { AiRequest } from '../../../../shared/ai/messages.ts'
import { getClient, NO_ANTHROPIC_KEY, replyText, resolveModel } from '../../runtime/index.ts'

export type Purpose = Parameters<typeof resolveModel>[0]
export interface ModelQuestion {
  purpose: Purpose
  maxTokens: number
  system: AiRequest['system']
  content: AiRequest['messages'][number]['content']
  /** What the user reads instead of an answer. Without a sentence of its own, an answer that was cut off is taken as it is. */
  sentences: { refused: string; tooLong?: string; cutOff?: string; empty: string }
}
export type ModelAnswer = { ok: true; text: string } | { ok: false; error: string; needsApiKey?: true }

export async function askModel({ purpose, maxTokens, system, content, sentences }: ModelQuestion): Promise<ModelAnswer> {
  const client = getClient()
  if (!client) return { ok: false, needsApiKey: true, error: NO_ANTHROPIC_KEY }
  try {
    const model = resolveModel(purpose)
    const reply = await client.messages.create({ model, max_tokens: maxTokens, system, messages: [{ role: 'user', content }] })
    const problem = {
      refusal: sentences.refused,
      model_context_window_exceeded: sentences.tooLong,
      max_tokens: sentences.cutOff,
    }[String(reply.stop_reason)]
    if (problem) return { ok: false, error: problem }
    const text = replyText(reply, '').trim()
    return text ? { ok: true, text } : { ok: false, error: sentences.empty }
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}
