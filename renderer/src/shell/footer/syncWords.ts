// How the state of the synchronisation is said and coloured, in the footer and in the sidebar.
import type { SyncState } from '../../lib/stores/syncStatus.ts'
import type { Unsaved } from '../../lib/unsaved.ts'

/** Within a sentence. */
const reasonOf = (lastError: string | null) => lastError?.replace(/\.$/, '') || 'the server rejected a request'

export const syncLabels: Record<SyncState, { chip: string; card: string }> = {
  error: { chip: 'Sync error', card: 'Sync error' },
  offline: { chip: 'Offline', card: 'Offline, will retry' },
  syncing: { chip: 'Syncing', card: 'Syncing…' },
  disabled: { chip: 'Saved locally', card: 'Saved locally' },
  ok: { chip: 'Synced', card: 'Synced' },
}

/** In place of what claims that all is safe. */
export const unsavedWords: Record<Unsaved, { label: string; tip: string }> = {
  saving: { label: 'Saving', tip: 'What you type is being saved to this device.' },
  waiting: { label: 'Not saved yet', tip: 'A change could not be saved yet. It is kept here and tried again.' },
}
/** The other states are worse news, or go on for longer. */
export const claimsSafety = (state: SyncState): boolean => state === 'disabled' || state === 'ok'

export function chipTip(state: SyncState, lastError: string | null): string {
  if (state === 'error') {
    return `Sync is failing: ${reasonOf(lastError)}. Your work is saved locally and will re-sync when the connection recovers.`
  }
  if (state === 'offline') return 'Cannot reach the sync server. Your work is saved locally and will sync when the connection returns.'
  if (state === 'syncing') return 'Your work is saved to this device and on its way to the sync server.'
  return state === 'disabled' ? 'Your work is saved to this device.' : 'Your workspace is synced.'
}

export function cardTip(state: SyncState, lastError: string | null, total: number): string {
  const changes = `${total} ${total === 1 ? 'change' : 'changes'} in the last 10 min.`
  if (state === 'error') {
    return `Sync is failing: ${reasonOf(lastError)}. Your work is still saved locally and will re-sync when the connection recovers.`
  }
  if (state === 'offline') {
    return 'Cannot reach the sync server right now. Your work is saved locally and will sync automatically when the connection returns.'
  }
  if (state === 'syncing') return `Saved to this device and on its way. ${changes}`
  return state === 'disabled' ? `Saved to this device. ${changes}` : `Synced. ${changes}`
}

export function formatSyncAge(time: number, now = Date.now()): string {
  if (!time) return '—'
  const passed = now - time
  if (passed < 5000) return 'just now'
  if (passed < 60_000) return `${Math.round(passed / 1000)}s ago`
  const minutes = Math.round(passed / 60_000)
  if (minutes < 60) return `${minutes}m ago`
  const hours = Math.round(minutes / 60)
  return hours < 24 ? `${hours}h ago` : `${Math.round(hours / 24)}d ago`
}

const minute = 60_000
const buckets = 10

/** How many things changed in each of the last ten minutes, the oldest first. */
export function countRecentChanges(times: readonly number[], now: number): number[] {
  const counts = Array.from({ length: buckets }, () => 0)
  const start = now - buckets * minute
  for (const time of times) {
    const bucket = Math.min(buckets - 1, Math.floor((time - start) / minute))
    if (time >= start) counts[bucket] = (counts[bucket] ?? 0) + 1
  }
  return counts
}
