// Meetings that were booked or moved outside the calendar, in Focus for one.
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { areInvitedSoon, type Offer, tellOfChange, withdraw } from './booking.ts'

interface Change {
  /** As the guests know it. */
  before: TimeBlock
  now: TimeBlock
  offer: Offer | null
}
/** By the room: a missed meeting that gets new time is another block in the same one. */
const latest = new Map<string, Change>()

const withoutGuests = (block: TimeBlock): TimeBlock => ({ ...block, meeting: block.meeting && { ...block.meeting, invitees: [] } })

export function tellOfChangeElsewhere(was: TimeBlock | null, now: TimeBlock): void {
  const room = now.meeting?.roomId
  if (!room) return
  const last = latest.get(room)
  // Changed again, or back, before anybody was told: one letter says it all, or none.
  const isUntold = last?.now.id === was?.id && last?.now.updatedAt === was?.updatedAt && last && !withdraw(last.offer)
  const before = isUntold ? last.before : (was ?? withoutGuests(now))
  latest.set(room, { before: areInvitedSoon(now) ? now : before, now, offer: tellOfChange(before, now) })
}
