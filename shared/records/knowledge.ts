// Curated knowledge entries that people and the assistant read.

export interface KnowledgeEntry {
  id: string
  title: string
  body: string
  tags: string[]
  pinned: boolean
  createdAt: number
  updatedAt: number
}
export type KnowledgeDraft = Partial<Pick<KnowledgeEntry, 'title' | 'body' | 'tags' | 'pinned'>>
