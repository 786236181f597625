// Everything about the selected task of a plan. Words are stored while they are typed, figures when their field is left.
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import { readNumber, writeNumber } from '../../../shared/cellValues.ts'
import { holidaySet, isWorking } from '../../../shared/plans/calendar.ts'
import { dayOf, endOfDay, startOfDay } from '../../../shared/plans/days.ts'
import { readEstimate } from '../../../shared/plans/estimate.ts'
import { isDone, type PlanTask, type ProjectPlan, type TaskPlanPatch } from '../../../shared/plans/types.ts'
import { regionOf } from '../../../shared/sheets/region.ts'
import { formatWeekday, toDateField } from '../lib/dates.ts'
import { useUnmountFlush } from '../lib/drafts.ts'
import { Check, Switch } from '../lib/kit/Check.tsx'
import { DateField } from '../lib/kit/DateField.tsx'
import { TextField } from '../lib/kit/Field.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { openMenu } from '../lib/menu/openMenu.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { useSavedText } from '../lib/savedText.ts'
import { useTeamPeople } from '../lib/stores/people.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { readDateField } from './dates.ts'
import { changeTask, moveTaskTo, removeNode, renameTask, setTaskStatus } from './planActions.ts'
import styles from './TaskInspector.module.css'
import { TaskLinks } from './TaskLinks.tsx'

const MINUTES = 60
const region = regionOf()

interface DraftProps {
  label: string
  value: string
  onSave: (value: string) => unknown
  type?: 'number'
  inputMode?: 'decimal'
  hint?: string
  error?: string
  min?: number
  max?: number
  step?: number
  list?: string
  disabled?: boolean
  placeholder?: string
}

/** Escape takes back what was typed. */
function WordsField({ value, onSave, ...rest }: Omit<DraftProps, 'type'>) {
  const { text, type, flush, reset } = useSavedText(value, onSave)
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') void flush()
    if (event.key === 'Escape' && reset()) event.stopPropagation()
  }
  return <TextField {...rest} value={text} onChange={type} onBlur={() => void flush()} onKeyDown={onKeyDown} />
}

/** Keeps the figure until the field is left or Enter is pressed; Escape takes it back, and so does false for one that can't be stored. */
function DraftField({ value, onSave, ...rest }: DraftProps) {
  const [draft, setDraft] = useState(value)
  const isTyped = useRef(false)
  useEffect(() => setDraft(value), [value])
  const save = () => {
    isTyped.current = false
    if (draft !== value && onSave(draft) === false) setDraft(value)
  }
  // What was left is on its way already: sent again, it would be a second step to undo.
  useUnmountFlush(useId(), () => isTyped.current && save())
  const type = (text: string) => {
    isTyped.current = true
    setDraft(text)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') save()
    if (event.key !== 'Escape' || draft === value) return
    event.stopPropagation()
    setDraft(value)
  }
  return <TextField {...rest} value={draft} onChange={type} onBlur={save} onKeyDown={onKeyDown} />
}

/** Amounts are read as people write them. The browser's field for numbers drops a comma: "4,5" would be 45. */
function AmountField({
  value,
  onSave,
  read = (text) => readNumber(text, region),
  ...rest
}: Pick<DraftProps, 'label' | 'hint'> & {
  value: number | null
  onSave: (value: number | null) => void
  read?: (text: string) => number | null
}) {
  const save = (text: string) => {
    const amount = read(text)
    if (text.trim() && (amount === null || amount < 0)) {
      showNotice({ text: `“${text.trim()}” is not an amount, so this stays as it was.`, icon: 'info' }, 6000)
      return false
    }
    onSave(amount)
  }
  return <DraftField {...rest} inputMode="decimal" value={value === null ? '' : writeNumber(value, region)} onSave={save} />
}

/** `onSave` is a promise where the day may become another one. */
function PlanDay({
  value,
  onSave,
  ...rest
}: Omit<DraftProps, 'value' | 'onSave'> & { value: number | null; onSave: (day: number | null) => unknown }) {
  const take = (text: string) => {
    const day = text ? readDateField(text) : null
    return !text || day !== null ? onSave(day) : undefined
  }
  return <DateField {...rest} value={toDateField(value)} onChange={take} />
}

/** Why the task starts later than asked. */
function freeDayHint({ calendar }: ProjectPlan, day: number | null): string | undefined {
  const holidays = holidaySet(calendar)
  if (day === null || isWorking(day, calendar, holidays)) return undefined
  const name = formatWeekday(day)
  return `${name} is no working day.`
}

export function TaskInspector({ task, plan, onClose }: { task: PlanTask; plan: ProjectPlan; onClose: () => void }) {
  const owners = useId()
  const { people } = useTeamPeople()
  const [dueError, setDueError] = useState('')
  const done = isDone(task)
  const change = (patch: TaskPlanPatch) => void changeTask(task.id, patch)
  const names = new Set([
    ...plan.tasks.flatMap(({ assignee }) => assignee?.trim() || []),
    ...people.map(({ firstName, lastName, handle }) => [firstName, lastName].filter(Boolean).join(' ') || handle),
  ])

  const setStart = (day: number | null) => {
    if (day === null) return change({ planStart: null })
    // The day by which it has to be done was given already, and stays.
    const isOnlyDue = task.planStart === null && task.planDue !== null && startOfDay(day) <= task.planDue && !task.isMilestone
    return isOnlyDue ? change({ planStart: startOfDay(day) }) : moveTaskTo(task, startOfDay(day))
  }
  const setDue = (day: number | null) => {
    setDueError('')
    if (day === null) return change({ planDue: null })
    if (task.isMilestone) return change({ planStart: startOfDay(day), planDue: endOfDay(day) })
    const start = task.scheduledStartMs
    if (day < dayOf(start)) return setDueError('This day lies before the start. Choose a later one, or move the start first.')
    // From where the task stands now, which its links may have put later than planned.
    change({ planStart: start, planDue: endOfDay(day) })
  }
  const more = (at: Element) =>
    openMenu(at, [
      { label: 'Open desk', icon: 'desk', onClick: () => useViewStore.getState().goTask(task.id) },
      { separator: true },
      {
        label: 'Move to Trash',
        icon: 'delete',
        danger: true,
        onClick: () => {
          onClose()
          void removeNode(task.id)
        },
      },
    ])

  return (
    <aside className={styles.inspector} aria-label="Task">
      <header>
        <Check
          round
          checked={done}
          aria-label={done ? 'Mark as open' : 'Mark as done'}
          onChange={(checked) => void setTaskStatus(task.id, checked ? 'done' : 'open')}
        />
        <span className={styles.grow} />
        <IconButton small icon="more_horiz" label="More" onClick={(event) => more(event.currentTarget)} />
        <IconButton small icon="close" label="Close" onClick={onClose} />
      </header>
      <WordsField label="Title" value={task.title} onSave={(title) => renameTask(task.id, title.trim())} />
      <WordsField
        label="Owner"
        value={task.assignee ?? ''}
        list={owners}
        placeholder="Unassigned"
        onSave={(assignee) => changeTask(task.id, { assignee })}
      />
      <datalist id={owners}>
        {[...names].map((name) => (
          <option key={name} value={name} />
        ))}
      </datalist>
      <div className={styles.pair}>
        <PlanDay label="Start" value={task.scheduledStartMs} onSave={setStart} />
        <PlanDay label="Due" value={task.planDue} onSave={setDue} />
      </div>
      {dueError && (
        <p className={styles.error} role="alert">
          {dueError}
        </p>
      )}
      <div className={styles.pair}>
        <AmountField
          label="Estimate in hours"
          hint={
            !task.isMilestone && task.planStart !== null && task.planDue !== null ? 'Start and due decide how long it takes.' : undefined
          }
          value={task.estimateMinutes === null ? null : Math.round((task.estimateMinutes / MINUTES) * 100) / 100}
          read={(text) => readEstimate(text, 'h')}
          onSave={(estimateMinutes) => change({ estimateMinutes })}
        />
        <DraftField
          label="Progress in %"
          type="number"
          min={0}
          max={100}
          step={5}
          disabled={done}
          value={String(task.progressPct)}
          onSave={(text) => change({ progressPct: Number(text) })}
        />
      </div>
      <Switch label="Milestone" checked={task.isMilestone} onChange={(isMilestone) => change({ isMilestone })} />
      <div className={styles.pair}>
        <PlanDay
          label="Must start"
          value={task.mustStartMs}
          hint={freeDayHint(plan, task.mustStartMs)}
          onSave={(day) => change({ mustStartMs: day === null ? null : startOfDay(day) })}
        />
        <PlanDay label="Deadline" value={task.deadlineMs} onSave={(day) => change({ deadlineMs: day === null ? null : endOfDay(day) })} />
      </div>
      <AmountField label="Cost" value={task.cost} onSave={(cost) => change({ cost })} />
      <h3>Links</h3>
      <TaskLinks task={task} plan={plan} />
    </aside>
  )
}
