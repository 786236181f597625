import type { knowledge } from '../../bridge/families/knowledge.ts'
import { deleteKnowledge, getKnowledge, listKnowledgeBriefly } from '../db/knowledge.ts'
import { createKnowledge, updateKnowledge } from '../knowledge/entries/index.ts'
import { searchEntries } from '../knowledge/search/entries.ts'
import { meanings } from '../knowledge/vectors/index.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof knowledge> = {
  list: () => listKnowledgeBriefly(),
  get: getKnowledge,
  search: searchEntries,
  create(draft) {
    const entry = createKnowledge(draft)
    readSoon()
    return entry
  },
  update(id, patch) {
    const entry = updateKnowledge(id, patch)
    if (entry) readSoon()
    return entry
  },
  delete: deleteKnowledge,
  reindex: () => meanings().refresh('knowledge'),
  semanticActive: () => meanings().isActive('knowledge'),
}

/** The user does not wait for the meaning of what they wrote. */
function readSoon(): void {
  meanings()
    .refresh('knowledge')
    .catch((error) => console.error('[knowledge] meanings could not be read:', error))
}
