import { useMemo } from 'react'
import type { WorkItemFilter } from '../../../../shared/workItems/lists.ts'
import { useNow } from '../../focusLists/index.ts'
import { join } from '../../lib/kit/join.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { Empty, HomeCard } from './HomeCard.tsx'
import styles from './PulseCard.module.css'
import { pulseStats } from './workStats.ts'

export function PulseCard({ variant = 'compact' }: { variant?: 'compact' | 'full' }) {
  const { items, loaded } = useWorkItemStore()
  const now = useNow()
  const { open, dueToday, overdue, closed7d, closedByDay } = useMemo(() => pulseStats(items, now), [items, now])
  const most = Math.max(...closedByDay)
  const figures = [
    ['Open', open, 'open'],
    ['Due today', dueToday, 'due-today'],
    ['Overdue', overdue, 'overdue'],
    ['Closed · 7d', closed7d, 'closed-7d'],
  ] as const satisfies readonly (readonly [string, number, WorkItemFilter])[]
  // A zero tells nobody anything.
  const telling = figures.filter(([, value]) => value > 0)
  return (
    <HomeCard title="Pulse" icon="monitoring" tone="violet">
      {!telling.length && loaded && <Empty>Nothing is open, and nothing was closed this week.</Empty>}
      {telling.length > 0 && (
        <div className={styles.figures}>
          {telling.map(([label, value, filter]) => (
            <button key={label} type="button" onClick={() => useViewStore.getState().goAttention(filter)}>
              <b>{value.toLocaleString()}</b>
              <span>{label}</span>
            </button>
          ))}
        </div>
      )}
      {variant === 'full' && most > 0 && (
        <>
          <p className={styles.caption}>Closed per day · 2 weeks</p>
          <div className={styles.bars}>
            {closedByDay.map((value, day) => (
              <i
                // biome-ignore lint/suspicious/noArrayIndexKey: each bar is a day at its place
                key={day}
                className={join(!value && styles.none)}
                style={{ height: `${Math.max(8, (value / most) * 100)}%` }}
                data-tip={`${value} closed`}
              />
            ))}
          </div>
        </>
      )}
    </HomeCard>
  )
}
