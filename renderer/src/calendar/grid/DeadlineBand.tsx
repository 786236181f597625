// What is due on a day, above its hours. Dragging it down books time for it.
import { type CSSProperties, useRef } from 'react'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { INTENT_COLORS, type IntentClass, intentClassOf } from '../../../../shared/workItems/intents.ts'
import { openFocusItem } from '../../focusLists/index.ts'
import { formatDueHour } from '../../lib/dates.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { WORK_ITEM_DRAG } from '../drag.ts'
import styles from './WeekTimeGrid.module.css'

export const colourOfItem = (item: WorkItem): string => INTENT_COLORS[intentClassOf(item) as IntentClass] ?? '#64748b'

/** With its hour, if it has one: what is due at ten is not to look as if any time of that day would do. */
export const titleWithHour = ({ title, dueAt }: WorkItem): string =>
  [title || 'Untitled task', formatDueHour(dueAt)].filter(Boolean).join(' · ')

export function DeadlineBand({ items, most }: { items: readonly WorkItem[]; most: number }) {
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined)
  const openFocus = () => useViewStore.getState().goAttention()
  const more = items.length - most
  return (
    <div className={styles.due}>
      {items.slice(0, most).map((item) => (
        <button
          key={item.id}
          type="button"
          draggable
          className={`tinted ${styles.dueItem}`}
          style={{ '--tint': colourOfItem(item) } as CSSProperties}
          data-tip={`Due: ${titleWithHour(item)} — drag onto the grid to book time · click to open Focus · double-click for details`}
          onDragStart={(event) => {
            event.dataTransfer.setData(WORK_ITEM_DRAG, item.id)
            event.dataTransfer.effectAllowed = 'copy'
          }}
          onClick={() => {
            // The second press of a double click would come to another screen.
            clearTimeout(waiting.current)
            waiting.current = setTimeout(openFocus, 250)
          }}
          onDoubleClick={() => {
            clearTimeout(waiting.current)
            openFocusItem(item.id)
          }}
        >
          {titleWithHour(item)}
        </button>
      ))}
      {more > 0 && (
        <button type="button" className={styles.moreDue} onClick={openFocus}>
          +{more} more due
        </button>
      )}
    </div>
  )
}
