// How a plan stands: what is done, what comes next, and what is in danger.

import { counted } from '../../../shared/counted.ts'
import { dayOf } from '../../../shared/plans/days.ts'
import { isDone, type PlanTask } from '../../../shared/plans/types.ts'
import { formatDay } from '../lib/dates.ts'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { Progress } from '../lib/kit/Progress.tsx'
import { MetricTile } from '../lib/page/MetricTile.tsx'
import { SectionCard } from '../lib/page/SectionCard.tsx'
import styles from './PlanOverview.module.css'
import type { PlanViewProps } from './planFacts.ts'

/** The open milestone that comes first, from today on. */
export function nextMilestone(tasks: readonly PlanTask[], now = Date.now()): PlanTask | undefined {
  return tasks
    .filter((task) => task.isMilestone && !isDone(task) && dayOf(task.scheduledStartMs) >= dayOf(now))
    .sort((a, b) => a.scheduledStartMs - b.scheduledStartMs)[0]
}

const NO_MILESTONES = 'No milestones in this plan yet. Mark a task as a milestone to track it here.'
const NONE_AHEAD = 'No upcoming milestones. Every milestone in this plan is already in the past or done.'

export function PlanOverview({ plan, late }: PlanViewProps) {
  const { tasks } = plan
  const done = tasks.filter(isDone).length
  const milestones = tasks.filter(({ isMilestone }) => isMilestone).length
  const missed = tasks.filter(({ deadlineMiss }) => deadlineMiss).length
  if (!tasks.length) {
    return (
      <div className={styles.page}>
        <EmptyState icon="insights" title="Nothing planned yet">
          Add tasks to start planning. As soon as this plan has tasks, the overview fills in with real progress, dates and milestones.
        </EmptyState>
        <div className={styles.tiles}>
          <MetricTile icon="percent" label="Complete" value="0%" tone="stone" />
          <MetricTile icon="task_alt" label="Tasks done" value="0/0" tone="stone" />
          <MetricTile icon="flag" label="Milestones" value={0} tone="stone" />
          <MetricTile icon="event_busy" label="Missed deadlines" value={0} tone="stone" />
        </div>
      </div>
    )
  }
  const running = tasks.filter((task) => late.has(task.id) && !isDone(task)).length
  const next = nextMilestone(tasks)
  const rows = [
    ['Starts', formatDay(tasks.reduce((first, task) => Math.min(first, task.scheduledStartMs), Number.POSITIVE_INFINITY))],
    ['Finishes', formatDay(plan.lastDayMs)],
    ['Critical path', plan.criticalPath.length ? counted(plan.criticalPath.length, 'task') : 'None'],
  ]
  return (
    <div className={styles.page}>
      <SectionCard title="Progress">
        <p className={styles.line}>{`${done} of ${counted(tasks.length, 'task')} done · ${Math.round((done / tasks.length) * 100)}%`}</p>
        <Progress label="Progress" value={done / tasks.length} />
      </SectionCard>
      <div className={styles.tiles}>
        <MetricTile icon="task_alt" label="Tasks done" value={`${done}/${tasks.length}`} tone="emerald" />
        <MetricTile icon="flag" label="Milestones" value={milestones} tone="violet" />
        <MetricTile icon="event_busy" label="Missed deadlines" value={missed} tone={missed ? 'amber' : 'stone'} />
        <MetricTile icon="warning" label="Running late" value={running} tone={running ? 'amber' : 'stone'} />
      </div>
      <div className={styles.pair}>
        <SectionCard title="Dates">
          <dl className={styles.rows}>
            {rows.map(([name, value]) => (
              <div key={name}>
                <dt>{name}</dt>
                <dd>{value}</dd>
              </div>
            ))}
          </dl>
        </SectionCard>
        <SectionCard title="Milestones">
          {next ? (
            <>
              <p className={styles.next}>{next.title || 'Untitled milestone'}</p>
              <p className={styles.quiet}>Next milestone, scheduled {formatDay(next.scheduledStartMs)}</p>
            </>
          ) : (
            <p className={styles.quiet}>{milestones ? NONE_AHEAD : NO_MILESTONES}</p>
          )}
        </SectionCard>
      </div>
    </div>
  )
}
