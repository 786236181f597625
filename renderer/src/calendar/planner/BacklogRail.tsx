// Open items beside the days, ready to be dragged onto them.
import { type CSSProperties, useMemo, useState } from 'react'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { parseDueValue, resolveDueInfo } from '../../../../shared/workItems/due.ts'
import { closeActionFor } from '../../../../shared/workItems/intents.ts'
import { closeItem, openFocusItem } from '../../focusLists/index.ts'
import { formatDay } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { FindField, findNamed } from '../../lib/page/FindField.tsx'
import { useCaptureConsoleStore } from '../../lib/services/captureConsole.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { NODE_DRAG, WORK_ITEM_DRAG } from '../drag.ts'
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
const HALF_A_YEAR = 182 * 86_400_000

export function BacklogRail({ items, onCalendar, now, receiving }: BacklogRailProps) {
  const waiting = items.filter(({ id }) => !onCalendar.has(id)).length
  const capture = () => useCaptureConsoleStore.getState().openConsole()
  return (
    <section className={join(styles.rail, receiving && styles.receiving)} aria-label="To schedule" data-backlog="">
      <header>
        <h2>To schedule</h2>
        {waiting > 0 && <small className={styles.count}>{waiting}</small>}
        {items.length > 0 && <IconButton small icon="add" label="Write down a task" onClick={capture} />}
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
          <Button icon="add" onClick={capture}>
            Write down a task
          </Button>
        </div>
      )}
      <Desks />
      {receiving && <p className={styles.dropHere}>Drop it here to take it off the calendar</p>}
    </section>
  )
}

const MOST_DESKS = 20
/** Time can be booked for a whole desk as well. */
function Desks() {
  const nodes = useNodeStore((state) => state.nodes)
  const [words, setWords] = useState('')
  const desks = useMemo(() => {
    const tasks = new Set(nodes.filter(({ kind }) => kind === 'task').map(({ id }) => id))
    return nodes
      .filter(({ kind, archived, status, parentId }) => kind === 'task' && !archived && status !== 'done' && !tasks.has(parentId ?? ''))
      .sort((a, b) => b.updatedAt - a.updatedAt)
  }, [nodes])
  if (!desks.length) return null
  const found = findNamed(desks, words, ({ title }) => title)
  return (
    <details className={styles.desks}>
      <summary>Desks</summary>
      <FindField among={desks.length} label="Search desks" value={words} onChange={setWords} wide />
      <ul>
        {found.slice(0, MOST_DESKS).map(({ id, title }) => (
          <li
            key={id}
            draggable
            data-tip="Drag onto the calendar to book time for it"
            onDragStart={(event) => {
              event.dataTransfer.setData(NODE_DRAG, id)
              event.dataTransfer.effectAllowed = 'copy'
            }}
          >
            <SymbolIcon name="desk" size={14} />
            {title || 'Untitled desk'}
          </li>
        ))}
      </ul>
    </details>
  )
}

function BacklogRow({ item, booked, now }: { item: WorkItem; booked: boolean; now: number }) {
  const title = item.title || 'Untitled task'
  const due = parseDueValue(item.dueAt)
  // A year beside every day of last December would leave no room for the titles.
  const isNear = due && Math.abs(due.ms - now) < HALF_A_YEAR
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
      {due && (
        <small className={join(resolveDueInfo(item.dueAt, now)?.overdue && styles.late)}>{formatDay(due.ms, isNear ? due.ms : now)}</small>
      )}
    </li>
  )
}
