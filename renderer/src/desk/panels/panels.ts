// How a package adds something that stands over the open desk. A panels.tsx in a folder beside this file exports `panels`,
// a list of these; each draws itself, reads the stores, and is mounted while the desk is open.
import type { ComponentType } from 'react'

export interface DeskPanel {
  name: string
  /** Shown over every way to look at the desk, not over the canvas alone. */
  everywhere?: boolean
  component: ComponentType
}

const files = import.meta.glob<{ panels?: DeskPanel[] }>('./*/panels.tsx', { eager: true })
export const deskPanels: readonly DeskPanel[] = Object.values(files).flatMap((file) => file.panels ?? [])
