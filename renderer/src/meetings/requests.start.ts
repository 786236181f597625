import { useMeetingsStore } from './meetingsStore.ts'

/** Whoever asks for a meeting may do so before its screen has loaded: the wish is kept for it. */
export function takeMeetingRequests(): void {
  addEventListener('zv:open-meeting', (event) => {
    const { id, segmentId } = (event as CustomEvent<{ id?: unknown; segmentId?: unknown } | null>).detail ?? {}
    if (typeof id !== 'string' || !id) return
    useMeetingsStore.setState({ open: { id, segmentId: typeof segmentId === 'string' ? segmentId : null } })
  })
}
