// Brings calls and knocks to life, and gives the other screens their buttons.
import { providePeopleCalls } from '../lib/services/callPeople.ts'
import { usePresenceStore } from '../lib/stores/presence.ts'
import type { CallPeer } from './callState.ts'
import { useCallStore } from './callStore.ts'
import { hearKnocks, useKnockStore } from './knockStore.ts'
import { findLastTalk } from './returnStore.ts'

/** Whoever asks often knows the handle alone; the team's presence knows the name. */
const named = (person: CallPeer): CallPeer => ({ ...person, ...usePresenceStore.getState().peers[person.accountId] })

export function takeCalls(): () => void {
  useCallStore.getState().init()
  providePeopleCalls({
    call: (person, media) => useCallStore.getState().startCall(named(person), media),
    knock: (person) => useKnockStore.getState().knock(named(person)),
  })
  return hearKnocks()
}

export const offerTheWayBack = (): Promise<void> => findLastTalk()
