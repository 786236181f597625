// The way back into a call or a meeting that the window left in the middle, as by a crash.
import { forgetLastTalk, readLastTalk } from '../lib/peers/lastTalk.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { type LastRoom, readLastRoom, rejoinMeetingRoom, saveNotesAlone, withdrawMeetingAccess } from '../meetings/index.ts'
import { type LastCall, readLastCall } from './callState.ts'
import { useCallStore } from './callStore.ts'

interface ReturnState {
  room: LastRoom | null
  call: LastCall | null
  goBack(): Promise<void>
  dismiss(): Promise<void>
}
/** What was written in the room stays in its note until it is a document. */
async function giveUp(room: LastRoom | null): Promise<void> {
  if (room) await saveNotesAlone({ title: room.title, notes: room.notes, moments: room.moments, time: room.joinedAt })
  forgetLastTalk()
  if (room) await withdrawMeetingAccess()
}

export const useReturnStore = createWindowStore<ReturnState>((set, get) => ({
  room: null,
  call: null,
  async goBack() {
    const { room, call } = get()
    set({ room: null, call: null })
    if (call) {
      forgetLastTalk()
      await useCallStore.getState().startCall(call.peer, call.media)
    }
    if (room && !(await rejoinMeetingRoom(room))) await giveUp(room)
  },
  async dismiss() {
    const { room } = get()
    set({ room: null, call: null })
    await giveUp(room)
  },
}))

export async function findLastTalk(): Promise<void> {
  const last = await readLastTalk()
  if (!last) return
  const room = readLastRoom(last.about)
  if (last.isRecent) useReturnStore.setState({ room, call: readLastCall(last.about) })
  else await giveUp(room)
}
