// Every planning field of the listed tasks at once.
import { useState } from 'react'
import type { Node, NodePatch, NodeStatus } from '../../../../shared/records/node.ts'
import { useUnmountFlush } from '../../lib/drafts.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { join } from '../../lib/kit/join.ts'
import { useSavedText } from '../../lib/savedText.ts'
import { DayField } from './DayField.tsx'
import { countDone, durationOf, predecessorOf, readAttachments, startOf, TASK_STATUSES } from './planning.ts'
import styles from './TaskTable.module.css'

export interface TaskTableProps {
  tasks: readonly Node[]
  nodes: readonly Node[]
  subtasks: ReadonlyMap<string, readonly Node[]>
  onPatch: (id: string, patch: NodePatch) => unknown
  /** The ids of those whose details are shown. */
  opened: readonly string[]
  onOpen: (id: string) => void
}
const HEADS = ['Task', 'Status', 'Who', 'Start', 'Due', 'Days', 'Waits for', 'Lag', 'Sub', 'Files']

export const TaskTable = ({ tasks, ...rest }: TaskTableProps) => (
  <div className={styles.scroll}>
    <table className={styles.table}>
      <thead>
        <tr>
          {HEADS.map((head) => (
            <th key={head} scope="col">
              {head}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {tasks.map((task) => (
          <Row key={task.id} task={task} tasks={tasks} {...rest} />
        ))}
      </tbody>
    </table>
  </div>
)

function Row({ task, tasks, nodes, subtasks, opened, onPatch, onOpen }: TaskTableProps & { task: Node }) {
  const patch = (part: NodePatch) => void onPatch(task.id, part)
  const title = task.title || 'Untitled'
  const predecessor = predecessorOf(task, nodes)
  const start = startOf(task, predecessor)
  const own = subtasks.get(task.id) ?? []
  const files = readAttachments(task.attachmentsJson).length
  const others = tasks.filter(({ id }) => id !== task.id).map(({ id, title: name }) => ({ value: id, label: name || 'Untitled' }))
  const isListed = !task.dependsOn || others.some(({ value }) => value === task.dependsOn)
  return (
    <tr>
      <td className={join(styles.title, task.status === 'done' && styles.done)}>
        <button type="button" aria-expanded={opened.includes(task.id)} data-tip={`${title} — open details`} onClick={() => onOpen(task.id)}>
          {title}
        </button>
      </td>
      <td>
        <SelectField
          aria-label={`Status of “${title}”`}
          value={task.status}
          options={TASK_STATUSES}
          onChange={(status) => patch({ status: status as NodeStatus })}
        />
      </td>
      <td className={styles.who}>
        <Who title={title} stored={task.assignee ?? ''} onSave={(assignee) => onPatch(task.id, { assignee })} />
      </td>
      <td className={join(start.isDerived && styles.derived)}>
        <DayField
          value={start.at}
          hour={0}
          aria-label={`Start of “${title}”`}
          data-tip={start.isDerived ? 'Derived from the task this one waits on' : 'Planned start'}
          onChange={(plannedStartAt) => patch({ plannedStartAt })}
        />
      </td>
      <td>
        <DayField value={task.dueDate} hour="end" aria-label={`Due date of “${title}”`} onChange={(dueDate) => patch({ dueDate })} />
      </td>
      <td className={styles.figure}>{durationOf(start.at, task.dueDate) ?? '—'}</td>
      <td className={styles.waits} data-tip={predecessor ? `Waits for ${predecessor.title || '—'}` : 'Waits for nothing'}>
        <SelectField
          aria-label={`What “${title}” waits for`}
          value={task.dependsOn ?? ''}
          options={[
            { value: '', label: '—' },
            // A task that the list does not show can still be waited for.
            ...(isListed ? [] : [{ value: task.dependsOn ?? '', label: predecessor?.title || '—' }]),
            ...others,
          ]}
          onChange={(id) => patch({ dependsOn: id || null })}
        />
      </td>
      <td
        className={styles.lag}
        data-tip={task.dependsOn ? 'Days after the other task ends. Negative overlaps them.' : 'Pick something to wait for first'}
      >
        <Figure
          label={`Lag of “${title}”`}
          placeholder="0"
          disabled={!task.dependsOn}
          stored={task.lagDays === null ? '' : String(task.lagDays)}
          onLeave={(text) => {
            const lagDays = text === '' ? null : Math.round(Number(text))
            if (lagDays !== task.lagDays) patch({ lagDays })
          }}
        />
      </td>
      <td className={styles.figure}>{own.length ? `${countDone(own)}/${own.length}` : '—'}</td>
      <td className={styles.figure}>
        {files ? (
          <>
            <SymbolIcon name="attach_file" size={13} />
            {files}
          </>
        ) : (
          '—'
        )}
      </td>
    </tr>
  )
}

function Who({ title, stored, onSave }: { title: string; stored: string; onSave: (name: string | null) => unknown }) {
  const { text, type, flush } = useSavedText(stored, (name) => onSave(name.trim() || null))
  return (
    <input
      type="text"
      className="zv-field"
      aria-label={`Who does “${title}”`}
      placeholder="—"
      value={text}
      onChange={({ target }) => type(target.value)}
      onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
      onBlur={() => void flush()}
    />
  )
}

interface FigureProps {
  label: string
  placeholder: string
  stored: string
  disabled?: boolean
  onLeave: (text: string) => unknown
}
/** Holds the figure until the focus leaves. */
function Figure({ label, placeholder, stored, disabled, onLeave }: FigureProps) {
  const [typed, setTyped] = useState<string | null>(null)
  const save = () => {
    if (typed !== null) onLeave(typed)
    setTyped(null)
  }
  useUnmountFlush(label, save)
  return (
    <input
      type="number"
      step={1}
      className="zv-field"
      aria-label={label}
      placeholder={placeholder}
      disabled={disabled}
      value={typed ?? stored}
      onChange={({ target }) => setTyped(target.value)}
      onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
      onBlur={save}
    />
  )
}
