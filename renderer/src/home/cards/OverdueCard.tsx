import { FocusItemList, useNow } from '../../focusLists/index.ts'
import { SectionLabel } from '../../lib/kit/SectionLabel.tsx'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { splitHomeRadar, wokenItems } from '../../workItems/index.ts'
import { Empty, HomeCard } from './HomeCard.tsx'

export function OverdueCard({ variant = 'compact' }: { variant?: 'compact' | 'full' }) {
  const { items, loaded } = useWorkItemStore()
  const now = useNow()
  const { overdue, dueSoon } = splitHomeRadar(items, now)
  const isSnoozed = splitHomeRadar(wokenItems(items, now), now).overdue.length > 0
  const isFull = variant === 'full'
  return (
    <HomeCard title="Overdue radar" icon="priority_high" tone="red" count={overdue.length}>
      {overdue.length > 0 ? (
        <FocusItemList items={overdue.slice(0, isFull ? 8 : 3)} now={now} dense />
      ) : (
        loaded && <Empty>{isSnoozed ? 'What is overdue is snoozed.' : 'Nothing overdue. Empty is the goal.'}</Empty>
      )}
      {isFull && dueSoon.length > 0 && (
        <>
          <SectionLabel>Next 48 hours</SectionLabel>
          <FocusItemList items={dueSoon.slice(0, 5)} now={now} dense />
        </>
      )}
    </HomeCard>
  )
}
