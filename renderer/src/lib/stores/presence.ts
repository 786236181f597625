// Who of the team is here, and what the team sees of the user. Focus sessions and the open desk are announced by themselves.
import { isObject } from '../../../../shared/records/common.ts'
import type { PresencePeer, PresenceStatus } from '../../../../shared/service/people.ts'
import type { Tone } from '../kit/tones.ts'
import type { OwnPresence, ReceivedFrame } from '../realtime/frames.ts'
import { onRealtime } from '../realtime/handlers.ts'
import { sendRealtimeFrame } from '../realtime/socket.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { useViewStore } from '../view/viewStore.ts'
import { useFocusSessionStore } from './focusSession.ts'
import { useNodeStore } from './nodes.ts'

export type { PresencePeer, PresenceStatus } from '../../../../shared/service/people.ts'

export const PRESENCE: Readonly<Record<PresenceStatus, { label: string; tone: Tone }>> = {
  online: { label: 'Online', tone: 'emerald' },
  away: { label: 'Away', tone: 'amber' },
  focus: { label: 'In focus', tone: 'violet' },
  busy: { label: 'Busy', tone: 'rose' },
  offline: { label: 'Offline', tone: 'stone' },
}

interface Presence {
  /** By account. */
  peers: Record<string, PresencePeer>
  myStatus: PresenceStatus
  myWorkingOn: string | null
  myInvisible: boolean
  active: boolean
  start(): void
  stop(): void
  setStatus(status: PresenceStatus, workingOn?: string | null): void
  setInvisible(invisible: boolean): void
}

const INVISIBLE = 'ombri.presence.invisible'
function readInvisible(): boolean {
  try {
    return localStorage.getItem(INVISIBLE) === '1'
  } catch {
    return false
  }
}

type Doing = Pick<OwnPresence, 'status' | 'workingOn'>
export const currentPresenceStatus = (): Doing =>
  useFocusSessionStore.getState().active ? { status: 'focus', workingOn: 'In a focus session' } : { status: 'online', workingOn: null }

export function currentPresenceLocation(): OwnPresence['location'] {
  const { view } = useViewStore.getState()
  // Whoever still looks at the place of a desk that is no longer theirs is not on it.
  const isThere = view.kind === 'task' && useNodeStore.getState().nodes.some(({ id }) => id === view.taskId)
  return isThere ? { kind: 'desk', id: view.taskId } : null
}

const isStatus = (value: unknown): value is PresenceStatus => typeof value === 'string' && Object.hasOwn(PRESENCE, value)
const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null)

function readPeer(value: unknown): PresencePeer | null {
  if (!isObject(value) || typeof value.accountId !== 'string') return null
  const { accountId, handle, firstName, lastName, status, workingOn, location, updatedAt } = value
  return {
    accountId,
    handle: textOrNull(handle) ?? '',
    firstName: textOrNull(firstName),
    lastName: textOrNull(lastName),
    status: isStatus(status) ? status : 'online',
    workingOn: textOrNull(workingOn),
    location: isObject(location) && typeof location.id === 'string' ? { kind: 'desk', id: location.id } : null,
    updatedAt: typeof updatedAt === 'number' ? updatedAt : 0,
  }
}

export const usePresenceStore = createWindowStore<Presence>((set, get) => {
  let ends: (() => void)[] = []
  const announce = (type: 'presenceJoin' | 'presenceUpdate', doing: Doing) =>
    sendRealtimeFrame({ type, payload: { ...doing, location: currentPresenceLocation(), visible: !get().myInvisible } })
  const joinAnew = () => {
    const doing = currentPresenceStatus()
    announce('presenceJoin', doing)
    set({ myStatus: doing.status, myWorkingOn: doing.workingOn })
  }
  const own = (): Doing => ({ status: get().myStatus, workingOn: get().myWorkingOn })

  function take({ type, payload }: ReceivedFrame) {
    if (type === 'presenceSnapshot') {
      const peers = (Array.isArray(payload.peers) ? payload.peers : []).map(readPeer).filter((peer) => peer !== null)
      return set({ peers: Object.fromEntries(peers.map((peer) => [peer.accountId, peer])) })
    }
    const peer = readPeer(payload)
    if (!peer) return
    const { [peer.accountId]: _, ...others } = get().peers
    set({ peers: payload.online === true ? { ...others, [peer.accountId]: peer } : others })
  }

  function follow(): (() => void)[] {
    let derived = currentPresenceStatus().status
    let deskId = currentPresenceLocation()?.id
    const followDesk = () => {
      const next = currentPresenceLocation()?.id
      if (next === deskId) return
      deskId = next
      announce('presenceUpdate', own())
    }
    return [
      onRealtime('presence', take),
      onRealtime('presenceRejoin', joinAnew),
      // The clock of a session ticks too: what was chosen by hand holds until one begins or ends.
      useFocusSessionStore.subscribe(() => {
        const { status, workingOn } = currentPresenceStatus()
        if (status === derived) return
        derived = status
        get().setStatus(status, workingOn)
      }),
      useViewStore.subscribe(followDesk),
      useNodeStore.subscribe(followDesk),
    ]
  }

  return {
    peers: {},
    myStatus: 'online',
    myWorkingOn: null,
    myInvisible: readInvisible(),
    active: false,
    start() {
      if (get().active) return
      ends = follow()
      set({ active: true })
      joinAnew()
    },
    stop() {
      if (!get().active && !Object.keys(get().peers).length) return
      for (const end of ends) end()
      ends = []
      sendRealtimeFrame({ type: 'presenceLeave' })
      set({ active: false, peers: {} })
    },
    setStatus(status, workingOn = null) {
      announce('presenceUpdate', { status, workingOn })
      set({ myStatus: status, myWorkingOn: workingOn })
    },
    setInvisible(myInvisible) {
      try {
        localStorage.setItem(INVISIBLE, myInvisible ? '1' : '0')
      } catch {
        // It holds until the next start.
      }
      set({ myInvisible })
      announce('presenceUpdate', own())
    },
  }
})
