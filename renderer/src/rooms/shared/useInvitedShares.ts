// Links that were sent to this person's address stand under "Shared with me" without being pasted. Each comes once: what they have removed
// or taken over stays away.
import { useEffect } from 'react'
import { acceptShare } from '../../lib/services/shareDialog.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useMessagingStore } from '../../messages/index.ts'

const KEY = 'zv.shared.invited'
const MOST_REMEMBERED = 500

export function useInvitedShares(): void {
  const items = useMessagingStore((state) => state.inboxItems)
  // Nobody says so when a link was sent.
  useEffect(() => void useMessagingStore.getState().refreshInbox(), [])
  useEffect(() => {
    const stored = readStored(KEY)
    const known: unknown[] = Array.isArray(stored) ? stored : []
    const fresh = items.filter(({ kind, id }) => kind === 'share' && !known.includes(id)).map(({ id }) => id)
    if (!fresh.length) return
    writeStored(KEY, [...known, ...fresh].slice(-MOST_REMEMBERED))
    for (const token of fresh)
      acceptShare(token).catch((error: unknown) => console.warn('[shared] a link that was sent here does not open:', error))
  }, [items])
}
