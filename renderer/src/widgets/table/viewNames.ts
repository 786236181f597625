// The ways to look at a table, as menus name them.
import type { MenuAction } from '../../lib/menu/items.ts'
import { TABLE_VIEWS, type TableView } from './types.ts'

export const VIEWS: Record<TableView, { label: string; icon: string }> = {
  grid: { label: 'Grid', icon: 'table_chart' },
  list: { label: 'List', icon: 'view_list' },
  card: { label: 'Cards', icon: 'grid_view' },
  kanban: { label: 'Kanban', icon: 'view_kanban' },
  calendar: { label: 'Calendar', icon: 'calendar_month' },
  gantt: { label: 'Gantt', icon: 'view_timeline' },
}

export const viewChoices = (chosen: TableView, choose: (view: TableView) => unknown): MenuAction[] =>
  TABLE_VIEWS.map((view) => ({ ...VIEWS[view], checked: view === chosen, onClick: () => choose(view) }))
