// Brings the rooms to life: their frames, the ways into them from other screens, and links from outside.
import { api } from '../lib/api/index.ts'
import { provideDocumentMeetings } from '../lib/documents/actions.ts'
import { providePeopleCalls } from '../lib/services/callPeople.ts'
import { provideMeetingRooms } from '../lib/services/meetingRoom.ts'
import { joinMeetingRoom, launchMeeting } from './launch/launch.ts'
import { withdrawMeetingAccess } from './launch/withdrawAccess.ts'
import { useMeetingRoomStore } from './room/roomStore.ts'

export function openMeetingRooms(): () => void {
  useMeetingRoomStore.getState().init()
  provideMeetingRooms({ join: (roomId, title, details) => joinMeetingRoom(roomId, title, details) })
  providePeopleCalls({ meet: ({ channelId }) => launchMeeting({ kind: 'chat', channelId, title: 'Chat meeting' }) })
  provideDocumentMeetings(async ({ docType, id, title }) => {
    if (docType === 'map' || docType === 'widget') await launchMeeting({ kind: 'standalone', title })
    else await launchMeeting({ kind: docType, id, title })
  })
  let inRoom = false
  return useMeetingRoomStore.subscribe(({ status }) => {
    const isIn = status === 'in'
    if (inRoom && !isIn) void withdrawMeetingAccess()
    inRoom = isIn
  })
}

/** What was lent for a meeting that ended without a word, as by a crash. */
export async function takeBackLentAccess(): Promise<void> {
  if ((await api.meetings.accessToWithdraw()).length) await withdrawMeetingAccess()
}

export async function receiveMeetings(): Promise<void> {
  const join = (roomId: string | null) => roomId && void joinMeetingRoom(roomId, 'Meeting')
  api.meet.onIncomingRoom(join)
  join(await api.meet.getPending())
}
