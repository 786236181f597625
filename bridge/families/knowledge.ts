// Entries of the knowledge store.
import type { KnowledgeDraft, KnowledgeEntry } from '../../shared/records/knowledge.ts'
import { call, object, type Page, string } from '../family.ts'

export const knowledge = {
  list: call<() => KnowledgeEntry[]>(null),
  get: call<(id: string) => KnowledgeEntry | null>([string]),
  search: call<(text: string) => KnowledgeEntry[]>([string]),
  create: call<(draft: KnowledgeDraft) => KnowledgeEntry>([object]),
  update: call<(id: string, patch: KnowledgeDraft) => KnowledgeEntry | null>([string, object]),
  delete: call<(id: string) => boolean>([string]),
  /** Reads the meanings of what is new; the reason says why it ended early. */
  reindex: call<() => { embedded: number; reason?: string }>(null),
  semanticActive: call<() => boolean>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly knowledge: Page<typeof knowledge>
  }
}
