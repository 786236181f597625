// What the frame tells the panels and panes inside it.
import { createContext, useContext } from 'react'

export type ShellLayer = 'panels' | 'side'

export interface ShellState {
  /** Of the whole frame, in style lengths. */
  width: number
  height: number
  /** The frame reaches the corner where the window keeps its floating buttons. */
  pillCorner: boolean
  /** Too narrow for panels beside the work: they lie over it. */
  sheetPanels: boolean
  /** Brings that layer in front of the other. */
  raise: (layer: ShellLayer) => void
}

export const ShellContext = createContext<ShellState>({
  width: 0,
  height: 0,
  pillCorner: false,
  sheetPanels: false,
  raise: () => undefined,
})
export const useShell = (): ShellState => useContext(ShellContext)

export const SIDE_PANE_ID = 'shell-side-pane'
export const panelId = (id: string): string => `shell-panel-${id}`

export const ASIDE_NARROW_BELOW = 900
export const SHEETS_BELOW = 640
