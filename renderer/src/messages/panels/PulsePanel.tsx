// What a channel has decided, asked and agreed to do.
import { useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { NotAvailable, PulseItem } from '../../../../shared/service/messages.ts'
import { applyProposal } from '../../assistant/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { useMessagingStore } from '../store/messagingStore.ts'
import { chatResult } from '../store/requests.ts'
import { goToMessage } from './goTo.ts'
import { PanelFrame } from './PanelFrame.tsx'
import styles from './panels.module.css'
import { useChatResult } from './useChatResult.ts'

const GROUPS = [
  ['decision', 'Decisions'],
  ['question', 'Open questions'],
  ['action', 'Desks to create'],
] as const
const LONGEST_TITLE = 200

function refusal(reason: NotAvailable | undefined): string {
  if (reason === 'no-key') return 'Pulse needs the workspace AI key (Channels, AI member).'
  return reason === 'no-org' ? 'Pulse works in organisation channels.' : 'Pulse is unavailable right now.'
}

export default function PulsePanel({ conversationId }: { conversationId: string }) {
  const { loaded, change, set } = useChatResult('listPulseItems', { conversationId })
  const [notice, setNotice] = useState<string | null>(null)
  const [isReading, setReading] = useState(false)
  const open = loaded.state === 'ready' ? loaded.result.filter(({ status }) => status === 'open') : []
  const ask = (name: 'setPulseItemStatus' | 'deletePulseItem', itemId: string) => {
    const { token } = useMessagingStore.getState()
    if (!token) return null
    return name === 'deletePulseItem'
      ? chatResult(token, name, { conversationId, itemId })
      : chatResult(token, name, { conversationId, itemId, status: 'resolved' })
  }

  async function refresh(): Promise<void> {
    const { token } = useMessagingStore.getState()
    if (!token) return
    setReading(true)
    const read = await chatResult(token, 'refreshPulse', { conversationId })
    setReading(false)
    if (!read?.available) {
      set(read?.items ?? [])
      return setNotice(refusal(read?.reason))
    }
    set(read.items)
    setNotice(read.added > 0 ? `Found ${counted(read.added, 'new item')}.` : 'Nothing new to surface.')
  }
  async function createTask({ id, text }: PulseItem): Promise<void> {
    const proposal = { id: `pulse-${id}`, kind: 'create-task' as const, title: text.slice(0, LONGEST_TITLE) }
    const { ok, message } = await applyProposal(proposal, { activeTaskId: null, resolvedIds: new Map() })
    setNotice(ok ? 'Desk created.' : message || 'Could not create the desk.')
  }
  async function resolve({ id }: PulseItem): Promise<void> {
    if (await ask('setPulseItemStatus', id)) change((items) => items.map((one) => (one.id === id ? { ...one, status: 'resolved' } : one)))
    else setNotice('This could not be resolved right now.')
  }
  async function dismiss({ id }: PulseItem): Promise<void> {
    if (await ask('deletePulseItem', id)) change((items) => items.filter((one) => one.id !== id))
    else setNotice('This could not be dismissed right now.')
  }

  return (
    <PanelFrame
      title="Pulse"
      aside={
        <Button small icon="refresh" disabled={isReading} onClick={() => void refresh()}>
          {isReading ? 'Reading…' : 'Refresh'}
        </Button>
      }
    >
      {notice && <p role="status">{notice}</p>}
      {loaded.state === 'loading' && <p>Loading…</p>}
      {loaded.state === 'failed' && <p>Pulse is unavailable right now.</p>}
      {loaded.state === 'ready' && !open.length && (
        <p>No pulse yet. Refresh to surface the decisions, open questions, and action items from this channel.</p>
      )}
      {GROUPS.map(([kind, title]) => {
        const items = open.filter((item) => item.kind === kind)
        return (
          items.length > 0 && (
            <section key={kind}>
              <h3>{title}</h3>
              {items.map((item) => (
                <article key={item.id} className={styles.item}>
                  <p>
                    {item.text}{' '}
                    {item.sourceMessageId && (
                      <button
                        type="button"
                        className={styles.link}
                        onClick={() => goToMessage(conversationId, { id: item.sourceMessageId ?? '', parentId: null })}
                      >
                        source
                      </button>
                    )}
                  </p>
                  <footer>
                    {kind === 'action' && (
                      <Button small onClick={() => void createTask(item)}>
                        Create a task
                      </Button>
                    )}
                    <Button small tone="plain" onClick={() => void resolve(item)}>
                      Resolve
                    </Button>
                    <Button small tone="plain" onClick={() => void dismiss(item)}>
                      Dismiss
                    </Button>
                  </footer>
                </article>
              ))}
            </section>
          )
        )
      })}
    </PanelFrame>
  )
}
