// Which desks have a public page that follows them, as the core announces them.
import type { LiveDeskRecord } from '../../../../bridge/families/liveDesk.ts'
import { api } from '../../lib/api/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

export const usePublishedDesks = createWindowStore<{ deskIds: readonly string[] }>(() => ({ deskIds: [] }))

const note = (text: string) => void api.liveDesk.note('*', text).catch(() => {})
let announced = 0

/** Announcements in another order restart nothing. */
export function takeAnnouncement(desks: readonly Pick<LiveDeskRecord, 'deskId'>[]): void {
  const deskIds = desks.map(({ deskId }) => deskId).sort()
  if (deskIds.length !== announced) note(`renderer: announced ${deskIds.length}`)
  announced = deskIds.length
  const known = usePublishedDesks.getState().deskIds
  if (deskIds.join() !== known.join()) usePublishedDesks.setState({ deskIds })
}

export function followPublishedDesks(): () => void {
  const stop = api.liveDesk.onDesks(takeAnnouncement)
  note('renderer: host listening')
  return stop
}
