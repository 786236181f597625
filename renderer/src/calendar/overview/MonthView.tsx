// One month: what is booked, what others put there, and what is due.

import type { CSSProperties } from 'react'
import { addDays, dueOnDay, startOfDay } from '../../../../shared/workItems/due.ts'
import { formatLongWeekday, formatShortWeekday, formatTime } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { WORK_ITEM_DRAG } from '../drag.ts'
import { orSay } from '../grid/blockActions.ts'
import { colourOfItem, titleWithHour } from '../grid/DeadlineBand.tsx'
import { type DayDiary, monthDays, useDiary } from './diary.ts'
import styles from './overview.module.css'

const ITEMS = 3
const DESKS = 2

interface Props {
  month: number
  now: number
  /** With a moment of the day when something that begins then was pressed. */
  onOpenDay: (at: number) => void
}

export function MonthView({ month, now, onOpenDay }: Props) {
  const days = monthDays(month, true)
  const diary = useDiary(days[0] ?? month, addDays(days.at(-1) ?? month, 1))
  return (
    <div className={styles.month}>
      <div className={styles.weekdays} aria-hidden="true">
        {days.slice(0, 7).map((day) => (
          <span key={day}>{formatShortWeekday(day)}</span>
        ))}
      </div>
      <div className={styles.cells}>
        {days.map((day) => (
          <Cell
            key={day}
            day={day}
            diary={diary(day)}
            today={day === startOfDay(now)}
            outside={new Date(day).getMonth() !== new Date(month).getMonth()}
            onOpenDay={onOpenDay}
          />
        ))}
      </div>
    </div>
  )
}

interface CellProps {
  day: number
  diary: DayDiary
  today: boolean
  outside: boolean
  onOpenDay: (at: number) => void
}

function Cell({ day, diary: { items, desks, entries }, today, outside, onOpenDay }: CellProps) {
  const onOpen = () => onOpenDay(day)
  const name = formatLongWeekday(day)
  const shown = entries.slice(0, items.length ? 2 : 4)
  const goFocus = () => useViewStore.getState().goAttention()
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div
      role="group"
      aria-label={name}
      className={join(styles.cell, today && styles.today, outside && styles.outside)}
      onDragOver={(event) => event.dataTransfer.types.includes(WORK_ITEM_DRAG) && event.preventDefault()}
      onDrop={(event) => {
        const id = event.dataTransfer.getData(WORK_ITEM_DRAG)
        if (id) void orSay(useWorkItemStore.getState().updateFields(id, { dueAt: dueOnDay(day) }), 'The due date could not be changed.')
      }}
    >
      <button type="button" className={styles.date} aria-label={`Open ${name}`} data-tip={`Open ${name}`} onClick={onOpen}>
        {new Date(day).getDate()}
      </button>
      {items.slice(0, ITEMS).map((item) => (
        <button
          key={item.id}
          type="button"
          className={join('tinted', styles.due)}
          style={{ '--tint': colourOfItem(item) } as CSSProperties}
          data-tip={titleWithHour(item)}
          onClick={goFocus}
        >
          {titleWithHour(item)}
        </button>
      ))}
      {items.length > ITEMS && <More count={items.length - ITEMS} onOpen={onOpen} />}
      {shown.map((entry) => (
        <button
          key={entry.id}
          type="button"
          className={join('tinted', styles.entry, entry.isDone && styles.done)}
          style={{ '--tint': entry.color } as CSSProperties}
          data-tip={entry.allDay ? entry.title : `${entry.title} — ${formatTime(entry.startMs)}`}
          onClick={() => onOpenDay(!entry.allDay && startOfDay(entry.startMs) === day ? entry.startMs : day)}
        >
          {entry.title}
        </button>
      ))}
      {entries.length > shown.length && <More count={entries.length - shown.length} onOpen={onOpen} />}
      {desks.slice(0, DESKS).map(({ id, title }) => (
        <span key={id} className={styles.desk} data-tip={`Desk due: ${title}`}>
          <SymbolIcon name="space_dashboard" size={12} />
          <span>{title}</span>
        </span>
      ))}
      {desks.length > DESKS && <More count={desks.length - DESKS} tip="Open all desks" onOpen={useViewStore.getState().goAllTasks} />}
    </div>
  )
}

const More = ({ count, tip = 'Open this day', onOpen }: { count: number; tip?: string; onOpen: () => void }) => (
  <button type="button" className={styles.more} data-tip={tip} onClick={onOpen}>
    +{count} more
  </button>
)
