// Everything about one task, open below its row: dates, what it waits for, notes, files and subtasks.
import { type ReactNode, useRef, useState } from 'react'
import { mergeTexts } from '../../../../shared/mergeTexts.ts'
import type { Node, NodePatch, NodeStatus } from '../../../../shared/records/node.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { useSavedText } from '../../lib/savedText.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useFileRecord } from '../fields/fileRecords.ts'
import { useKeptCaret } from '../kit/useKeptCaret.ts'
import { AddTask } from './AddTask.tsx'
import { CompactSelect } from './CompactSelect.tsx'
import { DayField } from './DayField.tsx'
import {
  countDone,
  durationOf,
  patchForDuration,
  predecessorOf,
  readAttachments,
  startOf,
  TASK_STATUSES,
  type TaskAttachment,
} from './planning.ts'
import styles from './TaskDetailEditor.module.css'

export interface TaskDetailEditorProps {
  task: Node
  /** The tasks that the list shows: what this one can wait for. */
  siblings: readonly Node[]
  subtasks: readonly Node[]
  /** `began`: the notes from which the new ones were written. */
  onPatch: (id: string, patch: NodePatch, began?: string) => unknown
  onAddSubtask: (parentId: string, title: string) => unknown
  onOpenTask: (id: string) => void
}

export function TaskDetailEditor({ task, siblings, subtasks, onPatch, onAddSubtask, onOpenTask }: TaskDetailEditorProps) {
  const patch = (part: NodePatch, began?: string) => onPatch(task.id, part, began)
  const predecessor = predecessorOf(task, siblings)
  const start = startOf(task, predecessor)
  // Each digit of a duration counts from the dates that stood there before the first.
  const dated = useRef(task)
  // A task that is done or lies elsewhere can still be waited for. Without a line of its own the field would read "Nothing".
  const isHidden = !!task.dependsOn && !predecessor
  const hiddenTitle = useNodeStore(({ nodes }) => (isHidden ? nodes.find(({ id }) => id === task.dependsOn)?.title : undefined))
  return (
    <div className={styles.editor}>
      <div className={styles.pair}>
        <CompactSelect
          fullWidth
          title="Status"
          value={task.status}
          options={TASK_STATUSES}
          onChange={(status) => patch({ status: status as NodeStatus })}
        />
        <Assignee key={task.id} task={task} onPatch={patch} />
      </div>
      <div className={styles.trio}>
        <Labelled label="Start" note={start.isDerived && 'from dependency'}>
          <DayField
            value={start.at}
            hour={0}
            aria-label="Start"
            data-tip={start.isDerived ? 'Derived from the task this one waits on' : 'Planned start'}
            onChange={(plannedStartAt) => patch({ plannedStartAt })}
          />
        </Labelled>
        <Labelled label="Due">
          <DayField value={task.dueDate} hour="end" aria-label="Due" onChange={(dueDate) => patch({ dueDate })} />
        </Labelled>
        <Labelled label="Duration">
          <NumberField
            label="Duration"
            unit="days"
            min={0}
            placeholder="—"
            value={durationOf(start.at, task.dueDate)}
            onFocus={() => {
              dated.current = task
            }}
            onChange={(text) => {
              const dates = patchForDuration(text, dated.current, predecessor, Date.now())
              if (dates) void patch(dates)
            }}
          />
        </Labelled>
      </div>
      <div className={styles.waits}>
        <Labelled label="Waits for">
          <CompactSelect
            fullWidth
            title="The task that must finish first"
            value={task.dependsOn ?? ''}
            options={[
              { value: '', label: 'Nothing' },
              ...(isHidden ? [{ value: task.dependsOn ?? '', label: hiddenTitle || 'A task not shown here' }] : []),
              ...siblings.filter(({ id }) => id !== task.id).map(({ id, title }) => ({ value: id, label: title || 'Untitled' })),
            ]}
            onChange={(id) => patch({ dependsOn: id || null })}
          />
        </Labelled>
        <Labelled label="Lag">
          <NumberField
            label="Lag"
            unit="d"
            placeholder="0"
            value={task.lagDays}
            disabled={!task.dependsOn}
            tip={task.dependsOn ? 'Days after the other task ends. Negative overlaps them.' : 'Pick a task to wait for first'}
            onChange={(text) => {
              const lagDays = text === '' ? null : Number(text)
              if (lagDays === null || Number.isInteger(lagDays)) void patch({ lagDays })
            }}
          />
        </Labelled>
      </div>
      <Notes key={`notes-${task.id}`} task={task} onPatch={patch} />
      <Attachments task={task} onPatch={patch} />
      <section>
        <h4 className={styles.head}>
          Subtasks
          {subtasks.length > 0 && (
            <span>
              {countDone(subtasks)}/{subtasks.length}
            </span>
          )}
        </h4>
        {subtasks.map(({ id, title, status }) => (
          <div key={id} className={join(styles.line, status === 'done' && styles.done)}>
            <Check
              round
              checked={status === 'done'}
              aria-label={status === 'done' ? 'Mark not done' : 'Mark done'}
              onChange={(isDone) => onPatch(id, { status: isDone ? 'done' : 'open' })}
            />
            <button type="button" className={styles.name} data-tip={title || undefined} onClick={() => onOpenTask(id)}>
              {title || 'Untitled'}
            </button>
          </div>
        ))}
        <AddTask placeholder="Add a subtask" listId={task.id} onAdd={(title) => onAddSubtask(task.id, title)} />
      </section>
    </div>
  )
}

const Labelled = ({ label, note, children }: { label: string; note?: ReactNode; children: ReactNode }) => (
  <div className={styles.labelled}>
    <span>{label}</span>
    {children}
    {note && <small>{note}</small>}
  </div>
)

interface PartProps {
  task: Node
  onPatch: (patch: NodePatch, began?: string) => unknown
}

function Assignee({ task, onPatch }: PartProps) {
  const { text, type, flush } = useSavedText(task.assignee ?? '', (name) => onPatch({ assignee: name.trim() || null }))
  return (
    <label className={join('zv-field', styles.who)} data-tip="Assignee">
      <SymbolIcon name="person" size={14} />
      <input
        value={text}
        aria-label="Assignee"
        placeholder="Unassigned"
        onChange={({ target }) => type(target.value)}
        onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
        onBlur={() => void flush()}
      />
    </label>
  )
}

interface NumberFieldProps {
  label: string
  unit: string
  value: number | null
  placeholder: string
  min?: number
  disabled?: boolean
  tip?: string
  onFocus?: () => void
  onChange: (text: string) => void
}
/** Shows what is typed until it is left, also where the stored number follows at once. */
function NumberField({ label, unit, value, placeholder, min, disabled, tip, onFocus, onChange }: NumberFieldProps) {
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <span className={styles.number} data-tip={tip}>
      <input
        type="number"
        className="zv-field"
        aria-label={label}
        min={min}
        step={1}
        disabled={disabled}
        placeholder={placeholder}
        value={typed ?? value ?? ''}
        onFocus={onFocus}
        onChange={({ target }) => {
          setTyped(target.value)
          // Half a number, like a lone minus, reports an empty text.
          if (!target.validity.badInput) onChange(target.value)
        }}
        onBlur={() => setTyped(null)}
      />
      {unit}
    </span>
  )
}

function Notes({ task, onPatch }: PartProps) {
  const { text, type, flush } = useSavedText(task.description, (description, began) => onPatch({ description }, began), {
    join: mergeTexts,
  })
  const field = useRef<HTMLTextAreaElement>(null)
  useKeptCaret(field, text)
  return (
    <textarea
      ref={field}
      className={join('zv-field', styles.notes)}
      aria-label="Notes"
      rows={1}
      placeholder="Anything worth remembering about this task"
      value={text}
      onChange={({ target }) => type(target.value)}
      onBlur={() => void flush()}
    />
  )
}

/** The task keeps the name that the file had when it was attached. */
function FileName({ file, onOpen }: { file: TaskAttachment; onOpen: () => void }) {
  const name = useFileRecord(file.id)?.originalName || file.name
  return (
    <button type="button" className={styles.name} data-tip={name} onClick={onOpen}>
      {name}
    </button>
  )
}

function Attachments({ task, onPatch }: PartProps) {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const latest = useRef(task)
  latest.current = task
  const files = readAttachments(task.attachmentsJson)
  const store = (list: readonly TaskAttachment[]) => onPatch({ attachmentsJson: list.length ? JSON.stringify(list) : null })

  const attach = async () => {
    if (!api.files?.pickAndIngest) return setError('Attaching files needs the desktop app.')
    setError('')
    setBusy(true)
    try {
      const file = await api.files.pickAndIngest({ title: `Attach to “${task.title}”` })
      if (!file) return
      const entry = { id: file.id, name: file.originalName, mime: file.mimeType ?? '', size: file.sizeBytes }
      await store([...readAttachments(latest.current.attachmentsJson), entry])
    } catch (fault) {
      setError(fault instanceof Error ? fault.message : 'That file could not be attached.')
    } finally {
      setBusy(false)
    }
  }
  const open = async (id: string) => {
    const answer = await api.files.open(id).catch(() => ({ ok: false as const, error: 'That file could not be opened.' }))
    setError(answer.ok ? '' : answer.error)
  }
  return (
    <section>
      <h4 className={styles.head}>
        Attachments
        <Button small tone="plain" icon={busy ? 'hourglass_empty' : 'attach_file'} disabled={busy} onClick={attach}>
          {busy ? 'Adding…' : 'Attach'}
        </Button>
      </h4>
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      {!files.length && <p className={styles.none}>None</p>}
      {files.map((file) => (
        <div key={file.id} className={styles.line}>
          <SymbolIcon name="draft" size={16} />
          <FileName file={file} onOpen={() => open(file.id)} />
          <IconButton
            small
            icon="close"
            iconSize={14}
            label="Remove from this task"
            className={styles.onHover}
            onClick={() => store(files.filter((one) => one !== file))}
          />
        </div>
      ))}
    </section>
  )
}
