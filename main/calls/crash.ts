import type { crash } from '../../bridge/families/crash.ts'
import { recordCrash } from '../upkeep/crashLog.ts'
import { listCrashes, listUnforwarded, markForwarded } from '../upkeep/crashRecords.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof crash> = {
  report(crash) {
    recordCrash({ ...crash, source: 'renderer' })
  },
  list: listCrashes,
  unforwarded: listUnforwarded,
  markForwarded,
}
