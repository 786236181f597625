// Thirty places: six in a row, or ten where the board is wide and low.
import type { ReactNode } from 'react'
import { GRID_SLOTS } from '../../../../shared/tapBoard/deck.ts'
import styles from './tapBoard.module.css'

const SLOTS = Array.from({ length: GRID_SLOTS }, (_, slot) => slot)

export const PadGrid = ({ children }: { children: (slot: number) => ReactNode }) => (
  <div className={styles.room}>
    <div className={styles.grid} data-tapboard-grid>
      {SLOTS.map(children)}
    </div>
  </div>
)
