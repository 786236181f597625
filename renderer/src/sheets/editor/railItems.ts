// The tools at the left of a sheet.
import { type RailItem, runCommand } from '../../editorKit/index.ts'
import type { SheetContext } from './context.ts'
import type { SheetPanel } from './parts.ts'

type Item = RailItem<SheetContext>
const GROUPS = { insert: 0, app: 1, panel: 2, ai: 3 }
const CHARTS = [
  ['bar', 'bar_chart'],
  ['line', 'show_chart'],
  ['pie', 'pie_chart'],
  ['area', 'area_chart'],
  ['scatter', 'scatter_plot'],
] as const

function command(
  id: string,
  label: string,
  icon: string,
  group: keyof typeof GROUPS,
  order: number,
  more: Partial<Item> = {},
  name = id,
): Item {
  return {
    id,
    label,
    icon,
    kind: 'action',
    group: GROUPS[group],
    order,
    hidden: ({ commands }) => !commands.has(`sheet-${name}`),
    onSelect: ({ commands }) => runCommand(commands.get(`sheet-${name}`)),
    ...more,
  }
}

export const buildSheetRailItems = (panels: readonly SheetPanel[]): Item[] => [
  ...CHARTS.map(([type, icon], order) =>
    command(`chart-${type}`, `${type.charAt(0).toUpperCase()}${type.slice(1)} chart`, icon, 'insert', order, { flyout: 'chart' }),
  ),
  command('pivot', 'Pivot table', 'pivot_table_chart', 'insert', 10, { dialog: true }),
  command('sparkline', 'Insert a sparkline of the selection into the next cell', 'show_chart', 'insert', 11),
  command('lookup', 'Insert a lookup (XLOOKUP) into the active cell', 'search', 'insert', 12, { dialog: true }),
  command('filter', 'Create a filter', 'filter_alt', 'app', 0, { kind: 'toggle', pressed: ({ actions }) => actions.filterActive }),
  command('condformat', 'Conditional formatting', 'palette', 'app', 1, { dialog: true }, 'cond-format'),
  command('validation', 'Data validation', 'rule', 'app', 2, { dialog: true }),
  command('macros', 'Macros', 'code', 'app', 3, { dialog: true }),
  command('query', 'Query', 'account_tree', 'app', 4, { dialog: true }),
  ...panels.flatMap(({ id, title, icon, rail }): Item[] =>
    rail
      ? [
          {
            id,
            label: title,
            icon,
            kind: 'panel',
            group: GROUPS.panel,
            order: rail.order,
            pinned: true,
            ...(rail.readOnlySafe && { readOnlySafe: true }),
            onSelect: ({ togglePanel }) => togglePanel(id),
          },
        ]
      : [],
  ),
  command('ai', 'AI fill', 'auto_awesome', 'ai', 0, { pinned: true }, 'ai-fill'),
]
