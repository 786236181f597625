import type { trail } from '../../bridge/families/trail.ts'
import { getRecentActivity, recordActivity } from '../db/trail.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Omit<Handlers<typeof trail>, 'summarize'> = {
  record: recordActivity,
  recent: (taskId, sinceMs, limit) => getRecentActivity({ taskId, sinceMs, limit }),
}
