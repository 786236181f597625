// Who else is on a desk: one entry for each person, however many devices they are on.
import { initialsOf } from '../../../lib/kit/Avatar.tsx'
import { personName } from '../../../lib/services/personName.ts'
import type { PresencePeer } from '../../../lib/stores/presence.ts'

export interface PresenceEntry {
  accountId: string
  handle: string
  name: string
  color: string
  initials: string
  status: PresencePeer['status']
  workingOn: string | null
  you: boolean
}

/** Unsigned arithmetic, so that a person has the same colour on every device. */
export function personColor(text: string): string {
  let hash = 0
  for (let index = 0; index < text.length; index++) hash = (Math.imul(hash, 31) + text.charCodeAt(index)) >>> 0
  return `hsl(${hash % 360} 62% 48%)`
}

export function presenceList(peers: readonly PresencePeer[], myAccountId: string | null): PresenceEntry[] {
  const first = new Map<string, PresencePeer>()
  for (const peer of peers) if (!first.has(peer.accountId)) first.set(peer.accountId, peer)
  return [...first.values()]
    .map((peer) => {
      const { accountId, handle, status, workingOn = null } = peer
      const name = personName(peer)
      return {
        accountId,
        handle,
        name,
        color: personColor(accountId),
        initials: initialsOf(name),
        status,
        workingOn,
        you: accountId === myAccountId,
      }
    })
    .sort((a, b) => a.name.localeCompare(b.name))
}

export const peersOnDesk = (peers: Readonly<Record<string, PresencePeer>>, deskId: string): PresencePeer[] =>
  Object.values(peers).filter(({ location }) => location?.kind === 'desk' && location.id === deskId)
