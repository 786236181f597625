// A knock: somebody would like a word, without ringing.
import { postLiveNotification } from '../lib/notice/liveNotification.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { askForText } from '../lib/prompt/prompts.ts'
import { onRealtime } from '../lib/realtime/handlers.ts'
import { sendKnock, useRealtimeStore } from '../lib/realtime/socket.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { usePresenceStore } from '../lib/stores/presence.ts'
import { writeTo } from '../messages/index.ts'
import { type CallPeer, calledName } from './callState.ts'
import { useCallStore } from './callStore.ts'

const LONGEST_NOTE = 500

export interface IncomingKnock {
  from: CallPeer
  note: string
}
interface KnockState {
  incoming: IncomingKnock | null
  /** Asks for a few words first; nobody has to write any. */
  knock(person: CallPeer): Promise<void>
  reply(): Promise<void>
  callBack(): Promise<void>
  dismiss(): void
}

export const useKnockStore = createWindowStore<KnockState>((set, get) => {
  const take = () => {
    const { incoming } = get()
    set({ incoming: null })
    return incoming?.from
  }
  return {
    incoming: null,
    async knock(person) {
      const name = calledName(usePresenceStore.getState().peers[person.accountId] ?? person, 'them')
      const note = await askForText({
        title: `Knock ${name}`,
        placeholder: 'What is it about? (optional)',
        confirmLabel: 'Knock',
      })
      if (note === null) return
      if (useRealtimeStore.getState().state !== 'open') {
        return showNotice({ text: `You are not connected, so ${name} did not hear you. Try again in a moment.`, icon: 'error' }, 9000)
      }
      sendKnock(person.accountId, note.trim().slice(0, LONGEST_NOTE))
      showNotice({ text: `You knocked. ${name} sees it now.`, icon: 'door_front' }, 6000)
    },
    async reply() {
      const from = take()
      if (from) await writeTo(from.handle)
    },
    async callBack() {
      const from = take()
      if (from) await useCallStore.getState().startCall(from, 'video')
    },
    dismiss: () => set({ incoming: null }),
  }
})

export function hearKnocks(): () => void {
  return onRealtime('knock', ({ from, note }) => {
    if (typeof from?.accountId !== 'string') return
    const words = typeof note === 'string' ? note : ''
    useKnockStore.setState({ incoming: { from, note: words } })
    postLiveNotification(`${calledName(from, 'Someone')} knocked`, words || 'wants to reach you', { tag: `knock-${from.accountId}` })
  })
}
