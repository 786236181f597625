// Free tags of a work item: one text, separated by commas.
const LONGEST = 40

export const normalizeTag = (tag: string): string =>
  tag.trim().replace(/^#+/, '').trim().replace(/\s+/g, ' ').toLowerCase().slice(0, LONGEST)

export const parseTags = (stored: string | null | undefined): string[] => [
  ...new Set((stored ?? '').split(',').map(normalizeTag).filter(Boolean)),
]

export const formatTags = (tags: readonly string[]): string | null => parseTags(tags.join(',')).join(', ') || null
