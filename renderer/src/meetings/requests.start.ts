import { api } from '../lib/api/index.ts'
import { useMeetingsStore } from './meetingsStore.ts'

/** Whoever asks for a meeting may do so before its screen has loaded: the wish is kept for it. */
export function takeMeetingRequests(): void {
  addEventListener('zv:open-meeting', (event) => {
    const { id, segmentId } = (event as CustomEvent<{ id?: unknown; segmentId?: unknown } | null>).detail ?? {}
    if (typeof id !== 'string' || !id) return
    useMeetingsStore.setState({ open: { id, segmentId: typeof segmentId === 'string' ? segmentId : null } })
  })
}

/** An agent may file the notes of a conversation. */
export function followWrittenMeetings(): void {
  api.apiAccess.onWritten((kinds) => {
    const { loaded, load } = useMeetingsStore.getState()
    if (loaded && kinds.includes('meetings')) load().catch((error: unknown) => console.warn('[meetings] were not read again:', error))
  })
}
