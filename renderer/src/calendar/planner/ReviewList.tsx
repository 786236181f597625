// The proposed blocks in the order of the day. Times and lengths can be changed, rows dragged, before anything is booked.

import { type DragEvent, Fragment, useState } from 'react'
import { durationLabel } from '../../../../shared/bookingText.ts'
import { occupiesTime } from '../../../../shared/planner/freeTime.ts'
import { blockEnd } from '../../../../shared/records/timeBlock.ts'
import { calendarDaysBetween } from '../../../../shared/workItems/due.ts'
import { formatLongWeekday, formatTime } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { useExternalEventsStore } from '../../lib/stores/calendars.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { useCardFloor } from '../../lib/view/floatingCards.ts'
import { dateField, readFields, timeField } from '../booking/fields.ts'
import { PLAN_ROW_DRAG } from '../drag.ts'
import styles from './planner.module.css'
import { type PlanRow, usePlanner } from './planner.ts'

const STRONG_GAP_MIN = 30
type Span = Pick<PlanRow, 'startMs' | 'durationMin'>
const overlaps = (a: Span, b: Span) => a.startMs < blockEnd(b) && b.startMs < blockEnd(a)

export function ReviewList({ rows, className }: { rows: readonly PlanRow[]; className?: string }) {
  const { busy, moves, accept, discard, reorder } = usePlanner()
  const blocks = useTimeBlockStore((state) => state.blocks)
  const events = useExternalEventsStore((state) => state.events)
  const [dragged, setDragged] = useState<string | null>(null)
  const [marker, setMarker] = useState<{ id: string; position: 'before' | 'after' } | null>(null)
  const ordered = [...rows].sort((a, b) => a.startMs - b.startMs)
  // What is moved away leaves its time free.
  const leaving = new Set(moves?.map(({ block }) => block.id))
  const taken: Span[] = [
    ...blocks.filter((block) => occupiesTime(block) && !leaving.has(block.id)),
    ...events
      .filter(({ allDay, selfResponse }) => !allDay && selfResponse !== 'declined')
      .map(({ startMs, endMs }) => ({ startMs, durationMin: (endMs - startMs) / 60_000 })),
  ]

  useCardFloor()

  const over = (event: DragEvent, id: string) => {
    if (!event.dataTransfer.types.includes(PLAN_ROW_DRAG)) return
    event.preventDefault()
    const { top, height } = event.currentTarget.getBoundingClientRect()
    const position = event.clientY < top + height / 2 ? 'before' : 'after'
    if (marker?.id !== id || marker.position !== position) setMarker({ id, position })
  }
  const end = () => {
    setDragged(null)
    setMarker(null)
  }
  const drop = (event: DragEvent) => {
    const moved = event.dataTransfer.getData(PLAN_ROW_DRAG) || dragged
    if (moved && marker) reorder(moved, marker.id, marker.position)
    end()
  }
  return (
    <section className={join(styles.rail, className)} aria-label="Proposed blocks">
      <header>
        <h2>Proposed</h2>
      </header>
      <ol className={styles.rows}>
        {ordered.map((row, index) => {
          const before = ordered[index - 1]
          const gap = before ? Math.round((row.startMs - blockEnd(before)) / 60_000) : 0
          const isOpen =
            gap >= STRONG_GAP_MIN && before && !taken.some((one) => overlaps(one, { startMs: blockEnd(before), durationMin: gap }))
          const newDay = !before || calendarDaysBetween(before.startMs, row.startMs) !== 0
          const clash = taken.some((block) => overlaps(block, row)) || ordered.some((other) => other !== row && overlaps(other, row))
          return (
            <Fragment key={row.id}>
              {newDay ? (
                <li className={styles.dayName}>{formatLongWeekday(row.startMs)}</li>
              ) : (
                gap > 0 && (
                  <li className={join(styles.gap, isOpen && styles.wide)}>
                    {durationLabel(gap)}
                    {isOpen && ' open'}
                  </li>
                )
              )}
              <ReviewRow
                row={row}
                clash={clash}
                marker={marker?.id === row.id && dragged !== row.id ? marker.position : null}
                onDragStart={() => setDragged(row.id)}
                onDragOver={(event) => over(event, row.id)}
                onDrop={drop}
                onDragEnd={end}
              />
            </Fragment>
          )
        })}
      </ol>
      <footer data-card-floor>
        <Button tone="primary" disabled={busy} onClick={() => void accept()}>
          {moves ? 'Move' : 'Book'} {rows.length} {rows.length === 1 ? 'block' : 'blocks'}
        </Button>
        <Button tone="plain" disabled={busy} onClick={discard}>
          Discard
        </Button>
      </footer>
    </section>
  )
}

interface ReviewRowProps {
  row: PlanRow
  clash: boolean
  marker: 'before' | 'after' | null
  onDragStart: () => void
  onDragOver: (event: DragEvent) => void
  onDrop: (event: DragEvent) => void
  onDragEnd: () => void
}

function ReviewRow({ row, clash, marker, onDragStart, onDragOver, onDrop, onDragEnd }: ReviewRowProps) {
  const { change, drop } = usePlanner.getState()
  const [editing, setEditing] = useState<'when' | 'dur' | null>(null)
  const { id, title, reason, startMs, durationMin } = row
  // Taken once it is whole: on the way to 10:30 it is 1:00, and the row would go to another place in the list.
  const [when, setWhen] = useState({ day: '', time: '' })
  const close = () => {
    // A year that is half typed begins with noughts.
    const at = editing === 'when' && !when.day.startsWith('0') ? readFields(when.day, when.time) : null
    if (at !== null) change(id, { startMs: at })
    setEditing(null)
  }
  const openWhen = () => {
    setWhen({ day: dateField(startMs), time: timeField(startMs) })
    setEditing('when')
  }
  const takeLength = (text: string) => {
    const minutes = Number(text)
    if (minutes > 0) change(id, { durationMin: Math.max(5, Math.round(minutes / 5) * 5) })
    close()
  }
  return (
    <li
      className={join(styles.row, marker && styles[marker])}
      draggable={!editing}
      data-tip={editing ? undefined : 'Drag to reorder — the item takes the slot it lands on'}
      onDragStart={(event) => {
        event.dataTransfer.setData(PLAN_ROW_DRAG, id)
        event.dataTransfer.effectAllowed = 'move'
        onDragStart()
      }}
      onDragOver={onDragOver}
      onDrop={onDrop}
      onDragEnd={onDragEnd}
    >
      {editing === 'when' ? (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
        <div
          role="group"
          aria-label="When"
          className={styles.fields}
          onKeyDown={(event) => (event.key === 'Enter' || event.key === 'Escape') && close()}
          onBlur={(event) => !event.currentTarget.contains(event.relatedTarget) && close()}
        >
          <input
            // biome-ignore lint/a11y/noAutofocus: the user has just asked to change it
            autoFocus
            type="date"
            className="zv-field"
            aria-label="Day"
            value={when.day}
            onChange={({ target }) => setWhen({ ...when, day: target.value })}
          />
          <input
            type="time"
            className="zv-field"
            aria-label="Start"
            value={when.time}
            onChange={({ target }) => setWhen({ ...when, time: target.value })}
          />
        </div>
      ) : (
        <button
          type="button"
          className={styles.time}
          data-tip={`Change the day or start time — ends ${formatTime(blockEnd(row))}`}
          onClick={openWhen}
        >
          {formatTime(startMs)}
        </button>
      )}
      <div className={styles.words}>
        <b>{title || 'Untitled task'}</b>
        <small>{reason}</small>
        {clash && (
          <span data-tip="Overlaps another block — adjust the time or duration">
            <Chip tone="warn">overlaps</Chip>
          </span>
        )}
      </div>
      {editing === 'dur' ? (
        <input
          // biome-ignore lint/a11y/noAutofocus: the user has just asked to change it
          autoFocus
          type="number"
          min={5}
          step={5}
          className={join('zv-field', styles.minutes)}
          aria-label="Minutes"
          defaultValue={durationMin}
          onFocus={(event) => event.target.select()}
          onKeyDown={(event) => {
            if (event.key === 'Escape') close()
            else if (event.key === 'Enter') takeLength(event.currentTarget.value)
          }}
          onBlur={(event) => takeLength(event.target.value)}
        />
      ) : (
        <button type="button" className={styles.length} data-tip="Change how long this gets" onClick={() => setEditing('dur')}>
          {durationLabel(durationMin)}
        </button>
      )}
      <IconButton small icon="close" label="Drop this block from the plan" onClick={() => drop(id)} />
    </li>
  )
}
