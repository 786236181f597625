// The room that a window left in the middle of a meeting, with the notes that the user wrote there.
import type { MeetingOrigin } from '../../../../shared/meetings/origin.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { TalkNote } from '../../lib/peers/lastTalk.ts'

export interface LastRoom {
  roomId: string
  title: string
  origin: MeetingOrigin | null
  notes: string
  moments: readonly number[]
  joinedAt: number
}
export type RoomNote = TalkNote<LastRoom>
export const noteRoom = (room: LastRoom): RoomNote => new TalkNote(room)

export function readLastRoom({ roomId, title, origin, notes, moments, joinedAt }: Record<string, unknown>): LastRoom | null {
  if (typeof roomId !== 'string') return null
  return {
    roomId,
    title: typeof title === 'string' ? title : 'Meeting',
    // Written by this window's own kind alone.
    origin: isObject(origin) && typeof origin.kind === 'string' ? (origin as unknown as MeetingOrigin) : null,
    notes: typeof notes === 'string' ? notes : '',
    moments: Array.isArray(moments) ? moments.filter((moment) => typeof moment === 'number') : [],
    joinedAt: Number(joinedAt) || Date.now(),
  }
}
