// Timed sessions, the pane groups of the focus view, the trail of a desk and visited pages. Kept on this device only.

export type FocusOutcome = 'done' | 'continued' | 'abandoned'
export interface FocusSession {
  id: string
  taskId: string | null
  kind: string
  plannedSeconds: number
  startedAt: number
  completedAt: number | null
  actualSeconds: number | null
  outcome: FocusOutcome | null
}

export type ClusterShape = 'single' | 'halves' | 'left-2stack' | 'quad'
export type PaneSource = { type: 'widget'; widgetId: string } | { type: 'chrome'; tab: 'add' | 'chat' } | { type: 'meet' }
export interface FocusPaneRecord {
  id: string
  cell: string
  source: PaneSource
}
/** Fractions of the grid: left column, upper right cell, upper row. */
export interface ClusterRatios {
  x?: number
  yRight?: number
  yQuad?: number
}
export interface ClusterLayout {
  shape: ClusterShape
  panes: FocusPaneRecord[]
  ratios: ClusterRatios
  activePaneId: string
}
export interface FocusCluster extends ClusterLayout {
  id: string
  taskId: string | null
  createdAt: number
  updatedAt: number
}

export interface ActivityEvent {
  id: string
  taskId: string | null
  ts: number
  kind: string
  payload: Record<string, unknown>
}

export interface HistoryEntry {
  url: string
  title: string
  host: string | null
  visitCount: number
}

export type EnergyLevel = 'low' | 'medium' | 'high'
export interface EnergyEntry {
  id: string
  ts: number
  level: EnergyLevel
}
