// One task on the timeline: a bar, or a diamond for a milestone. It is clicked to select the task and dragged to move it.
import { memo, type PointerEvent, useRef } from 'react'
import { isDone, type PlanTask } from '../../../../shared/plans/types.ts'
import { formatDay, formatDayOfWeek } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { titleOf } from '../planFacts.ts'
import { beginBarDrag } from './drag.ts'
import styles from './GanttView.module.css'
import { BAR_HEIGHT, dateOfIndex, dropIndex, MILESTONE_SIZE, ROW_HEIGHT } from './geometry.ts'

export interface GanttBarProps {
  task: PlanTask
  anchorMs: number
  x: number
  y: number
  width: number
  critical: boolean
  late: boolean
  selected: boolean
  onSelect: (id: string) => void
  onReschedule: (task: PlanTask, startMs: number) => Promise<unknown>
}

const WIDE_ENOUGH = 44
const HINT = ' (drag to reschedule)'

export function describeBar(task: PlanTask, late: boolean): { label: string; tip: string } {
  if (task.isMilestone) {
    const label = `${titleOf(task)}, ${formatDay(task.scheduledStartMs)}`
    return { label, tip: label + HINT }
  }
  const done = isDone(task)
  const label = `${titleOf(task)}, ${formatDay(task.scheduledStartMs)} to ${formatDay(task.lastDayMs)}`
  const slack = task.slackDays > 0 ? `, ${task.slackDays}d slack` : ', critical'
  const lateness = late ? (done ? ', finished late' : ', running late') : ''
  return { label, tip: label + slack + lateness + (done ? '' : `, ${task.progressPct}% done`) + HINT }
}

export const GanttBar = memo(function GanttBar(props: GanttBarProps) {
  const { task, anchorMs, x, y, width, critical, late, selected, onSelect, onReschedule } = props
  const when = useRef<HTMLElement>(null)
  const done = isDone(task)
  const { label, tip } = describeBar(task, late)
  const dateAt = (distance: number) => dateOfIndex({ anchorMs }, dropIndex(x, distance))
  const onPointerDown = (event: PointerEvent<HTMLButtonElement>) => {
    if (event.button !== 0) return
    beginBarDrag(event.nativeEvent, {
      bar: event.currentTarget,
      taskId: task.id,
      onMove(distance) {
        const date = formatDayOfWeek(dateAt(distance))
        if (when.current && when.current.textContent !== date) when.current.textContent = date
      },
      onDrop: async (distance) => {
        if (dateAt(distance) !== dateAt(0)) await onReschedule(task, dateAt(distance))
      },
    })
  }
  const size = task.isMilestone ? MILESTONE_SIZE : BAR_HEIGHT
  return (
    <button
      type="button"
      aria-label={label}
      aria-pressed={selected}
      data-tip={tip}
      className={join(
        task.isMilestone ? styles.milestone : styles.bar,
        done ? styles.done : critical && styles.critical,
        selected && styles.selected,
      )}
      style={{
        left: task.isMilestone ? x - MILESTONE_SIZE / 2 - 1 : x,
        top: y + (ROW_HEIGHT - size) / 2,
        width: task.isMilestone ? MILESTONE_SIZE : width,
        height: size,
      }}
      onPointerDown={onPointerDown}
      onClick={() => onSelect(task.id)}
    >
      <i ref={when} className={styles.when} />
      {!task.isMilestone && (
        <span className={styles.inside}>
          {!done && task.progressPct > 0 && <span className={styles.fill} style={{ width: `${Math.min(100, task.progressPct)}%` }} />}
          {width > WIDE_ENOUGH && <span className={styles.barTitle}>{titleOf(task)}</span>}
          {task.deadlineMiss && (
            <span data-tip="Misses its deadline" className={styles.sign}>
              <SymbolIcon name="event_busy" size={12} />
            </span>
          )}
          {late && <SymbolIcon name="warning" size={12} className={styles.sign} />}
        </span>
      )}
    </button>
  )
})
