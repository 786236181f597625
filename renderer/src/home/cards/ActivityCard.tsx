import { useNow } from '../../focusLists/index.ts'
import { Row } from '../../lib/kit/Row.tsx'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { newestItemActivity, workItemStateLabel } from '../../workItems/index.ts'
import { Empty, HomeCard } from './HomeCard.tsx'

export function ActivityCard({ variant = 'compact' }: { variant?: 'compact' | 'full' }) {
  const { items, loaded } = useWorkItemStore()
  const now = useNow()
  const entries = newestItemActivity(items, now, variant === 'full' ? 12 : 3)
  return (
    <HomeCard title="Recent activity" icon="history" tone="indigo">
      {entries.map(({ kind, item }) => (
        <Row
          key={`${kind} ${item.id}`}
          icon={kind === 'closed' ? 'check_circle' : 'add_circle'}
          tone={kind === 'closed' ? 'emerald' : 'stone'}
          label={item.title || 'Untitled task'}
          end={kind === 'closed' ? workItemStateLabel(item.workItemState) : 'new'}
          onClick={() => useViewStore.getState().goAttention(kind === 'closed' ? 'closed-7d' : undefined)}
        />
      ))}
      {!entries.length && loaded && <Empty>Quiet week so far.</Empty>}
    </HomeCard>
  )
}
