// The people and conversations that a card can be pointed at.
import { Badge } from '../../lib/kit/Badge.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { personName } from '../../lib/services/personName.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { usePresenceStore } from '../../lib/stores/presence.ts'
import { conversationTitle, useMessagingStore } from '../../messages/index.ts'
import type { SlotConfig } from '../types.ts'

const MOST_PEOPLE = 10
const MOST_CONVERSATIONS = 20

export default function ConversationChoices({ query, onChoose }: { query: string; onChoose: (config: SlotConfig) => void }) {
  const conversations = useMessagingStore((state) => state.conversations)
  const peers = usePresenceStore((state) => state.peers)
  const myId = useAccountStore(({ account }) => account?.id)
  const fits = (name: string) => name.toLowerCase().includes(query)
  const people = Object.values(peers)
    .filter((peer) => peer.accountId !== myId && fits(personName(peer)))
    .slice(0, MOST_PEOPLE)
  const found = conversations.filter((one) => fits(conversationTitle(one, myId))).slice(0, MOST_CONVERSATIONS)
  return (
    <>
      {people.length > 0 && <p>Online now</p>}
      {people.map((peer) => (
        <Row
          key={peer.accountId}
          icon="person"
          label={personName(peer)}
          onClick={() => onChoose({ personId: peer.accountId, personHandle: peer.handle, personName: personName(peer) })}
        />
      ))}
      {found.length > 0 && <p>Conversations</p>}
      {found.map((one) => (
        <Row
          key={one.id}
          icon={one.kind === 'dm' ? 'person' : 'tag'}
          label={conversationTitle(one, myId)}
          end={one.unreadCount > 0 && <Badge count={one.unreadCount} />}
          onClick={() => onChoose({ conversationId: one.id })}
        />
      ))}
      {!people.length && !found.length && (
        <p>{conversations.length ? 'Nothing matches.' : 'No conversations yet. Start one in Messages and pin it here.'}</p>
      )}
    </>
  )
}
