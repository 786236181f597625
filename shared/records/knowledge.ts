// Curated knowledge entries that people and the assistant read.

export interface KnowledgeEntry {
  id: string
  title: string
  body: string
  tags: string[]
  pinned: boolean
  createdAt: number
  updatedAt: number
  /** What of the workspace it mirrors: its words are written anew whenever that changes. */
  source?: { kind: string; id: string }
}
export type KnowledgeDraft = Partial<Pick<KnowledgeEntry, 'title' | 'body' | 'tags' | 'pinned'>>
