// The cards of Focus for the home screen.
import { type ReactNode, useEffect, useMemo, useState } from 'react'
import { counted } from '../../../shared/counted.ts'
import type { StaleDesk } from '../../../shared/records/node.ts'
import type { WorkItemFilter } from '../../../shared/workItems/lists.ts'
import { api } from '../lib/api/index.ts'
import { everyMinute } from '../lib/everyMinute.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Row } from '../lib/kit/Row.tsx'
import { Skeleton } from '../lib/kit/Skeleton.tsx'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import styles from './FocusCards.module.css'
import { FocusItemList } from './FocusItemRow.tsx'
import { openDesk } from './itemPrompts.ts'
import { FOCUS_SECTIONS, type FocusSection, selectSectionItems } from './sections.ts'

export type CardSize = 'sm' | 'md' | 'lg'
/** What stands in a card without being cut off. */
const ROWS: Readonly<Record<CardSize, number>> = { sm: 2, md: 3, lg: 6 }

export interface FocusCardFrameProps {
  icon: string
  title: string
  count: number
  emptyLine: string
  /** What Focus shows first; without it, all that is open. */
  filter?: WorkItemFilter
  children?: ReactNode
}

export function FocusCardFrame({ icon, title, count, emptyLine, filter, children }: FocusCardFrameProps) {
  return (
    <section className={styles.card}>
      <button type="button" className={styles.head} data-tip="Open Focus" onClick={() => useViewStore.getState().goAttention(filter)}>
        <SymbolIcon name={icon} size={16} />
        <b>{title}</b>
        {count > 0 && <span>{count}</span>}
      </button>
      {count ? children : <EmptyLine>{emptyLine}</EmptyLine>}
    </section>
  )
}

/** Until the first list has come, nobody can say that nothing is waiting. */
export function EmptyLine({ children }: { children: ReactNode }) {
  const loaded = useWorkItemStore((state) => state.loaded)
  return loaded ? <p className={styles.empty}>{children}</p> : <Skeleton />
}

/** The time, taken anew with every change of the items and every minute, so that "today" never grows old on the screen. */
export function useNow(): number {
  const items = useWorkItemStore((state) => state.items)
  const [minute, setMinute] = useState(0)
  useEffect(() => everyMinute(() => setMinute((count) => count + 1)), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: both say when to look at the clock again
  return useMemo(() => Date.now(), [items, minute])
}

function SectionCard({ section, size = 'sm', title }: { section: FocusSection; size?: CardSize; title?: string }) {
  const items = useWorkItemStore((state) => state.items)
  const now = useNow()
  const found = useMemo(() => selectSectionItems(items, section, now), [items, section, now])
  const known = sectionOf(section)
  return (
    <FocusCardFrame icon={known.icon} title={title ?? known.label} count={found.length} emptyLine={known.empty} filter={filterOf(section)}>
      <FocusItemList items={found.slice(0, ROWS[size])} now={now} dense={size !== 'lg'} />
    </FocusCardFrame>
  )
}
/** Nobody finds what is completed among what is open. */
export const filterOf = (section: FocusSection): WorkItemFilter | undefined => (section === 'completed' ? 'closed-7d' : undefined)
export const sectionOf = (section: FocusSection) => FOCUS_SECTIONS.find(({ key }) => key === section) ?? FOCUS_SECTIONS[0]

type Sized = { size?: CardSize }
export const ComingUpCard = ({ size }: Sized) => <SectionCard section="upcoming" size={size} />
export const CompletedItemsCard = ({ size }: Sized) => <SectionCard section="completed" size={size} />
export const ReviewsCard = ({ size }: Sized) => <SectionCard section="to_review" size={size} />
export const ResponsesCard = ({ size }: Sized) => <SectionCard section="to_respond" size={size} />
export const SystemCard = ({ size }: Sized) => <SectionCard section="system" size={size} />
export const ToDoCard = ({ size }: Sized) => <SectionCard section="to_do" size={size} />

export function StaleDesksCard({ size = 'sm' }: Sized) {
  const desks = useStaleDesks()
  const { icon, label, empty } = sectionOf('stale')
  return (
    <FocusCardFrame icon={icon} title={label} count={desks.length} emptyLine={empty}>
      <StaleDeskList desks={desks.slice(0, ROWS[size])} narrow={size === 'sm'} />
    </FocusCardFrame>
  )
}

/** Asked for once each time a card appears. */
export function useStaleDesks(): StaleDesk[] {
  const [desks, setDesks] = useState<StaleDesk[]>([])
  useEffect(() => {
    let shown = true
    api.nodes.staleDesks().then(
      (found) => shown && setDesks(found),
      () => {},
    )
    return () => {
      shown = false
    }
  }, [])
  return desks
}

export const StaleDeskList = ({ desks, narrow }: { desks: readonly StaleDesk[]; narrow?: boolean }) => (
  <ul>
    {desks.map(({ id, title, daysQuiet }) => {
      const quiet = `Quiet for ${counted(daysQuiet, 'day')}`
      return (
        <li key={id}>
          <Row label={title} {...(narrow ? { detail: quiet } : { end: quiet })} onClick={() => openDesk(id)} />
        </li>
      )
    })}
  </ul>
)
