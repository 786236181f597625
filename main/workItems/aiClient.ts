// One question to a model whose answer is a JSON object. Everything here works without a model as well.
import { isObject } from '../../shared/records/common.ts'
import { extractModelJson } from '../ai/review/index.ts'
import { getClient, replyText, resolveModel } from '../ai/runtime/index.ts'

interface Question {
  purpose: 'intent_classify' | 'capture_cleanup'
  system: string
  text: string
  maxTokens: number
}

/** null without a model, after a failure, and when the answer holds no such object. */
export async function askForJson({ purpose, system, text, maxTokens }: Question): Promise<Record<string, unknown> | null> {
  try {
    const client = getClient()
    if (!client) return null
    const model = resolveModel(purpose)
    const reply = await client.messages.create({ model, system, max_tokens: maxTokens, messages: [{ role: 'user', content: text }] })
    const value: unknown = JSON.parse(extractModelJson(replyText(reply, '\n')) ?? 'null')
    return isObject(value) ? value : null
  } catch (error) {
    console.warn(`[workItems] ${purpose} was not answered: ${error instanceof Error ? error.message : error}`)
    return null
  }
}
