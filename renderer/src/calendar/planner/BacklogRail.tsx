// Open items beside the days, ready to be dragged onto them.
import type { CSSProperties } from 'react'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { parseDueValue, resolveDueInfo } from '../../../../shared/workItems/due.ts'
import { closeActionFor } from '../../../../shared/workItems/intents.ts'
import { closeItem, openFocusItem } from '../../focusLists/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { join } from '../../lib/kit/join.ts'
import { useCaptureConsoleStore } from '../../lib/services/captureConsole.ts'
import { WORK_ITEM_DRAG } from '../drag.ts'
import { colourOfItem } from '../grid/DeadlineBand.tsx'
import styles from './planner.module.css'

interface BacklogRailProps {
  items: readonly WorkItem[]
  onCalendar: ReadonlySet<string>
  now: number
  /** A block is in the user's hand, and may be put back here. */
  receiving: boolean
}

const MOST = 60
const day = new Intl.DateTimeFormat('en-GB', { month: 'short', day: 'numeric' })

export function BacklogRail({ items, onCalendar, now, receiving }: BacklogRailProps) {
  return (
    <section className={join(styles.rail, receiving && styles.receiving)} aria-label="To schedule" data-backlog="">
      <header>
        <h2>To schedule</h2>
        {items.length > 0 && <small className={styles.count}>{items.length}</small>}
      </header>
      {items.length > 0 ? (
        <ul className={styles.rows}>
          {items.slice(0, MOST).map((item) => (
            <BacklogRow key={item.id} item={item} booked={onCalendar.has(item.id)} now={now} />
          ))}
          {items.length > MOST && <li className={styles.gap}>+{items.length - MOST} more in Focus</li>}
        </ul>
      ) : (
        <div className={styles.nothing}>
          <p>Nothing is waiting for a time. Write a task down, or draw time straight into a day.</p>
          <Button icon="add" onClick={() => useCaptureConsoleStore.getState().openConsole()}>
            Write down a task
          </Button>
        </div>
      )}
      {receiving && <p className={styles.dropHere}>Drop it here to take it off the calendar</p>}
    </section>
  )
}

function BacklogRow({ item, booked, now }: { item: WorkItem; booked: boolean; now: number }) {
  const title = item.title || 'Untitled task'
  const due = parseDueValue(item.dueAt)
  const close = `${closeActionFor(item.intentClass).label} — close this item`
  const hint = booked ? `${title} — already on the calendar` : `Drag onto the calendar to schedule: ${title} (double-click for details)`
  return (
    <li
      className={join('tinted', styles.item, booked && styles.booked)}
      style={{ '--tint': colourOfItem(item) } as CSSProperties}
      draggable
      onDragStart={(event) => {
        event.dataTransfer.setData(WORK_ITEM_DRAG, item.id)
        event.dataTransfer.effectAllowed = 'copy'
      }}
    >
      <button
        type="button"
        className={styles.close}
        aria-label={`${close}: ${title}`}
        data-tip={close}
        onClick={() => void closeItem(item)}
      >
        <SymbolIcon name="check" size={12} />
      </button>
      <button
        type="button"
        className={styles.title}
        data-tip={hint}
        onDoubleClick={() => openFocusItem(item.id)}
        onKeyDown={(event) => event.key === 'Enter' && openFocusItem(item.id)}
      >
        {title}
      </button>
      {booked && <SymbolIcon name="event_available" size={14} />}
      {due && <small className={join(resolveDueInfo(item.dueAt, now)?.overdue && styles.late)}>{day.format(due.ms)}</small>}
    </li>
  )
}
