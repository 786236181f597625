// The ways into a meeting room. Each remembers what the meeting was started from.
import type { ArtifactOrigin, MeetingOrigin } from '../../../../shared/meetings/origin.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { meetingInRoom, placeOf } from '../bookedMeetings.ts'
import { clearMeetingOrigin, isShareableArtifactOrigin, markCalendarOrigin, setMeetingOrigin } from '../origin.ts'
import type { LastRoom } from '../room/lastRoom.ts'
import { useMeetingRoomStore } from '../room/roomStore.ts'

interface MeetingLaunchState {
  /** What the "Start a meeting" dialog asks about. */
  origin: ArtifactOrigin | null
  open(origin: ArtifactOrigin): void
  close(): void
}
export const useMeetingLaunchStore = createWindowStore<MeetingLaunchState>((set) => ({
  origin: null,
  open: (origin) => set({ origin }),
  close: () => set({ origin: null }),
}))

const titleOf = ({ title }: { title: string }) => title.trim() || 'Meeting'

/** Whoever is in a room already is shown it, rather than a button that does nothing. */
function isBusy(roomId?: string): boolean {
  const { status, roomId: current } = useMeetingRoomStore.getState()
  if (status === 'idle') return false
  useViewStore.getState().goMeetings()
  if (roomId !== current) showNotice({ text: 'You are in a meeting already. Leave it to start another one.', icon: 'video_call' }, 8000)
  return true
}
function tellFailure(): void {
  const { error, status } = useMeetingRoomStore.getState()
  if (status !== 'idle') return
  clearMeetingOrigin()
  if (error) showNotice({ text: error, icon: 'error' }, 9000)
}

export async function startArtifactMeeting(origin: MeetingOrigin): Promise<string | null> {
  if (isBusy()) return null
  setMeetingOrigin(origin)
  useViewStore.getState().goMeetings()
  const roomId = await useMeetingRoomStore.getState().start(titleOf(origin))
  if (!roomId) tellFailure()
  return roomId
}

export async function launchMeeting(origin: MeetingOrigin = { kind: 'standalone', title: 'Meeting' }): Promise<string | null> {
  if (!isShareableArtifactOrigin(origin)) return startArtifactMeeting(origin)
  if (!isBusy()) useMeetingLaunchStore.getState().open(origin)
  return null
}

type CalendarFields = Omit<Parameters<typeof markCalendarOrigin>[0], 'title'>
export async function joinMeetingRoom(roomId: string, title?: string, fields: CalendarFields = {}): Promise<void> {
  const booked = title === undefined ? await meetingInRoom(roomId) : null
  if (isBusy(roomId)) return
  const name = titleOf({ title: title ?? booked?.title ?? '' })
  const { agenda = null, invitees } = booked?.meeting ?? {}
  markCalendarOrigin({ title: name, ...(booked && { ...placeOf(booked), agenda, invitees }), ...fields })
  useViewStore.getState().goMeetings()
  if (!(await useMeetingRoomStore.getState().join(roomId, name))) tellFailure()
}

/** Back into a room that the window left without being asked to, with what was written there. */
export async function rejoinMeetingRoom({ roomId, title, origin, notes }: LastRoom): Promise<boolean> {
  if (isBusy(roomId)) return false
  setMeetingOrigin(origin)
  useViewStore.getState().goMeetings()
  const isIn = await useMeetingRoomStore.getState().join(roomId, title)
  if (!isIn) {
    tellFailure()
    return false
  }
  useMeetingRoomStore.getState().setNotes(notes)
  setTimeout(() => tellAlone(roomId), ROSTER_MS)
  return true
}

/** By then the service has said who is there. */
const ROSTER_MS = 3000
function tellAlone(id: string): void {
  const { roomId, participants } = useMeetingRoomStore.getState()
  if (roomId === id && !participants.size) showNotice({ text: 'Nobody else is in this meeting now.', icon: 'person' }, 8000)
}
