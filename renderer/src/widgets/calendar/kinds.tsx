import { formatMonth } from '../../lib/dates.ts'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import styles from './calendar.module.css'
import { dayOf, monthCells, monthOf, readCalendarWidget } from './filter.ts'

/** The month alone: what falls into it is known only once it has been read. */
const MonthPreview: WidgetKindBody['preview'] = ({ widget }) => {
  const today = dayOf(Date.now())
  const month = monthOf(readCalendarWidget(widget.content).month ?? today)
  return (
    <div className={styles.still}>
      <strong className={styles.month}>{formatMonth(month)}</strong>
      <div className={styles.grid}>
        {monthCells(month).days.map((day) => (
          <div key={day} className={`${styles.cell} ${day === today ? styles.today : ''} ${monthOf(day) === month ? '' : styles.outside}`}>
            <span>{new Date(day).getDate()}</span>
          </div>
        ))}
      </div>
    </div>
  )
}

export const kinds: WidgetKindBody[] = [{ kind: 'calendar', load: () => import('./CalendarWidget.tsx'), preview: MonthPreview }]
