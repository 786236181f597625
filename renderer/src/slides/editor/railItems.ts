// The tools at the left of a deck.
import { type RailItem, runCommand } from '../../editorKit/index.ts'
import type { SlidesContext } from './context.ts'
import type { Tool } from './session.ts'

type Item = RailItem<SlidesContext>
const GROUPS = { tool: 0, insert: 1, panel: 2 }

const tool = (id: Tool, label: string, icon: string, order: number, more: Partial<Item> = {}): Item => ({
  id,
  label,
  icon,
  kind: 'tool',
  group: GROUPS.tool,
  order,
  onSelect: ({ session }) => {
    session.store.setState({ tool: id })
    session.focus()
  },
  ...more,
})
const shape = (id: Tool, label: string, icon: string, order: number, more: Partial<Item> = {}) =>
  tool(id, label, icon, order, { flyout: 'shapes', ...more })
const insert = (id: string, label: string, icon: string, order: number, more: Partial<Item> = {}): Item => ({
  id,
  label,
  icon,
  kind: 'action',
  group: GROUPS.insert,
  order,
  onSelect: ({ commands }) => runCommand(commands.get(`sl-${id}`)),
  ...more,
})

export const SLIDE_RAIL_ITEMS: readonly Item[] = [
  tool('select', 'Select', 'arrow_selector_tool', 0, { shortcut: 'V', readOnlySafe: true }),
  tool('text', 'Text box', 'title', 1, { shortcut: 'T' }),
  shape('rect', 'Rectangle', 'crop_square', 2, { shortcut: 'M' }),
  shape('roundRect', 'Rounded rectangle', 'rounded_corner', 3),
  shape('ellipse', 'Ellipse', 'circle', 4, { shortcut: 'L' }),
  shape('triangle', 'Triangle', 'change_history', 5),
  shape('line', 'Line', 'horizontal_rule', 6, { shortcut: '\\' }),
  insert('image', 'Image', 'image', 0),
  insert('table', 'Table', 'grid_on', 1),
  insert('chart', 'Chart', 'bar_chart', 2),
  insert('widget', 'Work widget from a desk', 'widgets', 3, { dialog: true }),
  {
    id: 'layouts',
    label: 'Layouts and themes',
    icon: 'view_quilt',
    kind: 'panel',
    group: GROUPS.panel,
    order: 0,
    pinned: true,
    onSelect: ({ session }) => session.togglePanel('layouts'),
  },
  {
    id: 'ai',
    label: 'OmbrixAssist',
    icon: 'auto_awesome',
    kind: 'panel',
    group: GROUPS.panel,
    order: 1,
    pinned: true,
    readOnlySafe: true,
    sidePane: true,
    onSelect: ({ session }) => session.store.setState(({ pane }) => ({ pane: pane === 'ai' ? null : 'ai' })),
  },
]
