import type { timeBlocks } from '../../bridge/families/timeBlocks.ts'
import {
  createTimeBlock,
  deleteTimeBlock,
  listBlocksInRange,
  listPlannedTasks,
  materializeRecurringBlocks,
  restoreTimeBlock,
  updateTimeBlock,
} from '../calendar/blocks.ts'
import { byOrigin } from '../db/origin.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof timeBlocks> = {
  list(fromMs, toMs) {
    materializeRecurringBlocks(Date.now(), toMs)
    return listBlocksInRange(fromMs, toMs)
  },
  planned: () => listPlannedTasks(),
  create: (draft, origin) => byOrigin(origin, () => createTimeBlock(draft)),
  update: (id, patch, origin) => byOrigin(origin, () => updateTimeBlock(id, patch)),
  restore: (id, scope) => restoreTimeBlock(id, scope === 'series' ? 'series' : 'one'),
  delete: (id, scope, origin) => byOrigin(origin, () => deleteTimeBlock(id, scope === 'series' ? 'series' : 'one')),
}
