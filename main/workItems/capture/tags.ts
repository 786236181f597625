// Suggests tags that the user has given before and whose words stand in the capture.
import { parseTags } from '../../../shared/workItems/tags.ts'
import { sqlValue } from '../../db/statements.ts'

export interface KnownTag {
  tag: string
  count: number
}

/** Every tag in use, in all organisations. */
export function collectTagVocabulary(): KnownTag[] {
  const stored = sqlValue<[], string>("SELECT tags FROM nodes WHERE kind = 'work_item' AND tags != '' AND trashed_at IS NULL").all()
  const counts = new Map<string, number>()
  for (const tags of stored) for (const tag of parseTags(tags)) counts.set(tag, (counts.get(tag) ?? 0) + 1)
  return [...counts].map(([tag, count]) => ({ tag, count }))
}

const spacedWords = (text: string): string =>
  ` ${text
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim()} `

export function suggestTagsFromText(text: string, vocabulary: readonly KnownTag[], limit = 3): string[] {
  const words = new Set(spacedWords(text).trim().split(' '))
  const stands = ({ tag }: KnownTag) => {
    const own = spacedWords(tag).trim()
    return own !== '' && own.split(' ').every((word) => words.has(word))
  }
  return vocabulary
    .filter(stands)
    .sort((a, b) => b.count - a.count || a.tag.localeCompare(b.tag))
    .slice(0, limit)
    .map(({ tag }) => tag)
}

export function suggestTags(text: string): string[] {
  try {
    return suggestTagsFromText(text, collectTagVocabulary())
  } catch (error) {
    console.warn('[workItems] tags could not be read:', error)
    return []
  }
}
