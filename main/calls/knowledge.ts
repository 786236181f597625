import type { knowledge } from '../../bridge/families/knowledge.ts'
import { deleteKnowledge, getKnowledge, listKnowledge, searchKnowledge } from '../db/knowledge.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Pick<Handlers<typeof knowledge>, 'list' | 'get' | 'search' | 'delete'> = {
  list: () => listKnowledge(),
  get: getKnowledge,
  search: (text) => searchKnowledge(text),
  delete: deleteKnowledge,
}
