import type { ReactNode } from 'react'

/** A pane beside an editor. */
export interface SidePaneContent {
  id: string
  title: string
  icon: string
  badge?: string
  tabTestid?: string
  testid?: string
  render: () => ReactNode
}
