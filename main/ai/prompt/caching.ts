// Marks the part of a prompt that stays the same from call to call, so that the provider reads it from its cache.
import type { AiTurn, TextBlock } from '../../../shared/ai/messages.ts'

const CACHE = { type: 'ephemeral' } as const

export const cacheable = (text: string): TextBlock => ({ type: 'text', text, cache_control: CACHE })
export const plain = (text: string): TextBlock => ({ type: 'text', text })

/** What changes with every turn belongs into the suffix: a cached prefix must keep matching to its last character. */
export const cachedSystem = (stablePrefix: string, dynamicSuffix = ''): TextBlock[] => [
  ...(stablePrefix ? [cacheable(stablePrefix)] : []),
  ...(dynamicSuffix ? [plain(dynamicSuffix)] : []),
]
export const cachedUserContent = (context: string, tail: string): TextBlock[] => [
  ...(context.trim() ? [cacheable(context)] : []),
  plain(tail),
]

export function withCacheBreakpoint(messages: AiTurn[], index: number): AiTurn[] {
  const message = messages[index]
  if (!message) return messages
  const { content } = message
  const last = typeof content === 'string' ? null : content.at(-1)
  if (typeof content === 'string') {
    return content ? messages.with(index, { ...message, content: [cacheable(content)] }) : messages
  }
  if (last?.type !== 'text') return messages
  return messages.with(index, { ...message, content: content.with(-1, { ...last, cache_control: CACHE }) })
}
