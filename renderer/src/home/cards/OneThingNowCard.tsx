import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { parseDueValue } from '../../../../shared/workItems/due.ts'
import { isLiveWorkItem, rankInList } from '../../../../shared/workItems/items.ts'
import { openFocusItem, useNow } from '../../focusLists/index.ts'
import { formatNearDay } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { wokenItems } from '../../workItems/index.ts'
import { Empty, HomeCard } from './HomeCard.tsx'
import styles from './OneThingNowCard.module.css'

/** Of equals the one that comes first in the list. */
export function mostPressing(items: readonly WorkItem[], now: number): WorkItem | null {
  let best: WorkItem | null = null
  let most = Number.NEGATIVE_INFINITY
  for (const item of items) {
    if (!isLiveWorkItem(item, now)) continue
    const score = rankInList(item, now)
    if (score > most) [best, most] = [item, score]
  }
  return best
}

export function OneThingNowCard() {
  const { items, loaded } = useWorkItemStore()
  const now = useNow()
  const item = mostPressing(items, now)
  const desk = useNodeStore(({ nodes }) => nodes.find(({ id, kind }) => id === item?.parentId && kind === 'task')?.title)
  const due = parseDueValue(item?.dueAt)
  const caption = [desk, due && `due ${formatNearDay(due.ms, now).replace(/^(?:To|Yes)/, (start) => start.toLowerCase())}`]
    .filter(Boolean)
    .join(' · ')
  return (
    <HomeCard title="One thing now" icon="center_focus_strong" tone="rose" data-testid="home-one-thing">
      {item ? (
        <>
          <h2 className={styles.title}>{item.title || 'Untitled task'}</h2>
          <p className={styles.caption}>{caption || 'The top of your Focus list'}</p>
          <Button
            tone="primary"
            icon="bolt"
            className={styles.start}
            data-testid="home-one-thing-open"
            onClick={() => openFocusItem(item.id)}
          >
            Start
          </Button>
        </>
      ) : (
        loaded && (
          <Empty>{wokenItems(items, now).length > 0 ? 'What is open in Focus is snoozed.' : 'Nothing open in Focus. Enjoy it.'}</Empty>
        )
      )}
    </HomeCard>
  )
}
