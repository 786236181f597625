// Finds messages in all conversations.
import { useEffect, useState } from 'react'
import type { MessageHit } from '../../../../shared/service/messages.ts'
import { formatMoment } from '../../lib/dates.ts'
import { previewOf } from '../names.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { goToMessage } from './goTo.ts'
import { PanelFrame, PanelRow } from './PanelFrame.tsx'

const SEARCH_AFTER_MS = 200

export default function SearchPanel() {
  const [query, setQuery] = useState('')
  const [hits, setHits] = useState<readonly MessageHit[] | null>(null)
  useEffect(() => {
    if (!query.trim()) return setHits(null)
    let isNewest = true
    const timer = setTimeout(() => {
      void useMessagingStore
        .getState()
        .search(query)
        .then((found) => isNewest && setHits(found))
    }, SEARCH_AFTER_MS)
    return () => {
      isNewest = false
      clearTimeout(timer)
    }
  }, [query])
  return (
    <PanelFrame title="Search messages">
      <input
        // biome-ignore lint/a11y/noAutofocus: it opens because somebody wants to search
        autoFocus
        type="search"
        className="zv-field"
        aria-label="Search messages"
        placeholder="Words of a message"
        value={query}
        onChange={(event) => setQuery(event.target.value)}
      />
      {hits?.length === 0 && <p>No message has these words.</p>}
      {hits?.map(({ message, conversationTitle, fromName }) => (
        <PanelRow
          key={message.id}
          title={previewOf(message)}
          detail={`${fromName} in ${conversationTitle} · ${formatMoment(message.createdAt)}`}
          onClick={() => goToMessage(message.conversationId, message)}
        />
      ))}
    </PanelFrame>
  )
}
