// Tells the windows which desks are public, so that one of them keeps their pages up to date.
import { liveDesk } from '../../bridge/families/liveDesk.ts'
import { tellWindows } from '../calls/events.ts'
import { listLiveDesks } from './liveDesks.ts'

export function announceLiveDesks(): void {
  try {
    tellWindows(liveDesk.onDesks, listLiveDesks())
  } catch (error) {
    console.error('[live desks] not announced:', error)
  }
}
