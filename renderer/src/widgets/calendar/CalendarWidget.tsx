// A month on a desk: what is due, what is planned, and what subscribed calendars hold.

import { useMemo, useState } from 'react'
import { isWholeDays } from '../../../../shared/records/timeBlock.ts'
import { isTerminalWorkItemState } from '../../../../shared/workItems/states.ts'
import { formatDayAndMonth, formatDueHour, formatLongWeekday, formatMonth, formatTime } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { openFocusItem } from '../../lib/services/focusItem.ts'
import { nameOfBlock } from '../../lib/services/nameOfBlock.ts'
import { CALENDAR_COLOUR, useExternalCalendarsStore } from '../../lib/stores/calendars.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useToday } from '../../lib/useToday.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { DraftSteps } from '../kit/draftSteps.ts'
import { mergeFields } from '../kit/mergeEdits.ts'
import { CalendarDayModal } from './CalendarDayModal.tsx'
import { CalendarFilterEditor } from './CalendarFilterEditor.tsx'
import styles from './calendar.module.css'
import { type CalendarWidgetContent, describeCalendarFilter, monthCells, monthOf, readCalendarWidget } from './filter.ts'
import { countOf, type DayBucket, NOTHING, useMonth } from './useMonth.ts'

const WEEKDAYS = ['M', 'T', 'W', 'T', 'F', 'S', 'S']
const MOST_DOTS = 3

export function useCalendarColour(): (calendarId: string | null) => string {
  const calendars = useExternalCalendarsStore((state) => state.calendars)
  return (calendarId) => calendars.find(({ id }) => id === calendarId)?.color || CALENDAR_COLOUR
}

export default function CalendarWidget({ widget, inline }: WidgetBodyProps) {
  const content = useMemo(() => readCalendarWidget(widget.content), [widget.content])
  const { filter, editing } = content
  const { editable } = usePresentation()
  const today = useToday()
  const [shownMonth, setShownMonth] = useState<number | null>(null)
  const month = monthOf(shownMonth ?? content.month ?? today)
  const { days, end } = useMemo(() => monthCells(month), [month])
  const { days: buckets, blockError, reload } = useMonth(days[0] ?? month, end, filter, widget.taskId)
  const [chosen, setChosen] = useState<number | null>(null)
  const selected = chosen ?? today
  const [open, setOpen] = useState<number | null>(null)
  // It stays open until the next visit, and only a press of its button is meant to go on by keyboard.
  const [takesKeys, setTakesKeys] = useState(false)
  const colourOf = useCalendarColour()

  const steps = useMemo(() => new DraftSteps({ widgetId: widget.id, merge: mergeFields }), [widget.id])
  const save = (change: Partial<CalendarWidgetContent>) => {
    if (!editable) return
    const next = JSON.stringify({ ...content, ...change })
    // Which month is seen is no step.
    if (change.filter) {
      steps.begin(() => JSON.stringify(content))
      steps.keep(next)
    }
    void useWidgetStore.getState().update(widget.id, { content: next }, { record: false })
  }
  const show = (next: number) => {
    setShownMonth(next)
    // The present month is none that was chosen, or it would still be shown in the next one.
    save({ month: next === monthOf(today) ? null : next })
  }
  const bucketOf = (day: number): DayBucket => buckets.get(day) ?? NOTHING
  return (
    <WidgetBodyFrame
      widget={widget}
      label="Calendar"
      inline={inline}
      flush
      aside={
        editable && (
          <IconButton
            small
            icon="filter_list"
            label="Filter criteria"
            on={editing}
            onClick={() => {
              setTakesKeys(!editing)
              save({ editing: !editing })
            }}
          />
        )
      }
    >
      <div className={styles.calendar}>
        {editing ? (
          <CalendarFilterEditor
            takesKeys={takesKeys}
            filter={filter}
            onChange={(next) => save({ filter: next })}
            onDone={() => save({ editing: false })}
          />
        ) : (
          <p className={styles.quiet}>{describeCalendarFilter(filter)}</p>
        )}
        <header>
          <strong className={styles.month}>{formatMonth(month)}</strong>
          <IconButton small icon="chevron_left" label="Previous month" onClick={() => show(monthOf(month, -1))} />
          <IconButton small icon="chevron_right" label="Next month" onClick={() => show(monthOf(month, 1))} />
          <Button
            small
            tone="plain"
            onClick={() => {
              setChosen(null)
              show(monthOf(today))
            }}
          >
            Today
          </Button>
        </header>
        <div className={styles.grid}>
          {WEEKDAYS.map((letter, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two days begin with the same letter
            <small key={at}>{letter}</small>
          ))}
          {days.map((day) => {
            const bucket = bucketOf(day)
            const count = countOf(bucket)
            const colours = [...bucket.blocks, ...bucket.events].map(({ calendarId }) => colourOf(calendarId))
            return (
              <button
                key={day}
                type="button"
                aria-pressed={day === selected}
                aria-label={formatDayAndMonth(day)}
                title={count ? `${count} on this day — double-click to open` : undefined}
                className={join(styles.cell, monthOf(day) !== month && styles.outside, day === today && styles.today)}
                onClick={() => setChosen(day)}
                onDoubleClick={() => setOpen(day)}
              >
                <span>{new Date(day).getDate()}</span>
                {count > 0 && (
                  <i>
                    {bucket.tasks.length + bucket.items.length > 0 && <b style={{ background: 'var(--good)' }} />}
                    {[...new Set(colours)].slice(0, MOST_DOTS).map((colour) => (
                      <b key={colour} style={{ background: colour }} />
                    ))}
                  </i>
                )}
              </button>
            )
          })}
        </div>
        <DayStrip day={selected} bucket={bucketOf(selected)} onOpen={() => setOpen(selected)} />
        {blockError && <p className={styles.quiet}>Time blocks unavailable: {blockError}</p>}
      </div>
      {open !== null && <CalendarDayModal day={open} bucket={bucketOf(open)} onClose={() => setOpen(null)} onChanged={reload} />}
    </WidgetBodyFrame>
  )
}

function DayStrip({ day, bucket, onOpen }: { day: number; bucket: DayBucket; onOpen(): void }) {
  const colourOf = useCalendarColour()
  const isEmpty = !countOf(bucket)
  return (
    <section className={styles.strip}>
      <header>
        <strong className={styles.day}>{formatLongWeekday(day)}</strong>
        {!isEmpty && (
          <Button small tone="plain" onClick={onOpen}>
            Open day
          </Button>
        )}
      </header>
      {isEmpty && <p className={styles.quiet}>Nothing scheduled</p>}
      {bucket.blocks.map((block) => (
        <button key={block.id} type="button" className={styles.entry} onClick={onOpen}>
          <b style={{ background: colourOf(block.calendarId) }} />
          <time>{isWholeDays(block) ? 'all day' : formatTime(block.startMs)}</time>
          <span>{nameOfBlock(block)}</span>
          {!isWholeDays(block) && <small>{block.durationMin}m</small>}
        </button>
      ))}
      {bucket.events.map(({ id, title, startMs, allDay, calendarId, location }) => (
        <button key={id} type="button" className={styles.entry} title={location ? `${title} — ${location}` : title} onClick={onOpen}>
          <b style={{ background: colourOf(calendarId) }} />
          <time>{allDay ? 'all day' : formatTime(startMs)}</time>
          <span>{title || 'Untitled event'}</span>
        </button>
      ))}
      {bucket.tasks.map(({ id, title, status }) => (
        <button key={id} type="button" className={styles.entry} title="Open for detail" onClick={onOpen}>
          <b style={{ background: 'var(--good)' }} />
          <time>due</time>
          <span className={join(status === 'done' && styles.done)}>{title || 'Untitled desk'}</span>
          {status === 'done' && <SymbolIcon name="check" size={14} />}
        </button>
      ))}
      {bucket.items.map(({ id, title, workItemState, dueAt }) => (
        <button key={id} type="button" className={styles.entry} title="Open for detail" onClick={() => openFocusItem(id)}>
          <b style={{ background: 'var(--good)' }} />
          <time>{formatDueHour(dueAt) || 'due'}</time>
          <span className={join(isTerminalWorkItemState(workItemState) && styles.done)}>{title || 'Untitled task'}</span>
          {isTerminalWorkItemState(workItemState) && <SymbolIcon name="check" size={14} />}
        </button>
      ))}
    </section>
  )
}
