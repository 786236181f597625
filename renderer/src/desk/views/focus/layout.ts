// The panes of the focus view: which cells a shape has, and how it grows and shrinks with them.
import type { ClusterLayout, ClusterRatios, ClusterShape, FocusPaneRecord, PaneSource } from '../../../../../shared/records/focus.ts'

export const MOST_PANES = 4

/** In the order in which the panes are read, and in which they stand in the document. */
const CELLS: Record<ClusterShape, readonly string[]> = {
  single: ['C0'],
  halves: ['L', 'R'],
  'left-2stack': ['L', 'R1', 'R2'],
  quad: ['Q1', 'Q2', 'Q3', 'Q4'],
}
const byCount: readonly ClusterShape[] = ['single', 'single', 'halves', 'left-2stack', 'quad']
const shapeFor = (count: number): ClusterShape => byCount[count] ?? 'quad'
export const cellCount = (shape: ClusterShape): number => CELLS[shape].length

/** Where the panes go when one more comes, and the cell that is left for it. */
const GROW: Readonly<Record<string, { cells: Readonly<Record<string, string>>; incoming: string }>> = {
  'single->single': { cells: {}, incoming: 'C0' },
  'single->halves': { cells: { C0: 'L' }, incoming: 'R' },
  'halves->left-2stack': { cells: { R: 'R1' }, incoming: 'R2' },
  'left-2stack->quad': { cells: { L: 'Q1', R1: 'Q2', R2: 'Q4' }, incoming: 'Q3' },
}

const RATIOS: Record<ClusterShape, readonly (keyof ClusterRatios)[]> = {
  single: [],
  halves: ['x'],
  'left-2stack': ['x', 'yRight'],
  quad: ['x', 'yQuad'],
}
const normaliseRatios = (shape: ClusterShape, ratios: ClusterRatios): ClusterRatios =>
  Object.fromEntries(
    RATIOS[shape].map((name) => {
      const value = ratios[name]
      return [name, typeof value === 'number' && Number.isFinite(value) ? Math.max(0.2, Math.min(value, 0.8)) : 0.5]
    }),
  )

export const EMPTY_LAYOUT: ClusterLayout = { shape: 'single', panes: [], ratios: {}, activePaneId: '' }

export const singlePane = (source: PaneSource, id: string): ClusterLayout => ({
  ...EMPTY_LAYOUT,
  panes: [{ id, cell: 'C0', source }],
  activePaneId: id,
})

export function sameSource(a: PaneSource, b: PaneSource): boolean {
  if (a.type === 'widget') return b.type === 'widget' && a.widgetId === b.widgetId
  return a.type === 'chrome' ? b.type === 'chrome' && a.tab === b.tab : b.type === 'meet'
}

function grow({ shape, panes }: ClusterLayout, preferred?: string) {
  const next = shapeFor(panes.length + 1)
  const step = panes.length < MOST_PANES && GROW[`${shape}->${next}`]
  if (!step) return null
  if (next === 'halves' && preferred === 'L') return { shape: next, panes: panes.map((pane) => ({ ...pane, cell: 'R' })), incoming: 'L' }
  const moved = panes.map((pane) => ({ ...pane, cell: step.cells[pane.cell] ?? pane.cell }))
  const isFree = preferred !== undefined && CELLS[next].includes(preferred) && !moved.some(({ cell }) => cell === preferred)
  return { shape: next, panes: moved, incoming: isFree ? preferred : step.incoming }
}

export function addPaneToCluster(layout: ClusterLayout, source: PaneSource, id: string, preferred?: string): ClusterLayout {
  const grown = grow(layout, preferred)
  if (!grown) return layout
  const { shape, incoming } = grown
  const order = CELLS[shape]
  const panes = [...grown.panes, { id, cell: incoming, source }].sort((a, b) => order.indexOf(a.cell) - order.indexOf(b.cell))
  return { shape, panes, ratios: normaliseRatios(shape, layout.ratios), activePaneId: id }
}

/** Those that stay keep their order, so that no pane is moved in the document: that would load a site inside it anew. */
export function removePaneFromCluster(layout: ClusterLayout, id: string): ClusterLayout {
  const rest = layout.panes.filter((pane) => pane.id !== id)
  return rest.length === layout.panes.length ? layout : settle({ ...layout, panes: rest })
}

export const setPaneSource = (layout: ClusterLayout, id: string, source: PaneSource): ClusterLayout => ({
  ...layout,
  panes: layout.panes.map((pane) => (pane.id === id ? { ...pane, source } : pane)),
  activePaneId: id,
})

/** Gives each pane a cell of the shape for their number. What is sound already stays as it is. */
export function settle({ panes: given, ratios, activePaneId, shape: old }: ClusterLayout): ClusterLayout {
  const shape = shapeFor(given.length)
  const cells = CELLS[shape]
  const places = given.map(({ cell }) => cells.indexOf(cell))
  const isSound = shape === old && !places.includes(-1) && new Set(places).size === given.length
  const panes = isSound
    ? [...given].sort((a, b) => cells.indexOf(a.cell) - cells.indexOf(b.cell))
    : given.map((pane, index) => ({ ...pane, cell: cells[index] ?? pane.cell }))
  const active = panes.find(({ id }) => id === activePaneId) ?? panes[0]
  return { shape, panes, ratios: normaliseRatios(shape, ratios), activePaneId: active?.id ?? '' }
}

export interface DropPreview {
  shape: ClusterShape
  panes: readonly FocusPaneRecord[]
  /** The cells that are free for what is being dragged. */
  wells: readonly string[]
}

export function previewDropWells(layout: ClusterLayout, side: 'left' | 'right'): DropPreview {
  const grown = grow(layout, side === 'left' && layout.panes.length === 1 ? 'L' : undefined)
  return grown
    ? { shape: grown.shape, panes: grown.panes, wells: [grown.incoming] }
    : { shape: layout.shape, panes: layout.panes, wells: [] }
}

export interface GridTemplate {
  columns: string
  rows: string
  areas: string
  /** From each cell to its area. */
  cells: Readonly<Record<string, string>>
}

const AREAS: Record<ClusterShape, string> = {
  single: '"C0"',
  halves: '"L R"',
  'left-2stack': '"L R1" "L R2"',
  quad: '"Q1 Q2" "Q3 Q4"',
}
const percent = (share: number) => `${(share * 100).toFixed(4)}%`
const split = (share: number) => `${percent(share)} ${percent(1 - share)}`

export function clusterGridTemplate(shape: ClusterShape, ratios: ClusterRatios): GridTemplate {
  const { x, yRight, yQuad } = normaliseRatios(shape, ratios)
  const upper = yRight ?? yQuad
  return {
    columns: x === undefined ? '100%' : split(x),
    rows: upper === undefined ? '100%' : split(upper),
    areas: AREAS[shape],
    cells: Object.fromEntries(CELLS[shape].map((cell) => [cell, cell])),
  }
}
