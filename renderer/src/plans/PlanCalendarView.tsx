// A plan month by month. A task stands on every day from its first to its last.
import { useMemo, useState } from 'react'
import { dayOf, startOfDay } from '../../../shared/plans/days.ts'
import { isDone, type PlanTask } from '../../../shared/plans/types.ts'
import { daysIntoWeek, formatDay, formatMonth, weekdayNames } from '../lib/dates.ts'
import { Button } from '../lib/kit/Button.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { join } from '../lib/kit/join.ts'
import styles from './PlanCalendarView.module.css'
import { type PlanViewProps, titleOf } from './planFacts.ts'

const SHOWN = 3
const monthOf = (time: number) => new Date(new Date(time).getFullYear(), new Date(time).getMonth(), 1)

/** The days of the month in whole weeks, with nothing before the first and after the last. */
function daysOf(month: Date): (number | null)[] {
  const first = dayOf(month.getTime())
  const count = new Date(month.getFullYear(), month.getMonth() + 1, 0).getDate()
  const before = daysIntoWeek(month.getTime())
  return Array.from({ length: Math.ceil((before + count) / 7) * 7 }, (_, index) =>
    index < before || index >= before + count ? null : first + index - before,
  )
}

export function PlanCalendarView({ plan, selectedId, onSelect, critical, late }: PlanViewProps) {
  const [month, setMonth] = useState(() => monthOf(plan.anchorMs))
  const days = useMemo(() => daysOf(month), [month])
  const spans = useMemo(
    () => plan.tasks.map((task) => ({ task, first: dayOf(task.scheduledStartMs), last: dayOf(task.lastDayMs) })),
    [plan.tasks],
  )
  const step = (months: number) => setMonth(new Date(month.getFullYear(), month.getMonth() + months, 1))
  const now = dayOf(Date.now())

  const entry = (task: PlanTask) => (
    <button
      key={task.id}
      type="button"
      aria-pressed={task.id === selectedId}
      className={join(
        styles.task,
        isDone(task) ? styles.done : (task.critical || critical.has(task.id)) && styles.critical,
        task.id === selectedId && styles.selected,
      )}
      onClick={() => onSelect(task.id)}
    >
      {`${task.isMilestone ? '◆ ' : ''}${late.has(task.id) ? '⚠ ' : ''}${titleOf(task)}`}
    </button>
  )

  return (
    <section className={styles.card} aria-label="Calendar">
      <header>
        <h3>{formatMonth(month.getTime())}</h3>
        <IconButton icon="chevron_left" label="Previous month" onClick={() => step(-1)} />
        <Button small onClick={() => setMonth(monthOf(Date.now()))}>
          Today
        </Button>
        <IconButton icon="chevron_right" label="Next month" onClick={() => step(1)} />
      </header>
      <div className={styles.headings}>
        {weekdayNames().map((heading) => (
          <span key={heading}>{heading}</span>
        ))}
      </div>
      <div className={styles.days}>
        {days.map((day, index) => {
          // biome-ignore lint/suspicious/noArrayIndexKey: the empty places before and after a month have nothing else
          if (day === null) return <div key={index} className={styles.blank} />
          const here = spans.filter(({ first, last }) => first <= day && last >= day).map(({ task }) => task)
          return (
            <section key={day} aria-label={formatDay(startOfDay(day))} className={join(styles.day, day === now && styles.today)}>
              <span className={styles.date}>{new Date(startOfDay(day)).getDate()}</span>
              {here.slice(0, SHOWN).map(entry)}
              {here.length > SHOWN && <small>+{here.length - SHOWN} more</small>}
            </section>
          )
        })}
      </div>
    </section>
  )
}
