// The cards of one dashboard on their grid.
import { type CSSProperties, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { toStyleLength } from '../../lib/kit/place.ts'
import { addSlot, homeSlots, useHomeLayouts } from '../layout/layoutStore.ts'
import { homeGridRows, packHomeGrid } from '../layout/packing.ts'
import type { DashboardId } from '../layout/storedLayout.ts'
import styles from './HomeGrid.module.css'
import { HomeTile } from './HomeTile.tsx'
import { cellFor, columnsFor, GAP } from './measure.ts'
import { useDropOnGrid } from './useDropOnGrid.ts'
import { useTileDrag } from './useTileDrag.ts'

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

  // The elements keep their order in the page: moving one would load its pages and players anew.
  const known = useRef<string[]>([])
  const ordered = useMemo(() => {
    const byKey = new Map(slots.map((slot) => [slot.key, slot]))
    const kept = known.current.filter((key) => byKey.has(key))
    known.current = [...kept, ...slots.map(({ key }) => key).filter((key) => !kept.includes(key))]
    return known.current.flatMap((key) => byKey.get(key) ?? [])
  }, [slots])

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
        ordered.map((slot) => {
          const at = places.get(slot.key)
          return (
            at && (
              <HomeTile
                key={slot.key}
                slot={slot}
                dashboard={dashboard}
                cell={at}
                cols={cols}
                position={slots.indexOf(slot)}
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
