// Pictures, sounds and films of messages. They need the session, so the page fetches them and shows what it holds.
import { useEffect, useState } from 'react'
import { useMessagingStore } from '../store/messagingStore.ts'
import { loadAttachment } from '../store/requests.ts'

/** So many that nobody looks at are kept for the way back. */
const MOST_UNUSED = 40
interface Held {
  address: Promise<string | null>
  users: number
}
const held = new Map<string, Held>()

function dropUnused(): void {
  const unused = [...held].filter(([, { users }]) => users === 0)
  for (const [id, { address }] of unused.slice(0, Math.max(0, unused.length - MOST_UNUSED))) {
    held.delete(id)
    void address.then((known) => known && URL.revokeObjectURL(known))
  }
}

/** What was just sent from here need not come back. */
export function holdAttachment(id: string, blob: Blob): void {
  if (!held.has(id)) held.set(id, { address: Promise.resolve(URL.createObjectURL(blob)), users: 0 })
}

async function fetchAddress(conversationId: string, id: string): Promise<string | null> {
  const { token } = useMessagingStore.getState()
  const blob = token ? await loadAttachment(token, conversationId, id) : null
  // A failed one is asked for again the next time.
  if (!blob) held.delete(id)
  return blob && URL.createObjectURL(blob)
}

/** Undefined until it is there, null when it could not be fetched. */
export function useAttachment(conversationId: string, id: string): string | null | undefined {
  const [address, setAddress] = useState<string | null>()
  useEffect(() => {
    let isWanted = true
    const entry = held.get(id) ?? { address: fetchAddress(conversationId, id), users: 0 }
    held.delete(id)
    held.set(id, entry)
    entry.users++
    void entry.address.then((known) => isWanted && setAddress(known))
    return () => {
      isWanted = false
      entry.users--
      dropUnused()
    }
  }, [conversationId, id])
  return address
}
