// A checklist whose items live in the widget itself.
import { useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { useKeysForNext } from '../../lib/kit/keysForNext.ts'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { NameField } from '../../lib/NameField.tsx'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { recordContentStep } from '../kit/contentStep.ts'
import { besideOthers, mergeElements } from '../kit/mergeEdits.ts'
import { useDraft } from '../kit/useDraft.ts'
import { AddTask } from './AddTask.tsx'
import { DayField } from './DayField.tsx'
import { DueLabel } from './DueLabel.tsx'
import { FILTERS } from './deskTasks.ts'
import { ListOptionsBar, ListOptionsButton } from './ListOptions.tsx'
import { newOwnTask, OWN_DUE_HOUR, type OwnTask, readOwnList, shownOwnTasks, writeOwnList } from './ownTasks.ts'
import { tellFocus, useFocusChanges } from './ownTasksInFocus.ts'
import styles from './TaskRows.module.css'
import { useHeldRows } from './useHeldRows.ts'
import { useMinute } from './useMinute.ts'

const FORM = { read: readOwnList, write: writeOwnList, merge: mergeElements, delay: 0 }

export function OwnTaskList({ widget, inline }: WidgetBodyProps) {
  const [list, change, flush] = useDraft(widget, FORM)
  const { editable } = usePresentation()
  const now = useMinute()
  const { filter, items } = list
  const held = useHeldRows(shownOwnTasks(list).map(({ id }) => id))
  const shown = held.ids.flatMap((id) => items.find((task) => task.id === id) ?? [])
  const open = items.filter(({ done }) => !done).length

  const latest = useRef(items)
  latest.current = items
  const put = async (next: OwnTask[]) => {
    latest.current = next
    change((before) => ({ ...before, items: next }))
    await flush()
  }
  const write = (next: OwnTask[]) => {
    tellFocus(latest.current, next, widget)
    return put(next)
  }
  useFocusChanges(editable, items, (next) => void put(next))
  const apply = (label: string, next: OwnTask[], toast?: boolean) => {
    void write(next)
    const stored = (tasks: OwnTask[]) => writeOwnList({ filter, items: tasks })
    recordContentStep({
      widgetId: widget.id,
      label,
      before: stored(items),
      after: stored(next),
      toast: toast ? `Deleted ${label.slice('Delete '.length)}` : undefined,
      // Others may have written in it since.
      merge: mergeElements,
      save(content, began) {
        tellFocus(readOwnList(began).items, readOwnList(content).items, widget)
        return useWidgetStore.getState().update(widget.id, { content }, { record: false, began })
      },
    })
  }
  const edit = (task: OwnTask, label: string, part: Partial<OwnTask>) =>
    apply(
      label,
      items.map((one) => (one.id === task.id ? { ...one, ...part } : one)),
    )

  const options = (
    <Segmented
      label="Which tasks"
      value={filter}
      options={FILTERS}
      onChange={(next) => {
        held.release()
        change((before) => ({ ...before, filter: next }))
      }}
    />
  )
  const count = items.length > 0 && (
    <span className={styles.count} data-tip="Open tasks on this list" data-beside-name>
      {open} open
    </span>
  )
  return (
    <WidgetBodyFrame
      widget={widget}
      label="Tasks"
      inline={inline}
      className={styles.body}
      aside={
        <>
          {count}
          {editable && <ListOptionsButton>{options}</ListOptionsButton>}
        </>
      }
    >
      {inline && editable && (
        <ListOptionsBar>
          {options}
          {count}
        </ListOptionsBar>
      )}
      {shown.length > 0 && (
        <ul {...held.area}>
          {shown.map((task) => (
            <OwnRow
              key={task.id}
              task={task}
              now={now}
              onToggle={() =>
                held.tick(task.id, () => edit(task, `${task.done ? 'Reopen' : 'Complete'} “${task.title}”`, { done: !task.done }))
              }
              onRename={(title) => edit(task, `Rename “${task.title}”`, { title })}
              onDue={(dueAt) => edit(task, `${dueAt === null ? 'Clear the due date of' : 'Set a due date on'} “${task.title}”`, { dueAt })}
              onDelete={() =>
                apply(
                  `Delete “${task.title}”`,
                  items.filter(({ id }) => id !== task.id),
                  true,
                )
              }
            />
          ))}
        </ul>
      )}
      {!shown.length && (
        <p className={styles.empty}>
          {!items.length ? 'No tasks yet' : filter === 'done' ? 'Nothing finished yet' : 'Nothing outstanding'}
        </p>
      )}
      {editable && (
        <AddTask
          placeholder="Add a task…"
          isMain
          listId={widget.id}
          onAdd={(title) => apply(`Add “${title}”`, [...items, newOwnTask(title)])}
          onAddLines={(lines) => apply(`Add ${lines.length} tasks`, [...items, ...lines.map(({ title, done }) => newOwnTask(title, done))])}
        />
      )}
    </WidgetBodyFrame>
  )
}

interface OwnRowProps {
  task: OwnTask
  now: number
  onToggle: () => void
  onRename: (title: string) => void
  onDue: (time: number | null) => void
  onDelete: () => void
}

const kindOf = (at: Element) => (at.matches('[type="checkbox"]') ? 'li [type="checkbox"]' : 'li > button:last-child')

function OwnRow({ task, now, onToggle, onRename, onDue, onDelete }: OwnRowProps) {
  const [isRenaming, setRenaming] = useState(false)
  const { title, done, dueAt } = task
  const known = useRef(title)
  const rename = (name: string) => {
    const next = name && besideOthers(known.current, name, title)
    known.current = name || known.current
    if (next && next !== title) onRename(next)
  }
  const begin = () => {
    known.current = title
    setRenaming(true)
  }
  const row = useRef<HTMLLIElement>(null)
  useKeysForNext(row, kindOf)
  return (
    <li ref={row} className={join(styles.row, done && styles.done)}>
      <Check round checked={done} aria-label={`${done ? 'Reopen' : 'Complete'} “${title}”`} onChange={onToggle} />
      {isRenaming ? (
        <NameField start={title} className={styles.rename} aria-label="Title" onSave={rename} onDone={() => setRenaming(false)} />
      ) : (
        <button
          type="button"
          className={styles.title}
          data-tip="Double-click to edit"
          onDoubleClick={begin}
          // A press of the Enter key counts no clicks.
          onClick={({ detail }) => detail === 0 && begin()}
        >
          {title}
        </button>
      )}
      <span className={join(styles.due, !dueAt && styles.onHover)}>
        {dueAt ? <DueLabel due={dueAt} now={now} isDone={done} /> : <SymbolIcon name="event" size={14} />}
        <DayField value={dueAt} hour={OWN_DUE_HOUR} aria-label={`Due date of “${title}”`} className={styles.dayOver} onChange={onDue} />
      </span>
      <IconButton small icon="close" iconSize={14} label="Delete task" className={styles.onHover} onClick={onDelete} />
    </li>
  )
}
