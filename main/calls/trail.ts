import type { trail } from '../../bridge/families/trail.ts'
import { summarizeRecentTrail } from '../ai/features/trailSummary.ts'
import { getRecentActivity, recordActivity } from '../db/trail.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof trail> = {
  record: recordActivity,
  recent: (taskId, sinceMs, limit) => getRecentActivity({ taskId, sinceMs, limit }),
  summarize: summarizeRecentTrail,
}
