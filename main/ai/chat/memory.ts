// Learns from a conversation, in the background, what is worth knowing later.
import type { ChatRequest, ChatResponse } from '../../../shared/assistant/types.ts'
import { backgroundModelAllowed } from '../embedding/index.ts'
import { getClient, replyText, resolveModel } from '../runtime/index.ts'
import { lastUserText } from './prepare.ts'

export const MEMORY_EXTRACT_COOLDOWN_MS = 60_000
export const MEMORY_EXTRACT_MIN_CHARS = 40
const ANSWER_TOKENS = 1024
const CONFIDENCE = 0.75

const lastExtraction = new Map<string, number>()

/** Never fails, and nobody waits for it. A request that the user did not send belongs to the background, with its switch. */
export async function maybeExtractChatMemory(request: ChatRequest, response: ChatResponse, now = Date.now()): Promise<void> {
  const text = lastUserText(request.messages).trim()
  if (!request.includeMemory || !response.ok || text.length < MEMORY_EXTRACT_MIN_CHARS || !backgroundModelAllowed()) return
  const key = request.conversationId || 'unsaved'
  if (now - (lastExtraction.get(key) ?? Number.NEGATIVE_INFINITY) < MEMORY_EXTRACT_COOLDOWN_MS) return
  // A failed attempt counts too: the next message would fail the same way.
  lastExtraction.set(key, now)
  try {
    const { buildChatMemoryPrompt, parseMemoryResponse, addMemories, MEMORY_SYSTEM } = await import('../../knowledge/memory/index.ts')
    const client = getClient()
    if (!client) return
    const message = await client.messages.create({
      model: resolveModel('memory_extract'),
      max_tokens: ANSWER_TOKENS,
      system: MEMORY_SYSTEM,
      messages: [{ role: 'user', content: buildChatMemoryPrompt(text, response.message.content) }],
    })
    const sourceRef = request.conversationId ? `chat:${request.conversationId}` : 'chat'
    addMemories(
      parseMemoryResponse(replyText(message)).map((memory) => ({ ...memory, source: 'extracted', sourceRef, confidence: CONFIDENCE })),
    )
  } catch {
    // The conversation itself went well; the next one gives another chance.
  }
}
