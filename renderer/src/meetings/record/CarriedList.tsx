// What the last meeting of the series left open, to be ticked off in this one.

import { useState } from 'react'
import type { CarriedItem } from '../../../../shared/meetings/records.ts'
import { parseDueValue } from '../../../../shared/workItems/due.ts'
import { formatDay } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { join } from '../../lib/kit/join.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import styles from './record.module.css'

const day = (time: number | string) => formatDay(parseDueValue(time)?.ms ?? Number.NaN)

interface Props {
  items: readonly CarriedItem[]
  lastTitle?: string
  lastAt?: number
}
export function CarriedList({ items, lastTitle, lastAt }: Props) {
  const [done, setDone] = useState<ReadonlySet<string>>(new Set())
  if (!items.length) return null
  const mark = (id: string, isDone: boolean) =>
    setDone((before) => {
      const next = new Set(before)
      if (isDone) next.add(id)
      else next.delete(id)
      return next
    })
  const finish = async (id: string) => {
    mark(id, true)
    const isWritten = await useWorkItemStore
      .getState()
      .setState(id, 'completed')
      .catch(() => false)
    if (!isWritten) mark(id, false)
  }
  return (
    <section className={styles.group} data-testid="carried-items">
      <h3>
        Carried from last time
        {lastAt !== undefined && (
          <small>
            · {lastTitle || 'previous meeting'}, {day(lastAt)}
          </small>
        )}
      </h3>
      <ul className={styles.items}>
        {items.map(({ id, title, dueAt }) => (
          <li key={id} className={join(done.has(id) && styles.done)}>
            <span className={styles.words}>{title}</span>
            {!done.has(id) && dueAt && <small>due {day(dueAt)}</small>}
            {!done.has(id) && (
              <Button
                small
                tone="plain"
                className={styles.onHover}
                data-tip="Resolved in this meeting — mark it done"
                onClick={() => void finish(id)}
              >
                Done
              </Button>
            )}
          </li>
        ))}
      </ul>
    </section>
  )
}
