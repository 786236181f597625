// Where to start, with a reason each, and a question about all of it. Nothing is sent: it stands ready in the assistant's field.
import { type KeyboardEvent, useMemo } from 'react'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { buildWorkItemPrompt, CAPTURE_HINT, stageForAssistant, useNow } from '../../focusLists/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { topItems } from '../../workItems/index.ts'
import { Empty, HomeCard } from './HomeCard.tsx'
import styles from './StartHereCard.module.css'

const START_TIP = 'Start it with Ombrix — a chat prefilled from this capture'

function start(item: WorkItem) {
  const { nodes } = useNodeStore.getState()
  const parent = nodes.find(({ id }) => id === item.parentId)
  if (parent?.kind === 'task') openDeskById(parent.id)
  stageForAssistant(buildWorkItemPrompt(item, new Map(nodes.map((node) => [node.id, node]))))
}

export function StartHereCard({ variant = 'compact' }: { variant?: 'compact' | 'full' | 'band' }) {
  const { items, loaded } = useWorkItemStore()
  const now = useNow()
  const top = useMemo(() => topItems(items, now, variant === 'compact' ? 2 : 3), [items, now, variant])
  const [question, setQuestion] = useKeptWords('question about the queue', '')
  const ask = () => {
    const asked = question.trim()
    if (!asked) return
    const list = top.map(({ item, reason }, index) => `${index + 1}. ${item.title || 'Untitled task'} — ${reason}`)
    stageForAssistant([asked, ...(list.length ? ['', 'My Focus list right now, most pressing first:', ...list] : [])].join('\n'))
    setQuestion('')
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && !event.nativeEvent.isComposing) ask()
  }
  const isSmall = variant === 'compact'
  const plan = {
    label: 'Plan my day →',
    tip: 'Open the calendar and let Ombrix lay the day out — preview first, nothing books itself',
    run: useViewStore.getState().goCalendar,
  }
  return (
    <HomeCard title="Start here" icon="auto_awesome" tone="amber" action={isSmall ? undefined : plan}>
      {!isSmall && (
        <div className={styles.ask}>
          <input
            type="text"
            className="zv-field"
            aria-label="Ask Ombrix about your queue"
            placeholder="Ask Ombrix about your queue — “what should I do before 3pm?”"
            value={question}
            onChange={(event) => setQuestion(event.target.value)}
            onKeyDown={onKeyDown}
          />
          <Button
            disabled={!question.trim()}
            data-tip="Opens a chat prefilled with your question and your top tasks — nothing is sent until you press send"
            onClick={ask}
          >
            Ask
          </Button>
        </div>
      )}
      <ol className={variant === 'band' ? styles.tiles : styles.rows}>
        {top.map(({ item, reason }, index) => (
          <li key={item.id}>
            <b>{index + 1}</b>
            <span>
              {item.title || 'Untitled task'}
              <small>{reason}</small>
            </span>
            <IconButton small icon="play_arrow" label={START_TIP} onClick={() => start(item)} />
          </li>
        ))}
      </ol>
      {!top.length && loaded && <Empty>Nothing needs you. {CAPTURE_HINT}</Empty>}
    </HomeCard>
  )
}
