// Brings the rooms to life: their frames, the ways into them from other screens, and links from outside.
import { api } from '../lib/api/index.ts'
import { provideDocumentMeetings } from '../lib/documents/actions.ts'
import { readLastTalk } from '../lib/peers/lastTalk.ts'
import { askToConfirm, inTurn } from '../lib/prompt/prompts.ts'
import { providePeopleCalls } from '../lib/services/callPeople.ts'
import { provideDeskAction } from '../lib/services/deskActions.ts'
import { provideMeetingRooms } from '../lib/services/meetingRoom.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { joinMeetingRoom, launchMeeting } from './launch/launch.ts'
import { withdrawMeetingAccess } from './launch/withdrawAccess.ts'
import { startCapture } from './recording.ts'
import { readLastRoom } from './room/lastRoom.ts'
import { useMeetingRoomStore } from './room/roomStore.ts'

export function openMeetingRooms(): () => void {
  useMeetingRoomStore.getState().init()
  provideMeetingRooms({
    join: (roomId, title, details) => joinMeetingRoom(roomId, title, details),
    async record(meeting) {
      // Nobody there can be asked by this application, so the user does it.
      const isTold = await askToConfirm({
        title: 'Record this meeting?',
        body: 'Tell the others first that you record it. What is said stays on this computer.',
        confirmLabel: 'They know, record',
      })
      if (isTold) await startCapture(meeting)
    },
  })
  providePeopleCalls({
    async meet({ channelId, title }, people = []) {
      if (!(await launchMeeting({ kind: 'chat', channelId, title }))) return
      for (const person of people) useMeetingRoomStore.getState().invite(person)
    },
  })
  provideDocumentMeetings(async ({ docType, id, title }) => {
    if (docType === 'map' || docType === 'widget') await launchMeeting({ kind: 'standalone', title })
    else await launchMeeting({ kind: docType, id, title })
  })
  provideDeskAction('meeting', {
    run(nodeId) {
      const desk = useNodeStore.getState().nodes.find(({ id }) => id === nodeId)
      return launchMeeting({ kind: 'desk', nodeId, title: desk?.title ?? '' })
    },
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
  const last = await readLastTalk()
  // The user is asked whether the meeting goes on; its guests still look at what was lent.
  if (last?.isRecent && readLastRoom(last.about)) return
  if ((await api.meetings.accessToWithdraw()).length) await withdrawMeetingAccess()
}

export async function receiveMeetings(): Promise<void> {
  // Any site can hold such a link, and whoever sits in its room would see and hear this person at once.
  const offer = async (roomId: string | null) => {
    if (!roomId) return
    const isWanted = await inTurn(() =>
      askToConfirm({
        title: 'Join this meeting?',
        body: 'A link asks you to. Whoever is there sees and hears you as soon as you join.',
        confirmLabel: 'Join',
      }),
    )
    if (isWanted) await joinMeetingRoom(roomId)
  }
  api.meet.onIncomingRoom((roomId) => void offer(roomId))
  void offer(await api.meet.getPending())
}
