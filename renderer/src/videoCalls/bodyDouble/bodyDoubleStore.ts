// One session beside somebody who works too: looking for a partner, their pictures, and a few words.
import type { PairingMode } from '../../../../shared/meetings/bodyDouble.ts'
import { api } from '../../lib/api/index.ts'
import { cloudEndpoints } from '../../lib/cloud/endpoints.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useMeetingRoomStore } from '../../meetings/index.ts'
import { BridgeMatcher } from './bridgeMatcher.ts'
import { newHandle } from './handles.ts'
import { type DoubleFault, type DoubleLine, type Matcher, type Partner, shortId } from './matcher.ts'
import { RemoteMatcher, UNREACHABLE } from './remoteMatcher.ts'

interface SessionFields {
  status: 'idle' | 'looking' | 'matched' | 'connected'
  mode: PairingMode | null
  workingOn: string | null
  myHandle: string | null
  partner: Partner | null
  meetingRoomId: string | null
  videoIssue: string | null
  chat: readonly DoubleLine[]
  toast: string | null
  error: DoubleFault | null
}
interface BodyDoubleState extends SessionFields {
  /** The card that asks how the user wants to pair. */
  isOpen: boolean
  open(): void
  close(): void
  startLooking(mode: PairingMode, workingOn: string | null): Promise<void>
  cancelLooking(): void
  enterConnected(): Promise<void>
  retryVideo(): Promise<void>
  sendChat(text: string): void
  endSession(): void
  blockPartner(): void
  dismissToast(): void
  dismissError(): void
}

const START: SessionFields = {
  status: 'idle',
  mode: null,
  workingOn: null,
  myHandle: null,
  partner: null,
  meetingRoomId: null,
  videoIssue: null,
  chat: [],
  toast: null,
  error: null,
}
const PARTNER_LEFT = 'Your body double has left. Well done, both of you.'
const CONNECTION_LOST = 'The line to your body double was lost, so the session has ended.'
const BLOCKED = 'Session ended. You will not be matched with them again.'

/** Other windows on this computer. */
function openBus() {
  let remove = () => {}
  return {
    broadcast: (message: object) => api.bodyDoubleBus.send(message),
    subscribe(take: (message: unknown) => void) {
      remove = api.bodyDoubleBus.onMessage(take)
    },
    close: () => remove(),
  }
}

let matcher: Matcher | null = null

export const useBodyDoubleStore = createWindowStore<BodyDoubleState>((set, get) => {
  const leaveRoom = () => {
    const { meetingRoomId } = get()
    const { roomId, leave } = useMeetingRoomStore.getState()
    if (meetingRoomId && roomId === meetingRoomId) leave()
  }
  const reset = (more: Partial<SessionFields> = {}) => {
    leaveRoom()
    set({ ...START, ...more })
  }

  async function openVideo() {
    const { meetingRoomId, mode, partner } = get()
    const room = useMeetingRoomStore.getState()
    if (!meetingRoomId || !mode || !partner || room.roomId === meetingRoomId) return
    if (room.status !== 'idle') return set({ videoIssue: 'You are in another meeting. Leave it to see your body double.' })
    set({ videoIssue: null })
    const isIn = await room.joinBodyDouble(meetingRoomId, { mode, partnerHandle: partner.handle })
    const now = useMeetingRoomStore.getState()
    // The session may have ended while the camera was being opened.
    if (get().meetingRoomId !== meetingRoomId) {
      if (now.roomId === meetingRoomId) now.leave()
    } else if (!isIn) set({ videoIssue: now.error ?? 'The video could not be opened.' })
  }

  return {
    ...START,
    isOpen: false,
    open: () => set({ isOpen: true }),
    close: () => set({ isOpen: false }),

    async startLooking(mode, workingOn) {
      if (get().status !== 'idle') return
      const { sessionToken } = useAccountStore.getState()
      const isRemote = Boolean(cloudEndpoints.httpUrl)
      if (isRemote && !sessionToken) return set({ error: { code: 'bd_sign_in', message: 'Sign in to find a body double.' } })
      const handle = newHandle()
      const own = isRemote ? new RemoteMatcher() : new BridgeMatcher(openBus)
      matcher = own
      const isCurrent = () => matcher === own
      set({ ...START, status: 'looking', mode, workingOn: workingOn?.trim() || null, myHandle: handle })
      try {
        await own.startLooking(
          { mode, handle, workingOn: get().workingOn, ...(isRemote && sessionToken && { token: sessionToken }) },
          {
            onPartnerMatched: (partner, meeting) =>
              isCurrent() && set({ status: 'matched', partner, meetingRoomId: meeting?.roomId ?? null, isOpen: true }),
            onChatMessage: (line) => isCurrent() && set(({ chat }) => ({ chat: [...chat, line] })),
            onPartnerLeft: () => isCurrent() && reset({ toast: PARTNER_LEFT }),
            onError: (error) => isCurrent() && reset({ error }),
            onConnectionLost: () =>
              isCurrent() &&
              reset(get().status === 'looking' ? { error: { code: 'bd_unreachable', message: UNREACHABLE } } : { toast: CONNECTION_LOST }),
          },
        )
      } catch (fault) {
        const message = fault instanceof Error ? fault.message : UNREACHABLE
        if (isCurrent()) reset({ error: { code: 'bd_unreachable', message } })
      }
    },
    cancelLooking() {
      matcher?.stopLooking()
      matcher = null
      reset()
    },
    async enterConnected() {
      if (get().status !== 'matched') return
      set({ status: 'connected' })
      await openVideo()
    },
    async retryVideo() {
      if (get().status === 'connected') await openVideo()
    },
    sendChat(text) {
      const { status, myHandle } = get()
      const words = text.trim()
      if (!words || !myHandle || (status !== 'matched' && status !== 'connected')) return
      matcher?.sendChat(words)
      set(({ chat }) => ({ chat: [...chat, { id: shortId(), senderHandle: myHandle, text: words, ts: Date.now() }] }))
    },
    endSession() {
      const own = matcher
      matcher = null
      reset()
      own?.endSession()
      set({ isOpen: false })
    },
    blockPartner() {
      const own = matcher
      matcher = null
      reset({ toast: BLOCKED })
      own?.block()
    },
    dismissToast: () => set({ toast: null }),
    dismissError: () => set({ error: null }),
  }
})
