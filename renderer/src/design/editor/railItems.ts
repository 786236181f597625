// The tools at the left of a design.
import { type RailItem, runCommand } from '../../editorKit/index.ts'
import { designAdditions } from './additions.ts'
import type { DesignContext } from './context.ts'
import type { DesignTool } from './session.ts'

type Item = RailItem<DesignContext>
const GROUPS = { tool: 0, insert: 1, panel: 2, pane: 3 }

const tool = (id: DesignTool, label: string, icon: string, order: number, more: Partial<Item> = {}): Item => ({
  ...{ id, label, icon, order, kind: 'tool', group: GROUPS.tool },
  onSelect: ({ session }) => {
    session.store.setState({ tool: id, keepsTool: false })
    session.focus()
  },
  ...more,
})
const shape = (id: DesignTool, label: string, icon: string, order: number, more: Partial<Item> = {}) =>
  tool(id, label, icon, order, {
    flyout: 'shapes',
    onOptions: ({ session }) => session.store.setState({ tool: id, keepsTool: true }),
    optionsHint: 'Double-click to draw several',
    ...more,
  })
const action = (id: string, command: string, label: string, icon: string, order: number, more: Partial<Item> = {}): Item => ({
  ...{ id, label, icon, order, kind: 'action', group: GROUPS.insert },
  onSelect: ({ commands }) => runCommand(commands.get(`ds-${command}`)),
  ...more,
})
const panel = (id: string, label: string, icon: string, order: number): Item => ({
  ...{ id: `panel-${id}`, label, icon, order, kind: 'panel', group: GROUPS.panel, pinned: true, controls: `shell-panel-${id}` },
  onSelect: ({ session }) => session.togglePanel(id),
})
const pane = (id: string, label: string, icon: string, order: number): Item => ({
  ...{ id, label, icon, order, kind: 'panel', group: GROUPS.pane, pinned: true, readOnlySafe: true, sidePane: true },
  onSelect: ({ session }) => session.showPane(session.state.pane === id ? null : id),
})

export const designRailItems = (): readonly Item[] => [
  tool('select', 'Select', 'arrow_selector_tool', 0, { shortcut: 'V', readOnlySafe: true }),
  tool('text', 'Text', 'title', 1, { shortcut: 'T' }),
  shape('rect', 'Rectangle', 'crop_square', 2, { shortcut: 'M' }),
  shape('roundRect', 'Rounded rectangle', 'rounded_corner', 3),
  shape('ellipse', 'Ellipse', 'circle', 4, { shortcut: 'L' }),
  shape('triangle', 'Triangle', 'change_history', 5),
  shape('line', 'Line', 'horizontal_rule', 6, { shortcut: '\\' }),
  action('image', 'insert-image', 'Image', 'image', 0),
  action('logo', 'insert-logo', 'Logo', 'badge', 1),
  action('widget', 'insert-widget', 'Work widget from a desk', 'widgets', 2, { dialog: true }),
  panel('layout', 'Page layout', 'dashboard', 0),
  panel('styles', 'Paragraph styles', 'format_paint', 1),
  panel('swatches', 'Swatches & spot inks', 'invert_colors', 2),
  ...designAdditions().flatMap(({ panels = [], panes = [], railItems = [] }) => [
    ...panels.flatMap(({ id, title, icon, order }) => (order === undefined ? [] : panel(id, title, icon, order))),
    ...panes.flatMap(({ id, title, icon, inRail }, at) => (inRail ? pane(id, title, icon, at) : [])),
    ...railItems,
  ]),
]
