// Rows on the days of a month.
import { type KeyboardEvent, useRef, useState } from 'react'
import { valueOfDay } from '../../../../../shared/cells/cellDates.ts'
import type { TableRow } from '../../../../../shared/records/table.ts'
import { formatFullDay, formatMonth } from '../../../lib/dates.ts'
import { typeIntoNext } from '../../../lib/earlyKeys.ts'
import { Button } from '../../../lib/kit/Button.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { useToday } from '../../../lib/useToday.ts'
import type { TableViewProps } from '../types.ts'
import styles from './calendar.module.css'
import { chosenColumn, columnsOfType, dateColumn, dateOf, titleColumn, titleOf } from './columns.ts'
import { Chooser, Nothing, ViewField } from './pieces.tsx'

const WEEK = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']
const CELLS = 42
const MOST = 3

/** Six weeks, from the Sunday on or before the first of the month. */
export function monthGrid(first: Date): Date[] {
  const [year, month, before] = [first.getFullYear(), first.getMonth(), first.getDay()]
  return Array.from({ length: CELLS }, (_, index) => new Date(year, month, 1 - before + index))
}

export default function CalendarView({ schema, rows, config, setViewConfig, addRow, addColumns, commitCell, readCell }: TableViewProps) {
  /** The row whose name is being written. */
  const [named, setNamed] = useState('')
  /** The one that was named last stays in sight among many of its day. */
  const [latest, setLatest] = useState('')
  /** The row whose name was closed by a key: the keyboard stays with it. */
  const closed = useRef('')
  const [offset, setOffset] = useState(0)
  const now = new Date(useToday())
  const choices = columnsOfType(schema, 'date')
  const column = chosenColumn(choices, config.calendarColumnId)
  if (!column) {
    return (
      <Nothing
        icon="calendar_month"
        title="Calendar needs a date column"
        button="Add a row anyway"
        mend={{ label: 'Add a date column', run: () => addColumns([dateColumn('Date')]) }}
        addRow={addRow}
      >
        Add a date column to use the calendar view. Each row will appear on its date; click an empty day to add a row anchored on it.
      </Nothing>
    )
  }
  const first = new Date(now.getFullYear(), now.getMonth() + offset, 1)
  const title = titleColumn(schema)
  /** Its name is typed right away: until the field is there, the letters would be commands of the desk. */
  const addOn = (day: Date) =>
    void typeIntoNext(async () => {
      const row = await addRow({ [column.id]: valueOfDay(column, day) })
      if (row) setNamed(row.id)
      return row ?? null
    })
  const stay = (event: KeyboardEvent, id: string) => {
    if (document.activeElement !== document.body) return
    closed.current = id
    // The entry is there before the key is done, and would open again.
    event.preventDefault()
  }
  const takeKeyboard = (entry: HTMLElement | null, id: string) => {
    if (!entry || closed.current !== id) return
    closed.current = ''
    // A filter may have hidden it until now.
    if (document.activeElement === document.body) entry.focus({ preventScroll: true })
  }
  const close = (id: string) => {
    setNamed('')
    setLatest(id)
  }
  const byDay = new Map<string, TableRow[]>()
  for (const row of rows) {
    const day = dateOf(column, row.cells[column.id])?.toDateString()
    if (day) byDay.set(day, [...(byDay.get(day) ?? []), row])
  }
  return (
    <div className={styles.calendar}>
      <header>
        <IconButton small icon="chevron_left" label="Previous month" onClick={() => setOffset(offset - 1)} />
        <IconButton small icon="chevron_right" label="Next month" onClick={() => setOffset(offset + 1)} />
        <h3>{formatMonth(first.getTime())}</h3>
        <Button small tone="plain" disabled={offset === 0} onClick={() => setOffset(0)}>
          Today
        </Button>
        {choices.length > 1 && (
          <Chooser label="Date:" columns={choices} chosen={column} onChange={(id) => setViewConfig({ ...config, calendarColumnId: id })} />
        )}
      </header>
      <div className={styles.week}>
        {WEEK.map((name) => (
          <span key={name}>{name}</span>
        ))}
      </div>
      <div className={styles.month}>
        {monthGrid(first).map((day) => {
          const key = day.toDateString()
          const own = byDay.get(key) ?? []
          const shown = own.filter(({ id }, index) => index < MOST || id === named || id === latest)
          const isInside = day.getMonth() === first.getMonth()
          const name = `Add row on ${formatFullDay(day.getTime())}`
          return (
            <div key={key} className={isInside ? undefined : styles.outside}>
              <time dateTime={key} aria-current={key === now.toDateString() ? 'date' : undefined}>
                {day.getDate()}
              </time>
              {isInside && <IconButton small iconSize={14} icon="add" label={name} className={styles.add} onClick={() => addOn(day)} />}
              {shown.map((row) =>
                title && row.id === named ? (
                  <section
                    key={row.id}
                    aria-label="Name of the row"
                    className={styles.name}
                    onBlur={() => close(row.id)}
                    onKeyDown={(event) => stay(event, row.id)}
                  >
                    <ViewField row={row} column={title} autoFocus commitCell={commitCell} readCell={readCell} />
                  </section>
                ) : (
                  <button
                    key={row.id}
                    ref={(entry) => takeKeyboard(entry, row.id)}
                    type="button"
                    className={styles.entry}
                    title={titleOf(title, row)}
                    onClick={() => setNamed(row.id)}
                  >
                    {titleOf(title, row)}
                  </button>
                ),
              )}
              {own.length > shown.length && <small>+{own.length - shown.length} more</small>}
            </div>
          )
        })}
      </div>
    </div>
  )
}
