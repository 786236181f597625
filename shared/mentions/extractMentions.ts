// The things that a text mentions.
import { type Mention, splitMentionSegments } from './mentions.ts'

/** Each thing once, as it was first named. */
export function extractMentions(text: string): Mention[] {
  const found = new Map<string, Mention>()
  for (const segment of splitMentionSegments(text)) {
    if (segment.type !== 'mention') continue
    const key = `${segment.mention.kind}:${segment.mention.id}`
    if (!found.has(key)) found.set(key, segment.mention)
  }
  return [...found.values()]
}
