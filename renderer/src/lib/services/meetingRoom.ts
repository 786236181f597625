// The way into a meeting. The rooms of the application provide theirs when they are there; without them only a link opens.
import { roomOfLink } from '../../../../shared/meetings/room.ts'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { openAddress } from './openAddress.ts'

export interface MeetingDetails {
  blockId: string
  seriesId: string | null
  agenda: string | null
  invitees: string[]
}
export interface MeetingRooms {
  /** Without a title it is named after the booked meeting of that room. */
  join(roomId: string, title?: string, details?: MeetingDetails): unknown
  /** Records a call that takes place in another program. */
  record?(meeting: { title: string; blockId: string; seriesId: string | null; agenda: string | null }): unknown
}

let rooms: MeetingRooms | null = null
export function provideMeetingRooms(provided: MeetingRooms | null): void {
  rooms = provided
}
/** False for an address that leads into no room. */
export function joinByLink(address: string): boolean {
  const roomId = roomOfLink(address)
  if (roomId) void rooms?.join(roomId)
  return roomId !== null
}
export const meetingRooms = (): MeetingRooms | null => rooms

export const canJoin = ({ meeting }: Pick<TimeBlock, 'meeting'>): boolean =>
  meeting !== null && Boolean(meeting.joinUrl || (rooms && meeting.roomId))

export async function joinMeeting({ id, title, seriesId, meeting }: TimeBlock): Promise<void> {
  if (meeting?.joinUrl) return openAddress(meeting.joinUrl)
  if (!meeting?.roomId) return
  const { roomId, agenda = null, invitees } = meeting
  await rooms?.join(roomId, title || 'Meeting', { blockId: id, seriesId, agenda, invitees })
}
