import type { context } from '../../bridge/families/context.ts'
import { getChangesSinceVisit, getObjectHealth } from '../db/decisions.ts'
import { markReviewed } from '../db/events.ts'
import { relatedObjectIds } from '../db/relationships.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof context> = {
  related: relatedObjectIds,
  health: getObjectHealth,
  markReviewed,
  resumeSummary: getChangesSinceVisit,
}
