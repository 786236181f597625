// Everything in the channels that waits for the user.
import type { Briefing } from '../../../../shared/service/messages.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { goToMessage } from './goTo.ts'
import { PanelFrame, PanelRow } from './PanelFrame.tsx'
import { closeChatPanel } from './panelStore.ts'
import styles from './panels.module.css'
import { useChatResult } from './useChatResult.ts'

interface Entry {
  key: string
  title: string
  conversationId: string
  conversationTitle: string
  messageId?: string
}
const sectionsOf = ({ mentions, pendingProposals, questions, actions }: Briefing): [title: string, entries: Entry[]][] => {
  const extract = ({ extractId, text, sourceMessageId, ...place }: Briefing['questions'][number]): Entry => ({
    ...place,
    key: extractId,
    title: text,
    messageId: sourceMessageId,
  })
  return [
    ['Mentioned you', mentions.map((one) => ({ ...one, key: one.messageId, title: `${one.fromName}: ${one.excerpt}` }))],
    ['Awaiting your decision', pendingProposals.map((one) => ({ ...one, key: one.messageId, title: 'Ombrix proposed an action' }))],
    ['Open questions', questions.map(extract)],
    ['Action items', actions.map(extract)],
  ]
}

function goToRequests(): void {
  closeChatPanel()
  useViewStore.getState().goInbox()
}

export default function BriefingPanel() {
  const { loaded, load } = useChatResult('fetchBriefing', {})
  const requests = useMessagingStore((state) => state.inboxItems).filter(({ kind }) => kind === 'contact-request')
  const sections = loaded.state === 'ready' ? sectionsOf(loaded.result).filter(([, entries]) => entries.length) : []
  return (
    <PanelFrame title="Needs you">
      {loaded.state === 'loading' && <p>Gathering what needs you…</p>}
      {loaded.state === 'failed' && (
        <p>
          This could not be read right now.{' '}
          <button type="button" className={styles.link} onClick={() => void load()}>
            Try again
          </button>
        </p>
      )}
      {requests.length > 0 && (
        <section>
          <h3>
            Contact requests <small>{requests.length}</small>
          </h3>
          {requests.map(({ id, title, preview }) => (
            <PanelRow key={id} title={title} detail={preview} onClick={goToRequests} />
          ))}
        </section>
      )}
      {loaded.state === 'ready' && !sections.length && !requests.length && (
        <p>Nothing needs you right now. No unread mentions, no proposals waiting, no open questions in your channels.</p>
      )}
      {sections.map(([title, entries]) => (
        <section key={title}>
          <h3>
            {title} <small>{entries.length}</small>
          </h3>
          {entries.map(({ key, title: words, conversationTitle, conversationId, messageId }) => (
            <PanelRow
              key={key}
              title={words}
              detail={conversationTitle}
              onClick={() => goToMessage(conversationId, messageId ? { id: messageId, parentId: null } : undefined)}
            />
          ))}
        </section>
      ))}
    </PanelFrame>
  )
}
