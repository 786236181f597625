// One day in full, with what can be changed about its tasks and planned time.

import { type ReactNode, useEffect, useRef, useState } from 'react'
import type { ExternalEvent } from '../../../../shared/records/calendar.ts'
import { NODE_STATUSES, type Node, type NodePatch, type NodeStatus } from '../../../../shared/records/node.ts'
import type { TimeBlock, TimeBlockPatch } from '../../../../shared/records/timeBlock.ts'
import { formatDueHour, formatLongDay, formatTime, formatWeekday } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { DateField } from '../../lib/kit/DateField.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useSavedText } from '../../lib/savedText.ts'
import { openFocusItem } from '../../lib/services/focusItem.ts'
import { offerLetterToGuests } from '../../lib/services/meetingGuests.ts'
import { nameOfBlock } from '../../lib/services/nameOfBlock.ts'
import { openAddress } from '../../lib/services/openAddress.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './calendar.module.css'
import { countOf, type DayBucket } from './useMonth.ts'

interface Props {
  day: number
  bucket: DayBucket
  onClose(): void
  onChanged(): void
}
export function CalendarDayModal({ day, bucket, onClose, onChanged }: Props) {
  const count = countOf(bucket)
  const [first] = [...bucket.blocks, ...bucket.events, ...bucket.tasks, ...bucket.items]
  const [open, setOpen] = useState<string | null>(count === 1 ? (first?.id ?? null) : null)
  const line = (id: string, colour: string, title: string, detail: string, body: ReactNode) => (
    <li key={id}>
      <button type="button" aria-expanded={open === id} onClick={() => setOpen(open === id ? null : id)}>
        <b style={{ background: colour }} />
        <span>
          {title}
          <small>{detail}</small>
        </span>
      </button>
      {open === id && <div className={styles.details}>{body}</div>}
    </li>
  )
  return (
    <Dialog
      title={`${formatWeekday(day)}, ${formatLongDay(day)}`}
      width={460}
      onClose={onClose}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
    >
      <p>{count ? `${count} ${count === 1 ? 'entry' : 'entries'}` : 'Nothing scheduled'}</p>
      {!count && <p>Nothing falls on this day.</p>}
      <ul className={styles.entries}>
        {bucket.blocks.map((block) =>
          line(
            block.id,
            'var(--tone-violet)',
            nameOfBlock(block),
            `${formatTime(block.startMs)} · ${block.durationMin} min`,
            <CalendarBlockEditor block={block} onChanged={onChanged} />,
          ),
        )}
        {bucket.events.map((event) =>
          line(
            event.id,
            'var(--tone-sky)',
            event.title || 'Untitled event',
            event.allDay ? 'All day' : formatTime(event.startMs),
            <CalendarEventDetails event={event} />,
          ),
        )}
        {bucket.tasks.map((task) =>
          line(
            task.id,
            'var(--good)',
            task.title || 'Untitled desk',
            `due · ${task.status.replace('_', ' ')}`,
            <CalendarTaskEditor task={task} onClose={onClose} />,
          ),
        )}
        {bucket.items.map(({ id, title, dueAt }) =>
          line(
            id,
            'var(--good)',
            title || 'Untitled task',
            ['due', formatDueHour(dueAt), 'in Focus'].filter(Boolean).join(' · '),
            <Button
              small
              onClick={() => {
                onClose()
                openFocusItem(id)
              }}
            >
              Open this task
            </Button>,
          ),
        )}
      </ul>
    </Dialog>
  )
}

const two = (value: number) => String(value).padStart(2, '0')
const dateInput = (time: number) => {
  const day = new Date(time)
  return `${day.getFullYear()}-${two(day.getMonth() + 1)}-${two(day.getDate())}`
}

function CalendarTaskEditor({ task, onClose }: { task: Node; onClose(): void }) {
  const save = (patch: NodePatch) => useNodeStore.getState().update(task.id, patch)
  const title = useSavedText(task.title, (text) => (text.trim() ? save({ title: text.trim() }) : false))
  const assignee = useSavedText(task.assignee ?? '', (text) => save({ assignee: text.trim() || null }))
  const moveTo = async (typed: string) => {
    const [year = 0, month = 0, day = 0] = typed.split('-').map(Number)
    if (!day || task.dueDate === null) return
    // To the second: the last one of a day is how a whole day is kept.
    await save({ dueDate: new Date(task.dueDate).setFullYear(year, month - 1, day) })
  }
  const go = () => {
    onClose()
    void useViewStore.getState().goTask(task.parentId ?? task.id)
  }
  return (
    <>
      <TextField label="Title" value={title.text} onChange={title.type} onBlur={() => void title.flush()} />
      <DateField label="Due" value={task.dueDate === null ? '' : dateInput(task.dueDate)} onChange={moveTo} />
      <SelectField
        label="Status"
        value={task.status}
        options={NODE_STATUSES.map((value) => ({ value, label: value.replace('_', ' ') }))}
        onChange={(status) => void save({ status: status as NodeStatus })}
      />
      <TextField label="Who" placeholder="Unassigned" value={assignee.text} onChange={assignee.type} onBlur={() => void assignee.flush()} />
      <Button tone="plain" small onClick={go}>
        Open the desk this is on →
      </Button>
    </>
  )
}

function CalendarBlockEditor({ block, onChanged }: { block: TimeBlock; onChanged(): void }) {
  const [minutes, setMinutes] = useState(String(block.durationMin))
  const [note, setNote] = useState<string | null>(null)
  const save = (patch: TimeBlockPatch) =>
    useTimeBlockStore
      .getState()
      .update(block.id, patch)
      .then(
        (now) => {
          if (now) offerLetterToGuests(block, now)
          setNote(null)
          onChanged()
        },
        (error: unknown) => setNote(error instanceof Error ? error.message : String(error)),
      )
  const title = useSavedText(block.title, (text) => save({ title: text }))
  const start = new Date(block.startMs)
  const stored = `${two(start.getHours())}:${two(start.getMinutes())}`
  // Kept once it is whole: on the way to 10:30 it is 1:00, and the block would go to another place in the list.
  const [starts, setStarts] = useState(stored)
  useEffect(() => setStarts(stored), [stored])
  const keep = useRef(() => {})
  keep.current = () => {
    const length = Number.parseInt(minutes, 10)
    const [hour = Number.NaN, minute = Number.NaN] = starts.split(':').map(Number)
    const patch = {
      ...(length > 0 && length !== block.durationMin && { durationMin: length }),
      ...(starts !== stored && hour + minute >= 0 && { startMs: new Date(block.startMs).setHours(hour, minute, 0, 0) }),
    }
    if (Object.keys(patch).length) void save(patch)
  }
  // A field that goes away is not told that it was left.
  useEffect(() => () => keep.current(), [])
  return (
    <>
      <TextField label="Title" value={title.text} onChange={title.type} onBlur={() => void title.flush()} />
      <TextField label="Starts" type="time" value={starts} onChange={setStarts} onBlur={() => keep.current()} />
      <TextField
        label="For"
        type="number"
        min={5}
        step={5}
        value={minutes}
        error={note}
        onChange={setMinutes}
        onBlur={() => keep.current()}
      />
    </>
  )
}

function CalendarEventDetails({ event }: { event: ExternalEvent }) {
  const { allDay, startMs, endMs, location, organizer, description, url } = event
  return (
    <>
      <p>{allDay ? 'All day' : `${formatTime(startMs)} – ${formatTime(endMs)}`}</p>
      {location && <p>{location}</p>}
      {organizer && <p>{organizer}</p>}
      {description && <p>{description.slice(0, 600)}</p>}
      <p className={styles.quiet}>
        This comes from a subscribed calendar, so it is read-only here.
        {url && ' Open it where it lives to change it.'}
      </p>
      {url && (
        <Button small onClick={() => void openAddress(url)}>
          Open in its own calendar →
        </Button>
      )}
    </>
  )
}
