// The views a desk offers, in the order of the menu, each with a small drawing of what it looks like.
import type { ReactNode } from 'react'
import type { DeskViewMode } from '../../stores/viewMode.ts'
import styles from './DeskViewSelector.module.css'

export interface DeskViewEntry {
  mode: DeskViewMode
  label: string
  icon: string
  Preview: () => ReactNode
}

type Rect = readonly [x: number, y: number, width: number, height: number]
const boxes = (radius: number, rects: readonly Rect[], lit = -1) =>
  rects.map(([x, y, width, height], index) => (
    <rect key={`${x} ${y}`} {...{ x, y, width, height }} rx={radius} className={index === lit ? styles.lit : undefined} />
  ))
const drawing = (content: ReactNode) => () => (
  <svg viewBox="0 0 80 52" className={styles.drawing} aria-hidden="true">
    {content}
  </svg>
)

const columns = [6, 30, 54].flatMap((x, column): Rect[] => {
  const cards = [10, 20, ...(column === 1 ? [] : [30])]
  return cards.map((y) => [x + 3, y, 14, 7])
})

export const DESK_VIEWS: readonly DeskViewEntry[] = [
  {
    mode: 'canvas',
    label: 'Canvas',
    icon: 'dashboard',
    Preview: drawing(
      boxes(
        3,
        [
          [6, 8, 26, 16],
          [40, 6, 20, 12],
          [14, 30, 22, 14],
          [46, 26, 24, 18],
        ],
        3,
      ),
    ),
  },
  {
    mode: 'focus',
    label: 'Focus view',
    icon: 'center_focus_strong',
    Preview: drawing(
      boxes(
        2,
        [
          [6, 6, 68, 30],
          [20, 40, 8, 6],
          [31, 40, 8, 6],
          [42, 40, 8, 6],
          [53, 40, 8, 6],
        ],
        0,
      ),
    ),
  },
  {
    mode: 'workcentre',
    label: 'Workcentre',
    icon: 'grid_view',
    Preview: drawing(
      boxes(
        2,
        [
          [6, 6, 40, 22],
          [50, 6, 24, 12],
          [50, 22, 24, 24],
          [6, 32, 18, 14],
          [28, 32, 18, 14],
        ],
        0,
      ),
    ),
  },
  {
    mode: 'columns',
    label: 'Columns',
    icon: 'view_column',
    Preview: drawing(
      <>
        {boxes(
          2,
          [6, 30, 54].map((x) => [x, 6, 20, 40] as const),
        )}
        {boxes(1, columns, 5)}
      </>,
    ),
  },
  {
    mode: 'list',
    label: 'List',
    icon: 'view_list',
    Preview: drawing(
      boxes(
        2,
        [8, 19, 30, 41].map((y) => [8, y - 2, 64, 8] as const),
        0,
      ),
    ),
  },
  {
    mode: 'table',
    label: 'Table',
    icon: 'table_rows',
    Preview: drawing(
      <>
        {boxes(2, [[8, 8, 64, 36]])}
        <path d="M8 18h64M30 8v36M50 8v36" />
        <rect x={8} y={8} width={64} height={10} className={styles.lit} />
      </>,
    ),
  },
  {
    mode: 'gallery',
    label: 'Gallery',
    icon: 'photo_library',
    Preview: drawing(
      boxes(
        2,
        [8, 28].flatMap((y) => [8, 31, 54].map((x) => [x, y, 18, 16] as const)),
        0,
      ),
    ),
  },
  {
    mode: 'compact',
    label: 'Compact',
    icon: 'density_small',
    Preview: drawing(
      boxes(
        4.5,
        [
          [8, 10, 22, 9],
          [34, 10, 16, 9],
          [54, 10, 18, 9],
          [8, 24, 16, 9],
          [28, 24, 24, 9],
          [56, 24, 16, 9],
          [8, 38, 20, 9],
          [32, 38, 20, 9],
        ],
        4,
      ),
    ),
  },
]

const [first] = DESK_VIEWS as readonly [DeskViewEntry, ...DeskViewEntry[]]
export const viewEntryOf = (mode: DeskViewMode): DeskViewEntry => DESK_VIEWS.find((entry) => entry.mode === mode) ?? first
