// What a screen of many things tells the list about them.
import type { ReactNode } from 'react'
import type { WidgetSize } from '../../../../shared/widgetSizes.ts'
import type { ContextMenuItem } from '../../lib/menu/items.ts'

export const MODES = ['gallery', 'list', 'table', 'kanban', 'timeline'] as const
export type Mode = (typeof MODES)[number]

export interface IndexViewColumn<T> {
  key: string
  label: string
  align?: 'right'
  render: (item: T) => ReactNode
}
export interface GroupOfItem {
  id: string
  label: string
  order: number
}
export interface IndexViewGroup<T> {
  key: string
  label: string
  groupOf: (item: T) => GroupOfItem
}
export interface IndexViewFilter<T> {
  key: string
  label: string
  predicate: (item: T) => boolean
}
export interface IndexItemAction {
  key: string
  icon: string
  label: string
  /** The tooltip, where the label says too little. */
  title?: string
  onClick: () => unknown
}
export interface IndexBulkAction {
  key: string
  icon: string
  label: string
  onClick: () => unknown
}

export interface IndexViewConfig<T> {
  /** Before the keys under which the user's choices are remembered. */
  storageKey: string
  title: string
  subtitle: string
  items: readonly T[]
  idOf: (item: T) => string
  titleOf: (item: T) => string
  searchText: (item: T) => string
  /** Fills the upper part of a card. */
  thumb: (item: T, size: WidgetSize) => ReactNode
  smallIcon: (item: T) => ReactNode
  metaLine: (item: T) => ReactNode
  /** On cards the line may need a second one. */
  longMeta?: boolean
  columns: readonly IndexViewColumn<T>[]
  groups: readonly IndexViewGroup<T>[]
  filters: readonly IndexViewFilter<T>[]
  /** Null for a thing without a date. */
  timelineDate: (item: T) => number | null
  onOpen: (item: T) => void
  onNew?: () => void
  newLabel?: string
  /** What an empty list says. */
  nothingYet?: string
  itemActions?: (item: T) => readonly IndexItemAction[]
  itemMenu?: (item: T) => readonly ContextMenuItem[]
  /** All ids in their new order, and the one that was dragged. */
  onReorder?: (ids: readonly string[], movedId: string) => void
  headerActions?: ReactNode
  badge?: (item: T) => ReactNode
  bulkActions?: (ids: readonly string[], done: () => void) => readonly IndexBulkAction[]
}
