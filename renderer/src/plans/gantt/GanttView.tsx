// A plan as a timeline. Only the rows, days and arrows in sight are drawn.
import { useLayoutEffect, useMemo, useRef } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { holidaySet, isWorking } from '../../../../shared/plans/calendar.ts'
import { isDone, type PlanTask, type ProjectPlan } from '../../../../shared/plans/types.ts'
import { formatDay } from '../../lib/dates.ts'
import { join } from '../../lib/kit/join.ts'
import { moveTaskTo } from '../planActions.ts'
import { type PlanViewProps, titleOf } from '../planFacts.ts'
import { useVisibleRange } from '../useVisibleRange.ts'
import { GanttBar } from './GanttBar.tsx'
import styles from './GanttView.module.css'
import {
  arrowPath,
  barWidth,
  DAY_WIDTH,
  dateOfIndex,
  dayIndexOf,
  HEADER_HEIGHT,
  type Line,
  MILESTONE_SIZE,
  NAMES_WIDTH,
  ROW_HEIGHT,
  totalDays,
  xOf,
} from './geometry.ts'

const WEEK = 7

/** By their start when the plan opens. After that a row stays where it is, also when its task moves. */
function useRows(tasks: readonly PlanTask[]): PlanTask[] {
  const kept = useRef<string[]>([])
  return useMemo(() => {
    const rest = new Map(tasks.map((task) => [task.id, task]))
    const rows = kept.current.flatMap((id) => {
      const task = rest.get(id)
      rest.delete(id)
      return task ? [task] : []
    })
    rows.push(...rest.values())
    // With those that are gone: one that is brought back has its place.
    kept.current.push(...rest.keys())
    return rows
  }, [tasks])
}

function FreeDays({ plan, from, to }: { plan: ProjectPlan; from: number; to: number }) {
  const holidays = useMemo(() => holidaySet(plan.calendar), [plan.calendar])
  const days: number[] = []
  for (let day = from; day < to; day++) if (!isWorking(dateOfIndex(plan, day), plan.calendar, holidays)) days.push(day)
  if (!plan.calendar.workingDays.includes(true)) return null
  return days.map((day) => <i key={day} className={styles.free} style={{ left: day * DAY_WIDTH, width: DAY_WIDTH }} />)
}

interface Arrow {
  id: string
  from: string
  to: string
  line: Line
  critical: boolean
}

function Arrows({ arrows, width, height }: { arrows: readonly Arrow[]; width: number; height: number }) {
  return (
    <svg className={styles.arrows} width={width} height={height} aria-hidden="true">
      <defs>
        <marker
          id="plan-arrow"
          viewBox="0 0 6 6"
          refX="6"
          refY="3"
          markerWidth="6"
          markerHeight="6"
          markerUnits="userSpaceOnUse"
          orient="auto"
        >
          <path d="M0 0L6 3L0 6z" fill="context-stroke" />
        </marker>
      </defs>
      {arrows.map(({ id, from, to, line, critical }) => {
        const path = { d: arrowPath(line), 'data-from': from, 'data-to': to, 'data-line': line.join(' ') }
        return (
          <g key={id}>
            <path {...path} className={critical ? styles.criticalArrow : styles.arrow} markerEnd="url(#plan-arrow)" />
            {critical && <path {...path} className={styles.flow} />}
          </g>
        )
      })}
    </svg>
  )
}

export function GanttView({ plan, selectedId, onSelect, critical, late }: PlanViewProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const rows = useRows(plan.tasks)
  const { rows: inSight, columns } = useVisibleRange(scroller, ROW_HEIGHT, DAY_WIDTH)
  const [firstRow, rowEnd] = inSight
  const days = Math.max(totalDays(plan), columns[1])
  const [firstDay, dayEnd] = [columns[0], Math.min(days, columns[1])]
  const width = days * DAY_WIDTH
  const height = rows.length * ROW_HEIGHT
  const todayIndex = dayIndexOf(plan, Date.now())

  // Opens on today, unless the plan has not begun or is over.
  const opened = useRef(false)
  useLayoutEffect(() => {
    if (opened.current || !scroller.current) return
    opened.current = true
    if (todayIndex > WEEK && todayIndex < days) scroller.current.scrollLeft = (todayIndex - WEEK) * DAY_WIDTH
  }, [todayIndex, days])

  // A task that was chosen by its name may lie months ahead.
  const latest = useRef({ plan, rows })
  latest.current = { plan, rows }
  useLayoutEffect(() => {
    const element = scroller.current
    const now = latest.current
    const row = now.rows.findIndex(({ id }) => id === selectedId)
    const task = now.rows[row]
    if (!element || !task) return
    const [left, top] = [xOf(now.plan, task.scheduledStartMs), row * ROW_HEIGHT]
    const right = left + barWidth(now.plan, task)
    const seen = { left: element.scrollLeft, right: element.scrollLeft + element.clientWidth - NAMES_WIDTH }
    if (right < seen.left + DAY_WIDTH || left > seen.right - DAY_WIDTH) element.scrollLeft = Math.max(0, left - WEEK * DAY_WIDTH)
    const room = element.clientHeight - HEADER_HEIGHT
    if (top < element.scrollTop || top + ROW_HEIGHT > element.scrollTop + room) element.scrollTop = Math.max(0, top - room / 2)
  }, [selectedId])

  const arrows = useMemo(() => {
    const places = new Map(rows.map(({ id }, row) => [id, row]))
    const isSeen = (row: number) => row >= firstRow && row < rowEnd
    const middle = (row: number) => row * ROW_HEIGHT + ROW_HEIGHT / 2
    return plan.deps.flatMap(({ id, predId, succId }): Arrow[] => {
      const [fromRow, toRow] = [places.get(predId), places.get(succId)]
      if (fromRow === undefined || toRow === undefined || !(isSeen(fromRow) || isSeen(toRow))) return []
      const [from, to] = [rows[fromRow] as PlanTask, rows[toRow] as PlanTask]
      const end = xOf(plan, from.scheduledStartMs) + barWidth(plan, from)
      const start = xOf(plan, to.scheduledStartMs) - (to.isMilestone ? MILESTONE_SIZE / 2 + 2 : 0)
      const line = [end, middle(fromRow), start, middle(toRow)] as const
      return [{ id, from: predId, to: succId, line, critical: critical.has(predId) && critical.has(succId) }]
    })
  }, [plan, rows, firstRow, rowEnd, critical])

  const labels: number[] = []
  for (let day = Math.ceil(firstDay / WEEK) * WEEK; day < dayEnd; day += WEEK) labels.push(day)
  const shown = rows.slice(firstRow, rowEnd)
  const yOf = (index: number) => (firstRow + index) * ROW_HEIGHT

  return (
    <section className={styles.card} aria-label="Timeline">
      <div ref={scroller} className={styles.scroller} data-gantt>
        <div className={styles.whole} style={{ width: NAMES_WIDTH + width, height: HEADER_HEIGHT + height }}>
          <div className={styles.header} style={{ height: HEADER_HEIGHT }}>
            <span className={styles.corner} style={{ width: NAMES_WIDTH }}>
              {counted(rows.length, 'task')}
              <span className={styles.legend}>
                <i className={styles.ordinary} /> Task <i className={styles.critical} /> Critical <i className={styles.done} /> Done
              </span>
            </span>
            {labels.map((day) => (
              <span key={day} className={styles.date} style={{ left: NAMES_WIDTH + day * DAY_WIDTH }}>
                {formatDay(dateOfIndex(plan, day), dateOfIndex(plan, Math.max(0, day - WEEK)))}
              </span>
            ))}
          </div>
          <div className={styles.names} style={{ width: NAMES_WIDTH, height }}>
            {shown.map((task, index) => (
              <button
                key={task.id}
                type="button"
                className={join(styles.name, task.id === selectedId && styles.current, isDone(task) && styles.finished)}
                style={{ top: yOf(index), height: ROW_HEIGHT }}
                onClick={() => onSelect(task.id)}
              >
                {titleOf(task)}
              </button>
            ))}
          </div>
          <div className={styles.chart} style={{ left: NAMES_WIDTH, top: HEADER_HEIGHT, width, height }}>
            <FreeDays plan={plan} from={firstDay} to={dayEnd} />
            {todayIndex >= 0 && todayIndex < days && <i className={styles.today} style={{ left: (todayIndex + 0.5) * DAY_WIDTH }} />}
            {shown.map((task, index) => {
              const { baselineStartMs: from, baselineEndMs: to } = task
              const moved = from !== null && to !== null && (from !== task.scheduledStartMs || to !== task.scheduledEndMs)
              return (
                moved && (
                  <i
                    key={task.id}
                    className={styles.baseline}
                    style={{
                      left: xOf(plan, from),
                      top: yOf(index) + ROW_HEIGHT - 8,
                      width: Math.max(3, xOf(plan, to) - xOf(plan, from)),
                    }}
                  />
                )
              )
            })}
            <Arrows arrows={arrows} width={width} height={height} />
            {shown.map((task, index) => (
              <GanttBar
                key={task.id}
                task={task}
                anchorMs={plan.anchorMs}
                x={xOf(plan, task.scheduledStartMs)}
                y={yOf(index)}
                width={barWidth(plan, task)}
                critical={task.critical || critical.has(task.id)}
                late={late.has(task.id)}
                selected={task.id === selectedId}
                onSelect={onSelect}
                onReschedule={moveTaskTo}
              />
            ))}
          </div>
        </div>
      </div>
    </section>
  )
}
