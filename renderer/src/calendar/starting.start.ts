import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { openAddress } from '../lib/services/meetingRoom.ts'
import { playSonarPing } from '../lib/sound/sounds.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

/** Long enough to be found by somebody who was deep in something else. */
const NOTICE_MS = 5 * 60_000

/** Says in the window that something begins, with the way in. */
export function tellStarts(): () => void {
  return api.calendar.onStart(({ title, joinUrl }) => {
    playSonarPing()
    const action = joinUrl
      ? { label: 'Join', run: () => openAddress(joinUrl) }
      : { label: 'Show', run: () => useViewStore.getState().goCalendar() }
    showNotice({ text: `“${title}” starts now.`, icon: 'event', action }, NOTICE_MS)
  })
}
