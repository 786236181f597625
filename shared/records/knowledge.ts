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
/** `id`: that of an entry which was deleted and comes back, so that answers which name it still find it. */
export type KnowledgeDraft = Partial<Pick<KnowledgeEntry, 'id' | 'title' | 'body' | 'tags' | 'pinned'>>
