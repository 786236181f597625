// One task of a desk: its closing button, its title, and the few things that matter about it.
import { type CSSProperties, memo, useRef } from 'react'
import type { Node } from '../../../../shared/records/node.ts'
import { closeActionFor, INTENT_COLORS, INTENT_LABELS, type IntentClass, intentClassOf } from '../../../../shared/workItems/intents.ts'
import { describeItemStatusLine } from '../../../../shared/workItems/items.ts'
import { closeItem, openItemMenu, reopenItem } from '../../focusLists/index.ts'
import { formatDay } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { join } from '../../lib/kit/join.ts'
import { useKeysForNext } from '../../lib/kit/keysForNext.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { DueLabel } from './DueLabel.tsx'
import type { TaskRowData } from './deskTasks.ts'
import { countDone, initialsOfAssignee, readAttachments, startOf, TASK_STATUSES } from './planning.ts'
import styles from './TaskRows.module.css'
import { patchTask } from './taskActions.ts'

export interface TaskRowProps {
  row: TaskRowData
  now: number
  subtasks: readonly Node[]
  predecessor: Node | undefined
  isOpen: boolean
  /** The rows stand under the heading of their queue. */
  hidesQueue: boolean
  onTitle: (task: Node) => void
  onToggle: (task: Node) => void
  /** Runs what closes the task or opens it again. */
  onTick: (id: string, run: () => unknown) => void
}

const kindOf = (at: Element) => (at.matches('[data-task-id] input') ? '[data-task-id] input' : '[data-task-id] > button:last-child')

export const TaskRow = memo(function TaskRow(props: TaskRowProps) {
  const { row, now, subtasks, predecessor, isOpen, hidesQueue, onTitle, onToggle, onTick } = props
  const { task, item, isDone, isSnoozed } = row
  const title = task.title || 'Untitled'
  const queue = intentClassOf(item) as IntentClass
  const verb = isDone ? 'Reopen' : closeActionFor(item.intentClass).label
  const line = isDone ? null : describeItemStatusLine(item, now)
  const attached = readAttachments(task.attachmentsJson).length
  const start = isDone ? null : startOf(task, predecessor).at
  const status = !isDone && task.status !== 'open' && TASK_STATUSES.find(({ value }) => value === task.status)
  const done = countDone(subtasks)
  // A desk that stands by itself is no task of Focus, and is closed as a desk.
  const isOfDesk = () => useNodeStore.getState().nodes.find(({ id }) => id === task.parentId)?.kind === 'task'
  const close = async () => {
    const { refresh } = useNodeStore.getState()
    if (!isOfDesk()) return patchTask(task.id, { status: isDone ? 'open' : 'done' })
    await (isDone ? reopenItem(item) : closeItem(item))
    await refresh()
  }
  const place = useRef<HTMLElement>(null)
  useKeysForNext(place, kindOf, `:has(> [data-task-id="${task.id}"])`)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: without its own, a task would open the menu of the whole list
    <div
      // With the details below it.
      ref={(own) => {
        place.current = own?.parentElement ?? null
      }}
      className={join(styles.row, isDone && styles.done)}
      data-task-id={task.id}
      onContextMenu={(event) => void (isOfDesk() && openItemMenu(event, item))}
    >
      <Check round checked={isDone} aria-label={isDone ? 'Mark not done' : verb} data-tip={verb} onChange={() => onTick(task.id, close)} />
      <button
        type="button"
        className={styles.title}
        aria-expanded={isOpen}
        data-tip={`${title} — click for dates, subtasks and attachments`}
        onClick={() => onTitle(task)}
      >
        {title}
      </button>
      <span className={styles.marks}>
        {/* The due date says the same in fewer words. */}
        {line && task.dueDate === null && <Chip>{line}</Chip>}
        {isSnoozed && (
          <span data-tip={`Snoozed until ${formatDay(item.snoozeUntil ?? 0)}`}>
            <SymbolIcon name="bedtime" size={14} />
          </span>
        )}
        {!hidesQueue && queue !== 'to_do' && (
          <Chip tint={INTENT_COLORS[queue] ?? INTENT_COLORS.to_know}>{INTENT_LABELS[queue] ?? queue}</Chip>
        )}
        {task.assignee && (
          <span className={styles.who} data-tip={`Assigned to ${task.assignee}`}>
            {initialsOfAssignee(task.assignee)}
          </span>
        )}
        {attached > 0 && (
          <span data-tip={`${attached} ${attached === 1 ? 'attachment' : 'attachments'}`}>
            <SymbolIcon name="attach_file" size={13} />
            {attached}
          </span>
        )}
        {subtasks.length > 0 && (
          <span data-tip={`${done} of ${subtasks.length} subtasks done`}>
            {done}/{subtasks.length}
          </span>
        )}
        {status && <i className={styles.dot} style={{ background: status.colour } as CSSProperties} data-tip={status.label} />}
        {start !== null && <span data-tip="Starts">{formatDay(start)} →</span>}
        <DueLabel due={task.dueDate} now={now} isDone={isDone} tip={line} />
      </span>
      <button
        type="button"
        className={styles.expand}
        aria-expanded={isOpen}
        aria-label={isOpen ? 'Hide details' : 'Show details'}
        data-tip={isOpen ? 'Hide details' : 'Show details'}
        onClick={() => onToggle(task)}
      >
        <SymbolIcon name={isOpen ? 'expand_less' : 'expand_more'} size={14} />
      </button>
    </div>
  )
})
