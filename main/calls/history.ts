import type { history } from '../../bridge/families/history.ts'
import { getRecentHistory, recordHistory } from '../db/history.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof history> = {
  record: (url, title, deskId, countsAsVisit) => recordHistory(url, title, deskId, countsAsVisit ?? true),
  recent: getRecentHistory,
}
