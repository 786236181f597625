import type { wireRuns } from '../../bridge/families/wireRuns.ts'
import { isObject } from '../../shared/records/common.ts'
import { listWireRunsByWire, recordWireRun } from '../db/widgetLinks.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof wireRuns> = {
  record(run) {
    if (isObject(run) && typeof run.wireId === 'string') recordWireRun(run)
  },
  listByWire: (wireId, limit) => listWireRunsByWire(wireId, limit ?? undefined),
}
