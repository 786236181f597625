// Arranges the shapes of a page: first the contents of containers, from the
// inside out, then what stands freely. Locked and hidden shapes stay, and what
// was laid out keeps clear of what was not.
import { nodeBox, type PlainBox } from '../boxes.ts'
import { isContainer, isLocked, isShown } from '../layers.ts'
import { nodeSize } from '../registry.ts'
import type { MapEdge, MapLayer, MapNode, MapPoint } from '../types.ts'
import { type Positions, positionsBounds, type Sizes, sizeOf } from './blocks.ts'
import { containerInnerMargins, containersAbove, type Membership, mapDescendants, mapNodeContainers } from './containers.ts'
import { byReadingOrder, gridLayout } from './grid.ts'
import { layeredLayout } from './layered.ts'
import type { Pair } from './links.ts'
import { mindMapLayout } from './mindMap.ts'
import { nudgeOffObstacles, overlaps } from './nudge.ts'
import { organicLayout } from './organic.ts'
import { radialLayout } from './radial.ts'
import { treeLayout } from './tree.ts'

export const LAYOUT_ALGORITHMS = ['layered', 'tree', 'mindmap', 'radial', 'organic', 'grid'] as const
export type LayoutAlgorithm = (typeof LAYOUT_ALGORITHMS)[number]
export type LayoutDirection = 'TB' | 'LR' | 'BT' | 'RL'

export interface DiagramLayoutOptions {
  algorithm: LayoutAlgorithm
  /** For the layered layout. */
  direction?: LayoutDirection
  /** Least space between neighbours, and between layers. */
  nodeGap?: number
  layerGap?: number
  /** Only these shapes, as selected; absent: the whole page. */
  onlyIds?: readonly string[]
  /** Where the top left corner goes; absent: where it was. */
  origin?: MapPoint
  /** The page's layers, which can hide and lock shapes too. */
  layers?: readonly MapLayer[]
}

interface Plan {
  algorithm: LayoutAlgorithm
  direction: LayoutDirection
  nodeGap: number
  layerGap: number
  onlyIds?: ReadonlySet<string>
  origin?: MapPoint
  shown(node: MapNode): boolean
  locked(node: MapNode): boolean
  layers?: readonly MapLayer[]
}

const NODE_GAP = 40
const LAYER_GAP = 80
const gapOr = (gap: number | undefined, usual: number) => (typeof gap === 'number' && Number.isFinite(gap) ? Math.max(0, gap) : usual)

export function layoutDiagram(nodes: readonly MapNode[], edges: readonly MapEdge[], options: DiagramLayoutOptions): MapNode[] {
  const { layers } = options
  const plan: Plan = {
    algorithm: options.algorithm,
    direction: options.direction ?? 'TB',
    nodeGap: gapOr(options.nodeGap, NODE_GAP),
    layerGap: gapOr(options.layerGap, LAYER_GAP),
    onlyIds: options.onlyIds && new Set(options.onlyIds),
    origin: options.origin,
    shown: (node) => isShown(node, layers),
    locked: (node) => isLocked(node, layers),
    layers,
  }
  const inside = layoutContainerContents(nodes, edges, plan)
  return layoutTopLevel(inside.nodes, edges, plan, inside.placed)
}

/** Runs one algorithm; the positions are in a frame of its own. */
export function runLayoutAlgorithm(
  algorithm: LayoutAlgorithm,
  ids: readonly string[],
  nodes: readonly MapNode[],
  sizes: Sizes,
  pairs: readonly Pair[],
  direction: LayoutDirection,
  nodeGap: number,
  layerGap: number,
): Positions {
  switch (algorithm) {
    case 'tree':
      return treeLayout(ids, sizes, pairs, nodeGap, layerGap)
    case 'mindmap':
      return mindMapLayout(ids, sizes, pairs, nodeGap, layerGap)
    case 'radial':
      return radialLayout(ids, sizes, pairs, nodeGap, layerGap)
    case 'organic':
      return organicLayout(ids, sizes, pairs, nodeGap)
    case 'grid':
      return gridLayout(nodes, sizes, nodeGap)
    default:
      return turnedLayered(ids, sizes, pairs, direction, nodeGap, layerGap)
  }
}

function turnedLayered(
  ids: readonly string[],
  sizes: Sizes,
  pairs: readonly Pair[],
  direction: LayoutDirection,
  nodeGap: number,
  layerGap: number,
): Positions {
  const sideways = direction === 'LR' || direction === 'RL'
  const mirrored = direction === 'BT' || direction === 'RL'
  const drawn = sideways ? new Map([...sizes].map(([id, { w, h }]) => [id, { w: h, h: w }])) : sizes
  const positions = layeredLayout(ids, drawn, pairs, nodeGap, layerGap)
  for (const [id, { x, y }] of positions) {
    const along = mirrored ? -y - sizeOf(drawn, id).h : y
    positions.set(id, sideways ? { x: along, y: x } : { x, y: along })
  }
  return positions
}

/** Lines between different units, once for each direction. */
function collapseLines(edges: readonly MapEdge[], unitOf: ReadonlyMap<string, string>): Pair[] {
  const pairs = new Map<string, Pair>()
  for (const edge of edges) {
    const [from, to] = [unitOf.get(edge.source), unitOf.get(edge.target)]
    if (from === undefined || to === undefined || from === to) continue
    const key = JSON.stringify([from, to])
    if (!pairs.has(key)) pairs.set(key, [from, to])
  }
  return [...pairs.values()]
}

interface Unit extends PlainBox {
  id: string
}

/** The units in their new places, whole numbers, in reading order. */
function arrange(
  units: readonly MapNode[],
  unitOf: ReadonlyMap<string, string>,
  edges: readonly MapEdge[],
  plan: Plan,
  corner: MapPoint,
): Unit[] {
  const ids = units.map((unit) => unit.id)
  const sizes = new Map(units.map((unit) => [unit.id, nodeSize(unit)]))
  const pairs = collapseLines(edges, unitOf)
  const positions = runLayoutAlgorithm(plan.algorithm, ids, units, sizes, pairs, plan.direction, plan.nodeGap, plan.layerGap)
  const bounds = positionsBounds(positions, sizes)
  return ids
    .map((id) => {
      const { x, y } = positions.get(id) ?? bounds
      return { id, x: Math.round(x - bounds.x + corner.x), y: Math.round(y - bounds.y + corner.y), ...sizeOf(sizes, id) }
    })
    .sort(byReadingOrder)
}

/** Lays out what lies in each container, and lets containers grow that are too small for it. */
export function layoutContainerContents(
  given: readonly MapNode[],
  edges: readonly MapEdge[],
  plan: Plan,
): { nodes: MapNode[]; placed: Set<string> } {
  const nodes = new Map(given.map((node) => [node.id, { ...node }]))
  const placed = new Set<string>()
  const containers = given.filter((node) => isContainer(node) && plan.shown(node))
  if (!containers.length) return { nodes: [...given], placed }

  const membership = mapNodeContainers(given, plan.layers)
  const descendants = mapDescendants(given, membership)
  const depth = new Map(containers.map(({ id }) => [id, Math.min(50, containersAbove(membership, id).length)]))
  const order = containers
    .filter((node) => !plan.locked(node))
    .sort((a, b) => (depth.get(b.id) ?? 0) - (depth.get(a.id) ?? 0) || (a.id < b.id ? -1 : 1))
  const holdsLocked = (id: string) => (descendants.get(id) ?? []).some((each) => plan.locked(nodes.get(each) as MapNode))

  for (const { id } of order) {
    const container = nodes.get(id) as MapNode
    const members = [...nodes.values()].filter((node) => plan.shown(node) && membership.get(node.id)?.id === id)
    const chosen = !plan.onlyIds || plan.onlyIds.has(id) || members.every((member) => plan.onlyIds?.has(member.id))
    if (members.length < 2 || !chosen || holdsLocked(id)) continue

    const unitOf = new Map<string, string>()
    for (const member of members) for (const each of [member.id, ...(descendants.get(member.id) ?? [])]) unitOf.set(each, member.id)
    const margins = containerInnerMargins(container)
    const corner = { x: container.x + margins.left, y: container.y + margins.top }
    const taken: Unit[] = []
    for (const unit of arrange(members, unitOf, edges, plan, corner)) {
      nudgeOffObstacles(unit, taken, plan.nodeGap)
      taken.push(unit)
      const { x, y } = nodes.get(unit.id) as MapNode
      moveAll(nodes, [unit.id, ...(descendants.get(unit.id) ?? [])], unit.x - x, unit.y - y)
      placed.add(unit.id)
    }

    const before = nodeBox(container)
    const right = Math.max(...taken.map((unit) => unit.x + unit.w)) + margins.right
    const bottom = Math.max(...taken.map((unit) => unit.y + unit.h)) + margins.bottom
    const wider = Math.max(0, Math.ceil(right - before.x - before.w))
    const higher = Math.max(0, Math.ceil(bottom - before.y - before.h))
    if (!wider && !higher) continue
    container.width = before.w + wider
    container.height = before.h + higher
    pushSiblingsAfterGrowth(nodes, id, before, wider, higher, membership, descendants, plan)
  }
  return { nodes: given.map((node) => keepSame(node, nodes.get(node.id) as MapNode)), placed }
}

const keepSame = (old: MapNode, now: MapNode) =>
  old.x === now.x && old.y === now.y && old.width === now.width && old.height === now.height ? old : now

function moveAll(nodes: ReadonlyMap<string, MapNode>, ids: readonly string[], dx: number, dy: number): void {
  if (!dx && !dy) return
  for (const id of ids) {
    const node = nodes.get(id)
    if (!node) continue
    node.x = Math.round(node.x + dx)
    node.y = Math.round(node.y + dy)
  }
}

/** What stood below a container that grew moves down, what stood to its right moves on. */
function pushSiblingsAfterGrowth(
  nodes: ReadonlyMap<string, MapNode>,
  containerId: string,
  before: PlainBox,
  wider: number,
  higher: number,
  membership: Membership,
  descendants: ReadonlyMap<string, string[]>,
  plan: Plan,
): void {
  const parent = membership.get(containerId)?.id
  for (const sibling of nodes.values()) {
    if (sibling.id === containerId || membership.get(sibling.id)?.id !== parent) continue
    const all = [sibling.id, ...(descendants.get(sibling.id) ?? [])]
    if (all.some((id) => plan.locked(nodes.get(id) as MapNode))) continue
    const { x, y, w, h } = nodeBox(sibling)
    const below = y >= before.y + before.h - 1 && x < before.x + before.w && x + w > before.x
    const beside = x >= before.x + before.w - 1 && y < before.y + before.h && y + h > before.y
    moveAll(nodes, all, beside ? wider : 0, below ? higher : 0)
  }
}

/** Lays out what stands in no container, or what was chosen. */
export function layoutTopLevel(
  nodes: readonly MapNode[],
  edges: readonly MapEdge[],
  plan: Plan,
  placed: ReadonlySet<string> = new Set(),
): MapNode[] {
  const { onlyIds } = plan
  const byId = new Map(nodes.map((node) => [node.id, node]))
  const membership = mapNodeContainers(nodes, plan.layers)
  const descendants = mapDescendants(nodes, membership)
  const participants = nodes.filter((node) => {
    if (!plan.shown(node) || plan.locked(node) || placed.has(node.id)) return false
    if (!onlyIds) return !isContainer(node) && !membership.has(node.id)
    // What is locked inside a container holds the container in its place.
    if ((descendants.get(node.id) ?? []).some((id) => plan.locked(byId.get(id) as MapNode))) return false
    return (
      onlyIds.has(node.id) &&
      !containersAbove(membership, node.id).some((above) => onlyIds.has(above.id) && plan.shown(above) && !plan.locked(above))
    )
  })
  if (!participants.length) return [...nodes]

  const unitOf = new Map(participants.map(({ id }) => [id, id]))
  for (const node of nodes) {
    if (unitOf.has(node.id)) continue
    const carrier = containersAbove(membership, node.id).find((above) => unitOf.get(above.id) === above.id)
    if (carrier) unitOf.set(node.id, carrier.id)
  }
  const corner = plan.origin ?? {
    x: participants.reduce((least, { x }) => Math.min(least, x), Number.POSITIVE_INFINITY),
    y: participants.reduce((least, { y }) => Math.min(least, y), Number.POSITIVE_INFINITY),
  }
  const units = arrange(participants, unitOf, edges, plan, corner)

  const others = nodes.filter((node) => plan.shown(node) && !unitOf.has(node.id))
  const groupObstacles = others.filter((node) => onlyIds || isContainer(node) || membership.has(node.id)).map(nodeBox)
  if (units.some((unit) => groupObstacles.some((other) => overlaps(unit, other)))) {
    const right = groupObstacles.reduce((most, other) => Math.max(most, other.x + other.w), Number.NEGATIVE_INFINITY)
    const left = units.reduce((least, unit) => Math.min(least, unit.x), Number.POSITIVE_INFINITY)
    const by = Math.ceil(right + plan.nodeGap - left)
    for (const unit of units) unit.x += by
  }
  const taken: PlainBox[] = others.filter((node) => !isContainer(node)).map(nodeBox)
  const moves = new Map<string, MapPoint>()
  for (const unit of units) {
    nudgeOffObstacles(unit, taken, plan.nodeGap)
    taken.push(unit)
    const { x, y } = byId.get(unit.id) as MapNode
    moves.set(unit.id, { x: unit.x - x, y: unit.y - y })
  }
  return nodes.map((node) => {
    const move = moves.get(unitOf.get(node.id) ?? '')
    return move && (move.x || move.y) ? { ...node, x: Math.round(node.x + move.x), y: Math.round(node.y + move.y) } : node
  })
}
