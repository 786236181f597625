// A plan as a table that sorts by any of its columns.
import { type ReactNode, useMemo, useRef, useState } from 'react'
import type { PlanTask } from '../../../shared/plans/types.ts'
import { formatDay } from '../lib/dates.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Chip } from '../lib/kit/Chip.tsx'
import { join } from '../lib/kit/join.ts'
import { Progress } from '../lib/kit/Progress.tsx'
import { figures, Table } from '../lib/kit/Table.tsx'
import { amount } from './dates.ts'
import styles from './PlanGridView.module.css'
import { columnOf, ownerOf, type PlanViewProps, titleOf } from './planFacts.ts'
import { useVisibleRange } from './useVisibleRange.ts'

type Key = 'title' | 'owner' | 'progress' | 'start' | 'finish' | 'slack' | 'status'
const { compare } = new Intl.Collator()
const byText = (read: (task: PlanTask) => string) => (a: PlanTask, b: PlanTask) => compare(read(a), read(b))
const byNumber = (read: (task: PlanTask) => number) => (a: PlanTask, b: PlanTask) => read(a) - read(b)

const ORDERS: Record<Key, (a: PlanTask, b: PlanTask) => number> = {
  title: byText(({ title }) => title),
  owner: byText(({ assignee }) => assignee?.trim() ?? ''),
  progress: byNumber(({ progressPct }) => progressPct),
  start: byNumber(({ scheduledStartMs }) => scheduledStartMs),
  finish: byNumber(({ lastDayMs }) => lastDayMs),
  slack: byNumber(({ slackDays }) => slackDays),
  status: byText(({ status }) => columnOf(status).label),
}
const HEADS: { key?: Key; label: string; isFigure?: boolean }[] = [
  { key: 'title', label: 'Task' },
  { key: 'owner', label: 'Owner' },
  { key: 'progress', label: 'Progress' },
  { key: 'start', label: 'Start' },
  { key: 'finish', label: 'Finish' },
  { key: 'slack', label: 'Slack', isFigure: true },
  { label: 'Cost', isFigure: true },
  { key: 'status', label: 'Status' },
]
const ROW = 36

export function PlanGridView({ plan, selectedId, onSelect, critical, late }: PlanViewProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const [sort, setSort] = useState<{ key: Key; down: boolean }>({ key: 'start', down: false })
  const rows = useMemo(() => {
    const order = ORDERS[sort.key]
    return plan.tasks.toSorted((a, b) => (sort.down ? order(b, a) : order(a, b)))
  }, [plan.tasks, sort])
  const [from, end] = useVisibleRange(scroller, ROW).rows
  const to = Math.min(rows.length, end)
  const room = (count: number) => count > 0 && <tr style={{ height: count * ROW }} />

  const cells = (task: PlanTask): ReactNode[] => {
    const isCritical = task.critical || critical.has(task.id)
    const { label, tone } = { tone: undefined, ...columnOf(task.status) }
    return [
      <span key="title" className={styles.title}>
        {task.isMilestone && <SymbolIcon name="flag" size={14} />}
        {isCritical && !task.isMilestone && <i className={styles.dot} data-tip="Critical" />}
        <button type="button" className={styles.name}>
          {titleOf(task)}
        </button>
        {task.deadlineMiss && (
          <span className={styles.sign} data-tip="Misses its deadline">
            <SymbolIcon name="event_busy" size={14} />
          </span>
        )}
        {late.has(task.id) && <SymbolIcon name="warning" size={14} className={styles.sign} />}
      </span>,
      ownerOf(task),
      task.isMilestone ? (
        '—'
      ) : (
        <span key="progress" className={styles.progress}>
          <Progress label="Progress" value={task.progressPct / 100} />
          {task.progressPct}%
        </span>
      ),
      formatDay(task.scheduledStartMs),
      formatDay(task.lastDayMs),
      isCritical ? '0' : `${task.slackDays}d`,
      task.cost === null ? '—' : amount.format(task.cost),
      <Chip key="status" tone={tone}>
        {label}
      </Chip>,
    ]
  }

  return (
    <section className={styles.card} aria-label="Tasks">
      <div ref={scroller} className={styles.scroller}>
        <Table className={styles.table}>
          <thead>
            <tr>
              {HEADS.map(({ key, label, isFigure }) => (
                <th
                  key={label}
                  className={isFigure ? figures : undefined}
                  aria-sort={key === sort.key ? (sort.down ? 'descending' : 'ascending') : undefined}
                >
                  {key ? (
                    <button type="button" className={styles.sort} onClick={() => setSort({ key, down: sort.key === key && !sort.down })}>
                      {label}
                      {key === sort.key && <SymbolIcon name={sort.down ? 'arrow_downward' : 'arrow_upward'} size={12} />}
                    </button>
                  ) : (
                    label
                  )}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {room(from)}
            {rows.slice(from, to).map((task) => (
              <tr key={task.id} className={join(styles.row, task.id === selectedId && styles.selected)} onClick={() => onSelect(task.id)}>
                {cells(task).map((cell, index) => (
                  <td key={HEADS[index]?.label} className={HEADS[index]?.isFigure ? figures : undefined}>
                    {cell}
                  </td>
                ))}
              </tr>
            ))}
            {room(rows.length - to)}
          </tbody>
          {plan.totalCost > 0 && (
            <tfoot>
              <tr>
                <td colSpan={6}>Total</td>
                <td className={figures}>{amount.format(plan.totalCost)}</td>
                <td />
              </tr>
            </tfoot>
          )}
        </Table>
      </div>
    </section>
  )
}
