// Suggests tags that the user has given before and whose words stand in the capture.
import { parseTags } from '../../../shared/workItems/tags.ts'
import { onDatabaseClose } from '../../db/database.ts'
import { sqlValue } from '../../db/statements.ts'

export interface KnownTag {
  tag: string
  count: number
}

/** How often each tag is in use, in all organisations. Read once: going through years of items takes longer than a capture may. */
let counts: Map<string, number> | null = null
export function forgetTags(): void {
  counts = null
}
onDatabaseClose(forgetTags)

function count(stored: string | null | undefined, by: 1 | -1): void {
  for (const tag of parseTags(stored)) counts?.set(tag, (counts.get(tag) ?? 0) + by)
}

/** The store tells when an item gets other tags. */
export function noteTagChange(before: string | null | undefined, after: string | null | undefined): void {
  count(before, -1)
  count(after, 1)
}

export function collectTagVocabulary(): KnownTag[] {
  if (!counts) {
    const stored = sqlValue<[], string>("SELECT tags FROM nodes WHERE kind = 'work_item' AND tags != '' AND trashed_at IS NULL").all()
    counts = new Map()
    for (const tags of stored) count(tags, 1)
  }
  return [...counts].flatMap(([tag, times]) => (times > 0 ? [{ tag, count: times }] : []))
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
