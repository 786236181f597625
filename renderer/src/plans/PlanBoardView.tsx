// A plan as a board: a column for each status, between which tasks are dragged.
import { type DragEvent, useState } from 'react'
import type { PlanTask } from '../../../shared/plans/types.ts'
import type { NodeStatus } from '../../../shared/records/node.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Chip } from '../lib/kit/Chip.tsx'
import { join } from '../lib/kit/join.ts'
import { Progress } from '../lib/kit/Progress.tsx'
import { burstCelebration } from '../lib/page/burstCelebration.ts'
import styles from './PlanBoardView.module.css'
import { COLUMNS, columnOf, ownerOf, type PlanViewProps, titleOf } from './planFacts.ts'

const GREEN = 'rgb(16 185 129)'
const TASK = 'text/zv-plan-task'

interface CardProps {
  task: PlanTask
  critical: boolean
  selected: boolean
  dragged: boolean
  onSelect: (id: string) => void
  onDrag: (id: string | null) => void
}

function TaskCard({ task, critical, selected, dragged, onSelect, onDrag }: CardProps) {
  return (
    <button
      type="button"
      draggable
      aria-pressed={selected}
      className={join(styles.card, selected && styles.selected, dragged && styles.dragged)}
      onClick={() => onSelect(task.id)}
      onDragStart={(event) => {
        event.dataTransfer.setData(TASK, task.id)
        event.dataTransfer.effectAllowed = 'move'
        onDrag(task.id)
      }}
      onDragEnd={() => onDrag(null)}
    >
      <span className={styles.title}>
        {task.isMilestone && <SymbolIcon name="flag" size={14} />}
        {critical && !task.isMilestone && <i className={styles.dot} data-tip="On the critical path" />}
        <b>{titleOf(task)}</b>
      </span>
      {!task.isMilestone && (
        <span className={styles.progress}>
          <Progress label="Progress" value={task.progressPct / 100} />
          {task.progressPct}%
        </span>
      )}
      <small>{ownerOf(task)}</small>
    </button>
  )
}

export function PlanBoardView({
  plan,
  selectedId,
  onSelect,
  critical,
  onStatus,
}: PlanViewProps & { onStatus: (id: string, status: NodeStatus) => void }) {
  const [dragged, setDragged] = useState<string | null>(null)
  const [over, setOver] = useState<NodeStatus | null>(null)
  const drop = (event: DragEvent, column: NodeStatus) => {
    event.preventDefault()
    const id = event.dataTransfer.getData(TASK)
    const task = plan.tasks.find((one) => one.id === id)
    setOver(null)
    setDragged(null)
    // Put back into its column, it is as it was.
    if (!task || columnOf(task.status).id === column) return
    onStatus(id, column)
    if (column === 'done' && task.status !== 'done') burstCelebration(event.clientX, event.clientY, GREEN)
  }
  return (
    <div className={styles.board}>
      {COLUMNS.map(({ id, label, tone }) => {
        const tasks = plan.tasks.filter(({ status }) => columnOf(status).id === id)
        return (
          <section
            key={id}
            aria-label={label}
            className={join(styles.column, over === id && styles.over)}
            onDragOver={(event) => {
              if (!dragged) return
              event.preventDefault()
              event.dataTransfer.dropEffect = 'move'
              setOver(id)
            }}
            onDragLeave={(event) => {
              if (!event.currentTarget.contains(event.relatedTarget as Element | null)) setOver(null)
            }}
            onDrop={(event) => drop(event, id)}
          >
            <header>
              <Chip tone={tone}>{label}</Chip>
              <span>{tasks.length}</span>
            </header>
            <div className={styles.cards}>
              {tasks.map((task) => (
                <TaskCard
                  key={task.id}
                  task={task}
                  critical={task.critical || critical.has(task.id)}
                  selected={task.id === selectedId}
                  dragged={task.id === dragged}
                  onSelect={onSelect}
                  onDrag={setDragged}
                />
              ))}
              {!tasks.length && <p className={styles.empty}>Drop tasks here</p>}
            </div>
          </section>
        )
      })}
    </div>
  )
}
