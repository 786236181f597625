// Which booked meeting a record belongs to. By it the next meeting of a series knows what the last one left open.
import type { TimeBlock } from '../../../shared/records/timeBlock.ts'
import { addDays } from '../../../shared/workItems/due.ts'
import { api } from '../lib/api/index.ts'

/** Who begins a little early, or late, still means that one. */
const AROUND_MS = 15 * 60_000

async function readMeetings(from: number, to: number): Promise<TimeBlock[]> {
  const blocks = await api.timeBlocks.list(from, to).catch((error: unknown) => {
    console.warn('[meetings] the calendar could not be read:', error)
    return []
  })
  return blocks.filter(({ meeting }) => meeting !== null)
}

/** The one that takes place at that moment, or is about to. */
export async function meetingAt(time: number): Promise<TimeBlock | null> {
  const near = await readMeetings(time - AROUND_MS, time + AROUND_MS)
  return near.sort((a, b) => Math.abs(a.startMs - time) - Math.abs(b.startMs - time))[0] ?? null
}

/** Whoever comes by a link, or from a reminder, knows nothing but the room. All of a series share theirs. */
export async function meetingInRoom(roomId: string, now = Date.now()): Promise<TimeBlock | null> {
  const near = (await readMeetings(addDays(now, -1), addDays(now, 1))).filter(({ meeting }) => meeting?.roomId === roomId)
  return near.sort((a, b) => Math.abs(a.startMs - now) - Math.abs(b.startMs - now))[0] ?? null
}

/** The newest first. */
export const recentMeetings = async (now: number): Promise<TimeBlock[]> =>
  (await readMeetings(addDays(now, -14), now)).filter(({ startMs }) => startMs <= now).reverse()

export async function findMeeting(blockId: string, around: number): Promise<TimeBlock | null> {
  return (await readMeetings(addDays(around, -15), addDays(around, 2))).find(({ id }) => id === blockId) ?? null
}

export const placeOf = (block: TimeBlock | null | undefined) => (block ? { blockId: block.id, seriesId: block.seriesId } : {})
