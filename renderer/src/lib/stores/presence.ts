// Who of the team is here. Without a connection to the team nobody is, and the own state stays on this device.
import type { Tone } from '../kit/tones.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export type PresenceStatus = 'online' | 'away' | 'focus' | 'busy' | 'offline'
export interface PresencePeer {
  accountId: string
  handle: string
  firstName?: string
  lastName?: string
  name?: string
  status: PresenceStatus
  workingOn?: string | null
  location?: { kind: string; id: string } | null
}

export const PRESENCE: Readonly<Record<PresenceStatus, { label: string; tone: Tone }>> = {
  online: { label: 'Online', tone: 'emerald' },
  away: { label: 'Away', tone: 'amber' },
  focus: { label: 'In focus', tone: 'violet' },
  busy: { label: 'Busy', tone: 'rose' },
  offline: { label: 'Offline', tone: 'stone' },
}

interface Presence {
  peers: Record<string, PresencePeer>
  myStatus: PresenceStatus
  myInvisible: boolean
  setStatus(status: PresenceStatus): void
  setInvisible(invisible: boolean): void
}

export const usePresenceStore = createWindowStore<Presence>((set) => ({
  peers: {},
  myStatus: 'online',
  myInvisible: false,
  setStatus: (myStatus) => set({ myStatus }),
  setInvisible: (myInvisible) => set({ myInvisible }),
}))
