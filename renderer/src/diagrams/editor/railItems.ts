// The tools at the left of a diagram.
import { getShape } from '../../../../shared/diagrams/registry.ts'
import { type RailItem, runCommand } from '../../editorKit/index.ts'
import type { DiagramContext } from './context.ts'
import type { DiagramTool } from './session.ts'

type Item = RailItem<DiagramContext>
const GROUPS = { select: 0, draw: 1, insert: 2, panel: 3 }

const SHAPES: readonly (readonly [shape: string, icon: string, key?: string])[] = [
  ['process', 'rectangle', 'M'],
  ['circle', 'circle', 'L'],
  ['decision', 'diamond'],
  ['terminator', 'crop_16_9'],
  ['data', 'change_history'],
  ['database', 'database'],
  ['arrow', 'arrow_right_alt'],
]

const tool = (id: DiagramTool, label: string, icon: string, group: number, order: number, more: Partial<Item> = {}): Item => ({
  id,
  label,
  icon,
  kind: 'tool',
  group,
  order,
  onSelect: ({ session }) => session.store.setState({ tool: id }),
  ...more,
})
const action = (id: string, label: string, icon: string, order: number, command: string): Item => ({
  id,
  label,
  icon,
  kind: 'action',
  group: GROUPS.insert,
  order,
  onSelect: ({ commands }) => runCommand(commands.get(command)),
})
const panel = (id: string, label: string, icon: string, order: number): Item => ({
  id,
  label,
  icon,
  kind: 'panel',
  group: GROUPS.panel,
  order,
  pinned: true,
  readOnlySafe: true,
  onSelect: ({ session }) => session.togglePanel(id),
})

export const buildDiagramRailItems = (): Item[] => [
  tool('select', 'Select', 'arrow_selector_tool', GROUPS.select, 0, { shortcut: 'V', readOnlySafe: true }),
  tool('pan', 'Hand (or hold Space, or drag with the middle button)', 'pan_tool', GROUPS.select, 1, { shortcut: 'H', readOnlySafe: true }),
  tool('text', 'Text: click the canvas to type', 'title', GROUPS.draw, 0, { shortcut: 'T' }),
  ...SHAPES.map(([shape, icon, shortcut], at) =>
    tool(`shape:${shape}`, `${getShape(shape).label}: click to place, drag to size`, icon, GROUPS.draw, at + 1, {
      flyout: 'shapes',
      ...(shortcut && { shortcut }),
    }),
  ),
  action('image', 'Image', 'image', 0, 'dg-insert-image'),
  action('table', 'Table', 'grid_on', 1, 'dg-insert-table'),
  action('sticky', 'Sticky note', 'sticky_note_2', 2, 'dg-insert-sticky'),
  panel('library', 'Shape library (shapes, icons, images)', 'category', 0),
  panel('layers', 'Layers', 'layers', 1),
  {
    ...panel('ai', 'Generate a diagram with AI', 'auto_awesome', 2),
    readOnlySafe: false,
    sidePane: true,
    onSelect: ({ session }) => session.store.setState(({ pane }) => ({ pane: pane === 'ai' ? null : 'ai' })),
  },
]
