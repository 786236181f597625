// The user's day beside their work, and the month to choose another one from.
import { useEffect, useState } from 'react'
import { formatDayOfWeek, formatLongWeekday, formatMonth, weekdayNames } from '../../../../shared/dates.ts'
import { blockEnd } from '../../../../shared/records/timeBlock.ts'
import { addDays, startOfDay } from '../../../../shared/workItems/due.ts'
import { BlockEditorDialog, type EditorRequest, WeekTimeGrid } from '../../calendar/index.ts'
import { api } from '../../lib/api/index.ts'
import { daysOfEvent } from '../../lib/daysOfEvent.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './calendar.module.css'

const monthOf = (time: number, by = 0) => {
  const date = new Date(time)
  return new Date(date.getFullYear(), date.getMonth() + by, 1).getTime()
}

/** Whole weeks from Monday on that cover the month. */
function daysOfMonth(month: number): number[] {
  const first = addDays(month, -((new Date(month).getDay() + 6) % 7))
  const end = monthOf(month, 1)
  const days: number[] = []
  for (let day = first; day < end || days.length % 7; day = addDays(day, 1)) days.push(day)
  return days
}

function useBookedDays(days: readonly number[]): ReadonlySet<number> {
  const [booked, setBooked] = useState<ReadonlySet<number>>(new Set())
  const planned = useTimeBlockStore((state) => state.blocks)
  const [from, to] = [days[0] ?? 0, addDays(days.at(-1) ?? 0, 1)]
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is planned, moved or deleted asks again
  useEffect(() => {
    let wanted = true
    Promise.all([api.timeBlocks.list(from, to), api.externalCalendars.listEvents(from, to)]).then(
      ([blocks, events]) => {
        const own = blocks.map((block) => ({ startMs: block.startMs, endMs: blockEnd(block), allDay: false }))
        if (wanted) setBooked(new Set([...own, ...events].flatMap(daysOfEvent)))
      },
      // Only dots: the days themselves can be opened even so.
      () => {},
    )
    return () => {
      wanted = false
    }
  }, [from, to, planned])
  return booked
}

function Month({ month, day, onChoose }: { month: number; day: number; onChoose: (day: number) => void }) {
  const days = daysOfMonth(month)
  const booked = useBookedDays(days)
  const today = startOfDay(Date.now())
  return (
    <>
      <div className={styles.month}>
        {weekdayNames().map((name) => (
          <small key={name}>{name[0]}</small>
        ))}
        {days.map((one) => (
          <button
            key={one}
            type="button"
            data-on={one === day || undefined}
            data-today={one === today || undefined}
            data-other={monthOf(one) !== month || undefined}
            data-tip={`${formatLongWeekday(one)} — click to book time`}
            onClick={() => onChoose(one)}
          >
            {new Date(one).getDate()}
            {booked.has(one) && <i />}
          </button>
        ))}
      </div>
      <p className={styles.hint}>A dot marks a day with something booked. Click a day to book time on it.</p>
    </>
  )
}

export default function AssistantCalendarTab() {
  const [view, setView] = useState<'day' | 'month'>('day')
  const [day, setDay] = useState(() => startOfDay(Date.now()))
  const [month, setMonth] = useState(() => monthOf(Date.now()))
  const [request, setRequest] = useState<EditorRequest | null>(null)
  const isDay = view === 'day'
  const today = startOfDay(Date.now())
  const show = (next: number) => {
    setDay(next)
    setMonth(monthOf(next))
  }
  const step = (by: 1 | -1) => (isDay ? show(addDays(day, by)) : setMonth(monthOf(month, by)))
  const book = (on: number) =>
    setRequest({
      startMs: on === today ? Math.ceil(Date.now() / 1_800_000) * 1_800_000 : new Date(on).setHours(9, 0, 0, 0),
      durationMin: 30,
    })
  const dayLabel = formatDayOfWeek(day)
  return (
    <div className={styles.tab}>
      <header>
        <IconButton small icon="chevron_left" label={isDay ? 'Previous day' : 'Previous month'} onClick={() => step(-1)} />
        <Button
          small
          tone={isDay && day === today ? 'soft' : 'plain'}
          data-tip="Back to today"
          onClick={() => {
            show(today)
            setView('day')
          }}
        >
          Today
        </Button>
        <IconButton small icon="chevron_right" label={isDay ? 'Next day' : 'Next month'} onClick={() => step(1)} />
        <strong>{isDay ? dayLabel : formatMonth(month)}</strong>
        <IconButton
          small
          icon="calendar_view_month"
          label={isDay ? 'Month at a glance' : 'Back to the day'}
          on={!isDay}
          onClick={() => setView(isDay ? 'month' : 'day')}
        />
        <IconButton small icon="add" label={`Book time on ${dayLabel}`} onClick={() => book(day)} />
        <IconButton small icon="open_in_full" label="Open the Calendar page" onClick={() => useViewStore.getState().goCalendar()} />
      </header>
      {isDay ? (
        <WeekTimeGrid compact fill days={1} weekStart={day} />
      ) : (
        <Month
          month={month}
          day={day}
          onChoose={(chosen) => {
            show(chosen)
            book(chosen)
          }}
        />
      )}
      {request && (
        <BlockEditorDialog
          request={request}
          onClose={() => {
            setRequest(null)
            setView('day')
          }}
        />
      )}
    </div>
  )
}
