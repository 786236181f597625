// On which days a plan works. Every change is stored at once.
import { type FormEvent, useEffect, useRef, useState } from 'react'
import type { ProjectCalendar } from '../../../shared/plans/calendar.ts'
import { startOfDay } from '../../../shared/plans/days.ts'
import { api } from '../lib/api/index.ts'
import { formatDay } from '../lib/dates.ts'
import { Button } from '../lib/kit/Button.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { Popover } from '../lib/kit/Popover.tsx'
import { SectionLabel } from '../lib/kit/SectionLabel.tsx'
import { readDateField } from './dates.ts'
import styles from './PlanCalendarSettings.module.css'
import { setWorkingDays } from './planActions.ts'
import { messageOf } from './planStore.ts'

const WEEKDAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']

export interface PlanCalendarSettingsProps {
  planId: string
  anchor: React.RefObject<Element | null>
  onClose: () => void
}

export function PlanCalendarSettings({ planId, anchor, onClose }: PlanCalendarSettingsProps) {
  const [calendar, setCalendar] = useState<ProjectCalendar | null>(null)
  const [error, setError] = useState('')
  const [date, setDate] = useState('')
  const newest = useRef(0)
  useEffect(() => {
    api.projects.getCalendar(planId).then(setCalendar, (fault) => setError(`Could not load the working days: ${messageOf(fault)}`))
  }, [planId])

  const holidays = calendar?.holidays ?? []
  const change = async (patch: Partial<ProjectCalendar>) => {
    if (!calendar) return
    const own = ++newest.current
    const next = { ...calendar, holidays, ...patch }
    setCalendar(next)
    if (!(await setWorkingDays(planId, calendar, next)) && own === newest.current) setCalendar(calendar)
  }
  const chosen = readDateField(date)
  const add = (event: FormEvent) => {
    event.preventDefault()
    if (chosen === null) return
    setDate('')
    void change({ holidays: [...new Set([...holidays, startOfDay(chosen)])] })
  }

  return (
    <Popover anchor={anchor} onClose={onClose} align="end" label="Working days" className={styles.panel}>
      {error && <p role="alert">{error}</p>}
      {!calendar && !error && <p className={styles.quiet}>Loading…</p>}
      {calendar && (
        <>
          <SectionLabel>Working days</SectionLabel>
          <div className={styles.week}>
            {WEEKDAYS.map((name, day) => (
              <button
                key={name}
                type="button"
                aria-label={name}
                aria-pressed={calendar.workingDays[day]}
                data-tip={name}
                onClick={() => change({ workingDays: calendar.workingDays.map((works, index) => (index === day ? !works : works)) })}
              >
                {name[0]}
              </button>
            ))}
          </div>
          <SectionLabel>Holidays</SectionLabel>
          {holidays.length ? (
            <ul className={styles.holidays}>
              {holidays
                .toSorted((a, b) => a - b)
                .map((holiday) => (
                  <li key={holiday}>
                    {formatDay(holiday)}
                    <IconButton
                      small
                      icon="close"
                      label={`Remove ${formatDay(holiday)}`}
                      onClick={() => change({ holidays: holidays.filter((one) => one !== holiday) })}
                    />
                  </li>
                ))}
            </ul>
          ) : (
            <p className={styles.quiet}>None.</p>
          )}
          <form className={styles.add} onSubmit={add}>
            <input type="date" className="zv-field" aria-label="Date" value={date} onChange={(event) => setDate(event.target.value)} />
            <Button type="submit" disabled={chosen === null}>
              Add
            </Button>
          </form>
        </>
      )}
    </Popover>
  )
}
