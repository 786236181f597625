// Above the hours: what fills whole days, such as holidays and journeys.

import { type CSSProperties, type KeyboardEvent, useRef, useState } from 'react'
import type { ExternalEvent } from '../../../../shared/records/calendar.ts'
import { blockEnd, isWholeDays, type TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { startOfDay } from '../../../../shared/workItems/due.ts'
import { formatTime } from '../../lib/dates.ts'
import { join } from '../../lib/kit/join.ts'
import { deleteBlock, type LinkedNode, openBlock } from './blockActions.ts'
import { EventDetails } from './EventDetails.tsx'
import { titleOfBlock } from './TimeBlockCard.tsx'
import styles from './WeekTimeGrid.module.css'

const DAY_MS = 86_400_000
/** Longer ones would cover all that is between their ends. */
export const fillsDays = ({ allDay, startMs, endMs }: ExternalEvent): boolean => allDay || endMs - startMs >= DAY_MS
export const blockFillsDays = (block: TimeBlock): boolean => block.durationMin * 60_000 >= DAY_MS || isWholeDays(block)

function wordsOn(day: number, { title, allDay, startMs, endMs }: Pick<ExternalEvent, 'title' | 'allDay' | 'startMs' | 'endMs'>): string {
  const name = title || 'Untitled event'
  if (!allDay && startMs !== day && startOfDay(startMs) === day) return `${formatTime(startMs)} ${name}`
  if (!allDay && startOfDay(endMs) === day) return `${name} until ${formatTime(endMs)}`
  return name
}

function WholeDayEvent({ event, words, tint }: { event: ExternalEvent; words: string; tint: string }) {
  const button = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  return (
    <>
      <button
        ref={button}
        type="button"
        className={join('tinted', styles.wholeDay)}
        style={{ '--tint': tint } as CSSProperties}
        aria-expanded={open}
        data-tip={open ? undefined : [words, event.location].filter(Boolean).join(' — ')}
        onClick={() => setOpen(!open)}
      >
        {words}
      </button>
      {open && <EventDetails event={event} anchor={button} onClose={() => setOpen(false)} />}
    </>
  )
}

interface Props {
  events: readonly ExternalEvent[]
  blocks: readonly TimeBlock[]
  linked: ReadonlyMap<string, LinkedNode>
  onEdit(block: TimeBlock): void
  /** Its midnight. */
  day: number
  colours: ReadonlyMap<string | null, string>
  most: number
}
export function WholeDayBand({ events, blocks, linked, onEdit, day, colours, most }: Props) {
  const own = blocks.map((block) => {
    const node = linked.get(block.taskId ?? '')
    const words = wordsOn(day, { title: titleOfBlock(block, node), allDay: false, startMs: block.startMs, endMs: blockEnd(block) })
    const remove = (key: KeyboardEvent) => {
      if (key.key !== 'Delete' && key.key !== 'Backspace') return
      key.preventDefault()
      void deleteBlock(block)
    }
    const shown = (
      <button
        key={block.id}
        type="button"
        className={join('tinted', styles.wholeDay)}
        style={{ '--tint': colours.get(block.calendarId) ?? colours.get(null) } as CSSProperties}
        data-tip={words}
        onClick={() => void openBlock(block, node, onEdit)}
        onKeyDown={remove}
      >
        {words}
      </button>
    )
    return { words, shown }
  })
  const others = events.map((event) => {
    const words = wordsOn(day, event)
    const tint = colours.get(event.calendarId) ?? ''
    return { words, shown: <WholeDayEvent key={event.id} event={event} words={words} tint={tint} /> }
  })
  const all = [...own, ...others]
  // One line for the rest, unless it would take the place of a single event.
  const shown = all.length > most ? all.slice(0, most - 1) : all
  const rest = all.slice(shown.length)
  return (
    <div className={styles.whole}>
      {shown.map((one) => one.shown)}
      {rest.length > 0 && (
        <span className={styles.wholeDay} data-tip={rest.map(({ words }) => words).join(' · ')}>
          +{rest.length} more
        </span>
      )}
    </div>
  )
}
