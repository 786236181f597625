// Where the user says what they want to work on, and what the planner answers.
import type { FormEvent } from 'react'
import { formatLongWeekday, formatTimeRange } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import styles from './planner.module.css'
import { usePlanner } from './planner.ts'

export function IntentBox({ day, slipped }: { day: number; slipped: number }) {
  const { intent, busy, note, newItem, booking, proposals, answer, plan, planNewItem, book, replan } = usePlanner()
  const submit = (event: FormEvent) => {
    event.preventDefault()
    void plan(intent.trim(), day)
  }
  return (
    <div className={styles.intent}>
      <form onSubmit={submit}>
        <SymbolIcon name="auto_awesome" size={18} />
        <input
          type="text"
          aria-label="What do you want to work on?"
          placeholder="What do you want to work on? “Write the report tomorrow morning”"
          value={intent}
          onChange={(event) => usePlanner.setState({ intent: event.target.value })}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || event.repeat || event.nativeEvent.isComposing) return
            event.preventDefault()
            void answer(day)
          }}
        />
        {slipped > 0 && (
          <Button
            tone="plain"
            icon="event_repeat"
            disabled={busy}
            data-tip="Marks what was missed and proposes new times"
            onClick={() => void replan(day)}
          >
            Replan {slipped} missed
          </Button>
        )}
        <Button type="submit" tone={proposals ? 'normal' : 'primary'} disabled={busy}>
          {busy ? 'Planning…' : intent.trim() ? 'Plan' : 'Plan my day'}
        </Button>
      </form>
      <div className={styles.note} role="status">
        {note && <span>{note}</span>}
        {booking && !busy && (
          <Button tone="soft" small icon="event" onClick={() => void book()}>
            Book “{booking.title}”, {formatLongWeekday(booking.startMs)},{' '}
            {formatTimeRange(booking.startMs, booking.startMs + booking.durationMin * 60_000)}
          </Button>
        )}
        {newItem && !busy && (
          <Button tone="soft" small icon="add" onClick={() => void planNewItem(day)}>
            Add “{newItem}” and plan it
          </Button>
        )}
      </div>
    </div>
  )
}
