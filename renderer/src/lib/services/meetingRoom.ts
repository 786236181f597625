// The way into a meeting. The rooms of the application provide theirs when they are there; without them only a link opens.
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { api } from '../api/index.ts'
import { showNotice } from '../notice/notices.ts'

export interface MeetingDetails {
  blockId: string
  seriesId: string | null
  agenda: string | null
  invitees: string[]
}
export interface MeetingRooms {
  join(roomId: string, title: string, details: MeetingDetails): unknown
  /** Records a call that takes place in another program. */
  record?(meeting: { title: string; blockId: string; seriesId: string | null; agenda: string | null }): unknown
}

let rooms: MeetingRooms | null = null
export function provideMeetingRooms(provided: MeetingRooms | null): void {
  rooms = provided
}
export const meetingRooms = (): MeetingRooms | null => rooms

export const canJoin = ({ meeting }: Pick<TimeBlock, 'meeting'>): boolean => meeting !== null && Boolean(meeting.joinUrl || rooms)

export async function openAddress(address: string): Promise<void> {
  const answer = await api.files.openExternal(address).catch((error: unknown) => ({ ok: false as const, error: String(error) }))
  if (!answer.ok) showNotice({ text: answer.error, icon: 'error' }, 9000)
}

export async function joinMeeting({ id, title, seriesId, meeting }: TimeBlock): Promise<void> {
  if (meeting?.joinUrl) return openAddress(meeting.joinUrl)
  if (!meeting) return
  const { roomId, agenda = null, invitees } = meeting
  await rooms?.join(roomId, title || 'Meeting', { blockId: id, seriesId, agenda, invitees })
}
