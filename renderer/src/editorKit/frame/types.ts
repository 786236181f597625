// What the frame around an editor is filled with: tabs of the ribbon, items of the tool rail, side panes.
import type { ReactNode } from 'react'

export interface RibbonTab<Context> {
  id: string
  label: string
  /** Stands there only while something is selected; shown with the accent, and never folded. */
  contextual?: boolean
  /** Always there without it. */
  visible?: (context: Context) => boolean
  render: (context: Context) => ReactNode
}

/** Lets the editor lead the keyboard focus from its canvas to the bar. */
export interface BarHandle {
  focusBar: () => void
}

type Depends<Context, Value> = Value | ((context: Context) => Value)

export interface RailItem<Context> {
  id: string
  label: string
  icon: string
  kind: 'tool' | 'action' | 'panel' | 'toggle'
  role?: string
  group: number
  order: number
  /** Stands at the bottom of the rail. */
  pinned?: boolean
  /** Items of one flyout share a button, which shows the one used last. */
  flyout?: string
  hidden?: Depends<Context, boolean>
  disabled?: Depends<Context, boolean>
  disabledReason?: Depends<Context, string | undefined>
  readOnlySafe?: boolean
  shortcut?: string
  onSelect: (context: Context) => unknown
  /** By a double press. */
  onOptions?: (context: Context) => unknown
  optionsHint?: string
  /** "dot", or a short text. */
  badge?: string
  dialog?: boolean
  /** A panel that shows in the side pane. */
  sidePane?: boolean
  /** The panel it opens, when that has another id. */
  controls?: string
  pressed?: (context: Context) => boolean
  testid?: string
}

export interface RailEntry<Context> {
  key: string
  group: number
  pinned: boolean
  /** The member whose face is shown. */
  shown: RailItem<Context>
  members: readonly RailItem<Context>[]
}

export type { SidePaneContent as SidePane } from '../../lib/documents/panes.ts'
