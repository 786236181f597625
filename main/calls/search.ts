import type { search } from '../../bridge/families/search.ts'
import { searchAll } from '../knowledge/search/index.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof search> = { query: (text) => searchAll(text) }
