// Learns from a conversation, in the background, what is worth knowing later.
import type { ChatRequest, ChatResponse } from '../../../shared/assistant/types.ts'
import { recordAiUsage } from '../../upkeep/usage.ts'
import { findService } from '../prompt/neighbours.ts'
import { getClient, replyText, resolveModel } from '../runtime/index.ts'
import { lastUserText } from './prepare.ts'

export const MEMORY_EXTRACT_COOLDOWN_MS = 60_000
export const MEMORY_EXTRACT_MIN_CHARS = 40
const ANSWER_TOKENS = 1024
const CONFIDENCE = 0.75

const lastExtraction = new Map<string, number>()

type MemoryDraft = Record<'kind' | 'text' | 'subject' | 'due', string>
const files = () => import.meta.glob('../../knowledge/memory/index.ts')

/** Never fails, and nobody waits for it. */
export async function maybeExtractChatMemory(request: ChatRequest, response: ChatResponse, now = Date.now()): Promise<void> {
  const text = lastUserText(request.messages).trim()
  if (!request.includeMemory || !response.ok || text.length < MEMORY_EXTRACT_MIN_CHARS) return
  const key = request.conversationId || 'unsaved'
  if (now - (lastExtraction.get(key) ?? Number.NEGATIVE_INFINITY) < MEMORY_EXTRACT_COOLDOWN_MS) return
  // A failed attempt counts too: the next message would fail the same way.
  lastExtraction.set(key, now)
  try {
    const buildPrompt = await findService<(user: string, assistant: string) => string>(files(), 'buildChatMemoryPrompt')
    const parse = await findService<(raw: string) => MemoryDraft[]>(files(), 'parseMemoryResponse')
    const add = await findService<(memories: object[]) => unknown>(files(), 'addMemories')
    const [load] = Object.values(files())
    const client = getClient()
    if (!buildPrompt || !parse || !add || !load || !client) return
    const { MEMORY_SYSTEM } = (await load()) as { MEMORY_SYSTEM: string }
    const message = await client.messages.create({
      model: resolveModel('memory_extract'),
      max_tokens: ANSWER_TOKENS,
      system: MEMORY_SYSTEM,
      messages: [{ role: 'user', content: buildPrompt(text, response.message.content) }],
    })
    recordAiUsage(message.model, message.usage.input_tokens, message.usage.output_tokens)
    const sourceRef = request.conversationId ? `chat:${request.conversationId}` : 'chat'
    add(parse(replyText(message)).map((memory) => ({ ...memory, source: 'extracted', sourceRef, confidence: CONFIDENCE })))
  } catch {
    // The conversation itself went well; the next one gives another chance.
  }
}
