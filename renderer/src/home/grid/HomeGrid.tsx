// The cards of one dashboard on their grid.
import { type CSSProperties, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { toStyleLength } from '../../lib/kit/place.ts'
import { addSlot, homeSlots, useHomeLayouts } from '../layout/layoutStore.ts'
import { type Cell, homeGridRows, packHomeGrid } from '../layout/packing.ts'
import type { DashboardId } from '../layout/storedLayout.ts'
import type { HomeWidgetSlot } from '../types.ts'
import styles from './HomeGrid.module.css'
import { HomeTile } from './HomeTile.tsx'
import { cellFor, columnsFor, GAP } from './measure.ts'
import { useDropOnGrid } from './useDropOnGrid.ts'
import { useTileDrag } from './useTileDrag.ts'

const LEAVING_MS = 150
/** The dashboards that this window has shown. Their cards are there at once when the user comes back. */
const shownBefore = new Set<DashboardId>()

interface Props {
  dashboard: DashboardId
  arranging: boolean
  /** The card that was added last. */
  added: string | null
  onSwap: (key: string) => void
  onAdded: (key: string) => void
}

export function HomeGrid({ dashboard, arranging, added, onSwap, onAdded }: Props) {
  const slots = useHomeLayouts(({ layouts }) => layouts[dashboard]) ?? homeSlots(dashboard)
  const grid = useRef<HTMLDivElement>(null)
  const [width, setWidth] = useState(0)
  const [selected, setSelected] = useState<string | null>(null)
  const cols = columnsFor(width)
  const cell = cellFor(width, cols)
  const places = useMemo(() => packHomeGrid(slots, cols), [slots, cols])
  const rows = homeGridRows(slots, places)
  const { drag, beginDrag, endedDrag } = useTileDrag({ dashboard, grid, cols, onBegin: () => setSelected(null) })
  const drop = useDropOnGrid(dashboard, onAdded)
  const leaving = useLeaving(slots, places)
  // Nor do they come one after the other where the picture of the last start has shown them.
  const [isFirst] = useState(() => !shownBefore.has(dashboard) && !document.getElementById('opening')?.checkVisibility())
  const isDrawn = useRef(false)

  useLayoutEffect(() => {
    const own = grid.current
    if (!own) return
    const measure = () => setWidth(toStyleLength(own.getBoundingClientRect().width))
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(own)
    return () => observer.disconnect()
  }, [])
  useEffect(() => {
    if (!arranging) setSelected(null)
  }, [arranging])

  useEffect(() => {
    if (!width) return
    isDrawn.current = true
    shownBefore.add(dashboard)
  }, [width, dashboard])

  // The elements keep their order in the page: moving one would load its pages and players anew.
  const known = useRef<string[]>([])
  const ordered = useMemo(() => {
    const byKey = new Map(slots.map((slot) => [slot.key, slot]))
    const kept = known.current.filter((key) => byKey.has(key))
    known.current = [...kept, ...slots.map(({ key }) => key).filter((key) => !kept.includes(key))]
    return known.current.flatMap((key) => byKey.get(key) ?? [])
  }, [slots])

  /** One after the other at the first sight, all at once later; a card that is added comes by itself. */
  const turnOf = (position: number) => {
    if (isDrawn.current) return 0
    return isFirst ? position : null
  }
  const addCard = useCallback((widget: string) => onAdded(addSlot(dashboard, widget)), [dashboard, onAdded])
  return (
    <div
      ref={grid}
      className={styles.grid}
      data-testid="home-grid"
      data-arranging={arranging || undefined}
      style={{ height: rows ? rows * (cell + GAP) - GAP : 0, '--cell': `${cell}px` } as CSSProperties}
      {...drop}
    >
      <h2 className="visually-hidden">Your cards</h2>
      {width > 0 &&
        [...ordered, ...leaving.map(({ slot }) => slot)].map((slot) => {
          const left = leaving.find((one) => one.slot === slot)
          const at = left?.cell ?? places.get(slot.key)
          return (
            at && (
              <HomeTile
                key={slot.key}
                slot={slot}
                dashboard={dashboard}
                cell={at}
                cols={cols}
                turn={turnOf(slots.indexOf(slot))}
                leaving={left !== undefined}
                arranging={arranging}
                selected={selected === slot.key}
                isNew={added === slot.key}
                held={drag?.key === slot.key && !drag.settling}
                settling={drag?.key === slot.key && drag.settling}
                onPress={() => !endedDrag() && setSelected((before) => (before === slot.key ? null : slot.key))}
                onGrab={beginDrag}
                onSwap={onSwap}
                addCard={addCard}
              />
            )
          )
        })}
    </div>
  )
}

interface Leaving {
  slot: HomeWidgetSlot
  cell: Cell
}

/** Cards that were just removed. They stay in the page, where they were, until they have faded. */
function useLeaving(slots: readonly HomeWidgetSlot[], places: ReadonlyMap<string, Cell>): readonly Leaving[] {
  const [before, setBefore] = useState({ slots, places })
  const [leaving, setLeaving] = useState<readonly Leaving[]>([])
  const isThere = (key: string) => slots.some((slot) => slot.key === key)
  // Noticed while drawing: a card that was gone for one picture would load anew only to fade.
  if (before.slots !== slots || before.places !== places) {
    const removed = before.slots.flatMap((slot) => {
      const cell = before.places.get(slot.key)
      return cell && !isThere(slot.key) ? [{ slot, cell }] : []
    })
    setBefore({ slots, places })
    if (removed.length) setLeaving([...leaving, ...removed])
  }
  useEffect(() => {
    if (!leaving.length) return
    const done = setTimeout(() => setLeaving([]), LEAVING_MS)
    return () => clearTimeout(done)
  }, [leaving])
  return leaving.filter(({ slot }) => !isThere(slot.key))
}
