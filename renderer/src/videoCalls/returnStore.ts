// The way back into a call or a meeting that the window left in the middle, as by a crash.
import { takeLastTalk } from '../lib/peers/lastTalk.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { type LastRoom, readLastRoom, rejoinMeetingRoom, saveNotesAlone } from '../meetings/index.ts'
import { type LastCall, readLastCall, useCallStore } from './callStore.ts'

interface ReturnState {
  room: LastRoom | null
  call: LastCall | null
  goBack(): Promise<void>
  dismiss(): void
}
const keepNotes = ({ title, notes, moments, joinedAt }: LastRoom) => saveNotesAlone({ title, notes, moments, time: joinedAt })

export const useReturnStore = createWindowStore<ReturnState>((set, get) => ({
  room: null,
  call: null,
  async goBack() {
    const { room, call } = get()
    set({ room: null, call: null })
    if (call) await useCallStore.getState().startCall(call.peer, call.media)
    if (room && !(await rejoinMeetingRoom(room))) await keepNotes(room)
  },
  dismiss() {
    const { room } = get()
    set({ room: null, call: null })
    if (room) void keepNotes(room)
  },
}))

export async function findLastTalk(): Promise<void> {
  const last = await takeLastTalk()
  if (!last) return
  const room = readLastRoom(last.about)
  if (last.isRecent && useAccountStore.getState().sessionToken) useReturnStore.setState({ room, call: readLastCall(last.about) })
  else if (room) await keepNotes(room)
}
