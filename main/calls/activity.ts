import type { activity } from '../../bridge/families/activity.ts'
import { notePress, readActivityLog, wipeActivityLog } from '../web/activity/log.ts'
import { setActivityTracking } from '../web/activity/tracker.start.ts'
import type { Handlers } from './handlers.ts'

const done = { ok: true } as const

export const handlers: Handlers<typeof activity> = {
  getState() {
    const { enabled, switches, presses } = readActivityLog()
    return { enabled, switchCount: switches.length, pressCount: presses.length }
  },
  setEnabled(enabled) {
    setActivityTracking(enabled)
    return done
  },
  read: readActivityLog,
  logPress(press) {
    notePress(press)
    return done
  },
  wipe() {
    wipeActivityLog()
    return done
  },
}
