// What the assistant remembers of the user from one conversation to the next.

export const MEMORY_KINDS = ['commitment', 'preference', 'fact'] as const
export type MemoryKind = (typeof MEMORY_KINDS)[number]

export interface MemoryItem {
  id: string
  kind: MemoryKind
  text: string
  /** The person, organisation or project it concerns; may be empty. */
  subject: string
  /** A deadline in the words in which it was given; may be empty. */
  due: string
  /** `extracted`: a model read it in the user's own material. */
  source: 'user' | 'extracted'
  sourceRef: string
  /** 0 to 1 */
  confidence: number
  active: boolean
  createdAt: number
  updatedAt: number
}
export type MemoryDraft = Pick<MemoryItem, 'kind' | 'text' | 'subject' | 'due'>
/** An absent deadline leaves the known one; an empty one takes it away. */
export type MemoryInput = Pick<MemoryItem, 'kind' | 'text'> &
  Partial<Pick<MemoryItem, 'subject' | 'due' | 'source' | 'sourceRef' | 'confidence'>>
