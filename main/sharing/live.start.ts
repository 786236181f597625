import { announceLiveDesks } from './announce.ts'
import { listLiveDesks, recordCheck } from './liveDesks.ts'

export function noteLiveDesks(): void {
  recordCheck('*', `main: app started, ${listLiveDesks().length} live`)
  announceLiveDesks()
}
export { announceLiveDesks }
