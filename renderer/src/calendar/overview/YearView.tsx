// Twelve small months. A dot says that a day holds something.

import type { CSSProperties } from 'react'
import { startOfDay } from '../../../../shared/workItems/due.ts'
import { formatDayAndMonth, formatMonthName } from '../../lib/dates.ts'
import { join } from '../../lib/kit/join.ts'
import { type DayDiary, monthDays, useDiary } from './diary.ts'
import styles from './overview.module.css'

interface YearViewProps {
  year: number
  now: number
  onOpenDay: (day: number) => void
  onOpenMonth: (month: number) => void
}

export function YearView({ year, now, onOpenDay, onOpenMonth }: YearViewProps) {
  const diary = useDiary(new Date(year, 0, 1).getTime(), new Date(year + 1, 0, 1).getTime())
  const today = startOfDay(now)
  return (
    <div className={styles.year}>
      {Array.from({ length: 12 }, (_, index) => new Date(year, index, 1).getTime()).map((month) => {
        const name = formatMonthName(month)
        return (
          <section key={month} className={styles.small} aria-label={`${name} ${year}`}>
            <button type="button" className={styles.formatMonthName} data-tip={`Open ${name} ${year}`} onClick={() => onOpenMonth(month)}>
              {name}
            </button>
            <div className={styles.dots}>
              {['M', 'T', 'W', 'T', 'F', 'S', 'S'].map((letter, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: the days of a week never change their order
                <span key={index} aria-hidden="true">
                  {letter}
                </span>
              ))}
              {monthDays(month).map((day) => {
                const inside = new Date(day).getMonth() === new Date(month).getMonth()
                return <Day key={day} day={day} inside={inside} today={day === today} diary={diary(day)} onOpen={() => onOpenDay(day)} />
              })}
            </div>
          </section>
        )
      })}
    </div>
  )
}

function Day({ day, inside, today, diary, onOpen }: { day: number; inside: boolean; today: boolean; diary: DayDiary; onOpen: () => void }) {
  const due = diary.items.length + diary.desks.length
  const colours = inside ? [...new Set(diary.entries.map(({ color }) => color))].slice(0, 3) : []
  const parts = [due && `${due} due`, diary.entries.length && `${diary.entries.length} in the diary`].filter(Boolean).join(', ')
  const date = formatDayAndMonth(day)
  const tip = parts ? `${date} — ${parts}` : date
  return (
    <button
      type="button"
      className={join(!inside && styles.outside, today && inside && styles.today)}
      aria-label={tip}
      data-tip={tip}
      tabIndex={inside ? 0 : -1}
      onClick={onOpen}
    >
      {new Date(day).getDate()}
      <i>
        {inside && due > 0 && <b />}
        {colours.map((color) => (
          <b key={color} className="tinted" style={{ '--tint': color } as CSSProperties} />
        ))}
      </i>
    </button>
  )
}
