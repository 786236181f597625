// All lists of Focus in one card: a row of buttons chooses the one that shows, and each card remembers its choice.
import { useMemo, useState } from 'react'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { join } from '../lib/kit/join.ts'
import { readStored, writeStored } from '../lib/storeKit/stored.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import styles from './FocusCards.module.css'
import { type CardSize, EmptyLine, filterOf, StaleDeskList, sectionOf, useNow, useStaleDesks } from './FocusCards.tsx'
import { FocusItemList } from './FocusItemRow.tsx'
import { FOCUS_SECTIONS, type FocusSection, readSection, selectSectionItems } from './sections.ts'

/**
 * Draws one section of the work items at a time, under a row of buttons that switch between
 * sections and a heading that opens Focus at the same one. The chosen section lives in state and
 * is written to storage on each choice; together with the items and the time it decides the list.
 * Stale desks come from a hook of their own instead. These numbers are the rows each size shows
 * when no limit is given.
 */
const ROWS = { lg: 7, md: 4, sm: 2 }

export interface AttentionQueuesCardProps {
  size?: CardSize
  /**
   * Takes the place of the store's items, even when it is an empty array.
   */
  itemsOverride?: readonly WorkItem[]
  showStale?: boolean
  /**
   * Cards with the same key share one remembered choice, so a card that should remember its own
   * needs its own key.
   */
  storageKey?: string
  limit?: number
  onCapture?: () => void
  /** Its surroundings are a card already. */
  bare?: boolean
  /** All its items belong to the desk it stands on. */
  onDesk?: boolean
}

export function AttentionQueuesCard(props: AttentionQueuesCardProps) {
  const {
    size = 'md',
    itemsOverride,
    showStale = true,
    storageKey = 'attention.widget.section',
    limit = ROWS[size],
    onCapture,
    bare,
    onDesk,
  } = props
  const all = useWorkItemStore((state) => state.items)
  const items = itemsOverride ?? all
  // Storage is read on the first render only. If the key changes later, the section on show stays
  // and the next choice is written under the new key.
  const [section, setSection] = useState(() => readSection(readStored(storageKey)))
  const now = useNow()
  const desks = useStaleDesks()
  const found = useMemo(() => selectSectionItems(items, section, now), [items, section, now])
  const { icon, label, empty } = sectionOf(section)
  // Counted before the cut to `limit`: with 12 items found, a 'md' card says 12 and lists four.
  const count = section === 'stale' ? desks.length : found.length
  const choose = (key: FocusSection) => {
    setSection(key)
    writeStored(storageKey, key)
  }
  return (
    <section className={join(!bare && styles.card)} data-testid="attention-queues">
      <div className={styles.sections}>
        {FOCUS_SECTIONS.filter(({ key }) => showStale || key !== 'stale').map((one) => (
          <IconButton
            key={one.key}
            small
            round
            icon={one.icon}
            label={one.label}
            on={one.key === section}
            onClick={() => choose(one.key)}
          />
        ))}
        {onCapture && <IconButton small round icon="add" label="Add a task to Focus" onClick={onCapture} />}
      </div>
      <button
        type="button"
        className={styles.head}
        data-tip="Open Focus"
        onClick={() => useViewStore.getState().goAttention(filterOf(section))}
      >
        <SymbolIcon name={icon} size={16} />
        <b>{label}</b>
        {count > 0 && <span>{count}</span>}
      </button>
      <div className={styles.body}>
        {!count && <EmptyLine>{empty}</EmptyLine>}
        {section === 'stale' ? (
          <StaleDeskList desks={desks.slice(0, limit)} />
        ) : (
          <FocusItemList items={found.slice(0, limit)} now={now} dense={size === 'sm'} onDesk={onDesk} />
        )}
      </div>
    </section>
  )
}
