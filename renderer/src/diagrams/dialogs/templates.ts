// The diagrams that a page can begin with.
import type { MapEdge, MapGraph, MapNode } from '../../../../shared/diagrams/types.ts'

type NodeRow = [id: string, x: number, y: number, label: string, shape: string, color: string, size?: [number, number]]
type EdgeRow = [id: string, source: string, target: string, label?: string, dashed?: true]

const graph = (nodes: readonly NodeRow[], edges: readonly EdgeRow[]): MapGraph => ({
  nodes: nodes.map(
    ([id, x, y, label, shape, color, size]): MapNode => ({
      id,
      x,
      y,
      label,
      shape,
      color,
      ...(size && { width: size[0], height: size[1] }),
    }),
  ),
  edges: edges.map(
    ([id, source, target, label, dashed]): MapEdge => ({ id, source, target, ...(label && { label }), style: dashed ? 'dashed' : 'solid' }),
  ),
})

const [BLUE, AMBER, RED, GREEN, VIOLET, TEAL] = ['#2563eb', '#d97706', '#dc2626', '#16a34a', '#7c3aed', '#0891b2']

const TEMPLATES: Readonly<Record<string, () => MapGraph>> = {
  flowchart: () =>
    graph(
      [
        ['f1', 220, 20, 'Start', 'terminator', BLUE],
        ['f2', 215, 130, 'Do the work', 'process', BLUE],
        ['f3', 205, 240, 'Looks good?', 'decision', AMBER],
        ['f4', 40, 380, 'Fix it', 'process', RED],
        ['f5', 380, 380, 'Ship it', 'process', GREEN],
        ['f6', 390, 490, 'End', 'terminator', BLUE],
      ],
      [
        ['fe1', 'f1', 'f2'],
        ['fe2', 'f2', 'f3'],
        ['fe3', 'f3', 'f4', 'No'],
        ['fe4', 'f3', 'f5', 'Yes'],
        ['fe5', 'f4', 'f2', 'retry', true],
        ['fe6', 'f5', 'f6'],
      ],
    ),
  orgchart: () =>
    graph(
      [
        ['o1', 230, 30, 'CEO', 'process', VIOLET],
        ['o2', 60, 170, 'Engineering', 'process', BLUE],
        ['o3', 230, 170, 'Product', 'process', TEAL],
        ['o4', 400, 170, 'Sales', 'process', GREEN],
      ],
      [
        ['oe1', 'o1', 'o2'],
        ['oe2', 'o1', 'o3'],
        ['oe3', 'o1', 'o4'],
      ],
    ),
  mindmap: () =>
    graph(
      [
        ['m0', 240, 180, 'Idea', 'circle', VIOLET],
        ['m1', 60, 60, 'Why', 'note', BLUE],
        ['m2', 440, 60, 'Who', 'note', TEAL],
        ['m3', 60, 320, 'How', 'note', GREEN],
        ['m4', 440, 320, 'When', 'note', AMBER],
      ],
      [
        ['me1', 'm0', 'm1'],
        ['me2', 'm0', 'm2'],
        ['me3', 'm0', 'm3'],
        ['me4', 'm0', 'm4'],
      ],
    ),
  swimlane: () =>
    graph(
      [
        ['lane1', 0, 0, 'Requester', 'lane', BLUE, [780, 150]],
        ['lane2', 0, 160, 'Approver', 'lane', AMBER, [780, 150]],
        ['lane3', 0, 320, 'System', 'lane', GREEN, [780, 150]],
        ['s1', 60, 52, 'Request', 'terminator', BLUE],
        ['s2', 220, 50, 'Submit form', 'data', BLUE],
        ['s4', 430, 52, 'Send back', 'process', RED],
        ['s3', 250, 208, 'Approved?', 'decision', AMBER],
        ['s5', 430, 372, 'Record', 'database', GREEN],
        ['s6', 620, 378, 'Done', 'terminator', GREEN],
      ],
      [
        ['se1', 's1', 's2'],
        ['se2', 's2', 's3'],
        ['se3', 's3', 's4', 'No'],
        ['se4', 's3', 's5', 'Yes'],
        ['se5', 's4', 's2', 'revise', true],
        ['se6', 's5', 's6'],
      ],
    ),
}

/** Whether the shape stands there as a template has brought it, word for word. */
export const isTemplateLabel = ({ id, label }: MapNode): boolean =>
  Object.values(TEMPLATES).some((make) => make().nodes.some((node) => node.id === id && node.label === label))

export const DIAGRAM_TEMPLATES = [
  { id: 'flowchart', icon: 'account_tree', label: 'Flowchart', blurb: 'Steps, a decision and a way back' },
  { id: 'orgchart', icon: 'lan', label: 'Org chart', blurb: 'Who reports to whom' },
  { id: 'mindmap', icon: 'hub', label: 'Mind map', blurb: 'One idea and its branches' },
  { id: 'swimlane', icon: 'view_column', label: 'Swimlanes', blurb: 'A process across three roles' },
] as const

/** A body of its own each time; nothing for other words. */
export const diagramTemplate = (kind: string) => {
  const made = Object.hasOwn(TEMPLATES, kind) ? TEMPLATES[kind]?.() : undefined
  return made && { version: 1 as const, ...made, viewport: { x: 0, y: 0, zoom: 1 } }
}
