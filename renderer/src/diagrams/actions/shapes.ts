// What can be done with the shapes and lines of the open page. Each is one step to undo.
import { nodeBox, type PlainBox } from '../../../../shared/diagrams/boxes.ts'
import { isContainer, isLocked, isShown } from '../../../../shared/diagrams/layers.ts'
import { createDiagramShape, newDiagramId } from '../../../../shared/diagrams/pages.ts'
import { getShape, nodeSize } from '../../../../shared/diagrams/registry.ts'
import { tableDims } from '../../../../shared/diagrams/styles.ts'
import { withRoomForWords } from '../../../../shared/diagrams/svg/grownHeight.ts'
import type { MapEdge, MapGraph, MapNode, MapNodeStyle, MapPoint } from '../../../../shared/diagrams/types.ts'
import type { DiagramSession } from '../editor/session.ts'
import {
  boundsOfNodes,
  type DiagramGraph,
  deleteDiagramSelection,
  pasteDiagramSubset,
  quickAddPosition,
  reparentIntoContainers,
  selectionOf,
  selectionSubset,
  type Way,
} from '../graph/graph.ts'

const NEXT = 24
const IMPORT_GAP = 80

/** The members of a group are chosen together. */
export function expandGroups({ nodes }: MapGraph, ids: Iterable<string>): Set<string> {
  const chosen = new Set(ids)
  const groups = new Set(nodes.flatMap(({ id, groupId }) => (groupId && chosen.has(id) ? [groupId] : [])))
  if (groups.size) for (const { id, groupId } of nodes) if (groupId && groups.has(groupId)) chosen.add(id)
  return chosen
}

/** The upper left corner for something new: in the middle of what is seen or free below it, else a little beside what lies there. */
export function insertionCorner(session: DiagramSession, { w, h }: { w: number; h: number }): MapPoint {
  const { middle } = session.camera
  const { gridSize = 16, snap } = session.settings
  const place = (value: number) => (snap === false ? Math.round(value) : Math.round(value / gridSize) * gridSize)
  let [x, y] = [place(middle.x - w / 2), place(middle.y - h / 2)]
  const others = session.page.nodes.filter((node) => !isContainer(node)).map(nodeBox)
  const below = (top: number): number => {
    const other = others.find((one) => x < one.x + one.w && x + w > one.x && top < one.y + one.h && top + h > one.y)
    return other ? below(Math.ceil((other.y + other.h + NEXT) / gridSize) * gridSize) : top
  }
  const { seen } = session.camera
  const free = w && h ? below(y) : y
  if (free + h <= seen.y + seen.h) y = free
  const taken = new Set(session.page.nodes.map((node) => `${node.x} ${node.y}`))
  while (taken.has(`${x} ${y}`)) {
    x += NEXT
    y += NEXT
  }
  return { x, y }
}

/** Adds shapes with the lines they bring, files them where they lie, and selects them. */
export function addNodes(session: DiagramSession, nodes: readonly MapNode[], edges: readonly MapEdge[] = [], edit = false): void {
  const ids = nodes.map(({ id }) => id)
  const [only] = nodes
  const added = session.update(
    (graph) => reparentIntoContainers({ ...graph, nodes: [...graph.nodes, ...nodes], edges: [...graph.edges, ...edges] }, ids),
    undefined,
    { selection: selectionOf(ids), tool: 'select' },
  )
  if (added && edit && only) session.edit({ node: only.id })
}

export interface AddShapeOptions {
  center?: MapPoint
  /** Where it was drawn; without a size it has its own. */
  box?: PlainBox
  edit?: boolean
  fields?: Partial<MapNode>
}

export function addShape(session: DiagramSession, shape: string, { center, box, edit, fields }: AddShapeOptions = {}): void {
  const size = nodeSize({ shape, ...fields })
  const corner = box ?? (center ? { x: center.x - size.w / 2, y: center.y - size.h / 2 } : insertionCorner(session, size))
  const sized = box?.w && box.h ? { width: Math.round(box.w), height: Math.round(box.h) } : {}
  addNodes(session, [createDiagramShape(shape, Math.round(corner.x), Math.round(corner.y), { ...sized, ...fields })], [], edit)
}

export const addIcon = (session: DiagramSession, icon: string, center?: MapPoint): void =>
  addShape(session, 'icon', { ...(center && { center }), fields: { icon, label: '' } })

export function addLink(session: DiagramSession, source: string, target: string, sourcePort?: string, targetPort?: string): void {
  const edge = session.newEdge(source, target, sourcePort, targetPort)
  session.update((graph) => ({ ...graph, edges: [...graph.edges, edge] }), undefined, { selection: selectionOf([], [edge.id]) })
}

const FACING: Record<Way, readonly [string, string]> = {
  up: ['top', 'bottom'],
  right: ['right', 'left'],
  down: ['bottom', 'top'],
  left: ['left', 'right'],
}

/** Another shape of the same kind and look beside this one, joined to it. */
export function quickAdd(session: DiagramSession, id: string, way: Way): void {
  const node = session.page.nodes.find((one) => one.id === id)
  if (!node) return
  const { width, height, color, style } = node
  const own = { ...(width && { width }), ...(height && { height }), color, ...(style && { style: { ...style } }) }
  // After a start comes what is done; nobody begins twice.
  const isStart = getShape(node.shape).defaultLabel === 'Start'
  const shape = isStart ? 'process' : node.shape
  const fields = isStart ? { color } : own
  const { x, y } = quickAddPosition(session.page, node, way, nodeSize({ shape, ...fields }))
  const next = createDiagramShape(shape, x, y, { ...fields, label: getShape(shape).defaultLabel ?? '' })
  addNodes(session, [next], [session.newEdge(node.id, next.id, ...FACING[way])], true)
  session.camera.reveal(nodeBox(next))
}

/** A new shape where a line was dropped, at the end of that line. */
export function addLinkedShape(session: DiagramSession, source: string, port: string, shape: string, at: MapPoint): void {
  const { w, h } = nodeSize({ shape })
  const next = createDiagramShape(shape, Math.round(at.x - w / 2), Math.round(at.y - h / 2))
  addNodes(session, [next], [session.newEdge(source, next.id, port)], true)
  session.camera.reveal(nodeBox(next))
}

type Patch<Item> = { [Field in keyof Item]?: Item[Field] | undefined }

/** Fields given as undefined are taken away. */
export function patched<Item extends object>(item: Item, patch: Patch<Item>): Item {
  const next = { ...item, ...patch } as Item
  for (const key of Object.keys(patch) as (keyof Item)[]) if (next[key] === undefined) delete next[key]
  return next
}

export const free = (graph: DiagramGraph, ids: ReadonlySet<string>) => (item: MapNode | MapEdge) =>
  ids.has(item.id) && !isLocked(item, graph.layers)

export function setNode(session: DiagramSession, id: string, patch: Patch<MapNode>, key?: string): void {
  session.update((graph) => ({ ...graph, nodes: graph.nodes.map((node) => (node.id === id ? patched(node, patch) : node)) }), key)
}

export function setNodes(session: DiagramSession, change: Patch<MapNode> | ((node: MapNode) => MapNode), key?: string): void {
  const { nodes: ids } = session.state.selection
  session.update((graph) => {
    const isMeant = free(graph, ids)
    const to = (node: MapNode) => (typeof change === 'function' ? change(node) : patched(node, change))
    return { ...graph, nodes: graph.nodes.map((node) => (isMeant(node) ? to(node) : node)) }
  }, key)
}

/** Each keeps its middle, also where the other shape has another size: the lines that lead to it stay straight. */
export const setShape = (session: DiagramSession, shape: string): void =>
  setNodes(
    session,
    (node) => {
      const [now, next] = [nodeBox(node), nodeSize({ ...node, shape })]
      return { ...node, shape, x: Math.round(now.x + (now.w - next.w) / 2), y: Math.round(now.y + (now.h - next.h) / 2) }
    },
    // Arrows and letters go over others to the one that is meant.
    'shape',
  )

export function setStyle(session: DiagramSession, patch: Patch<MapNodeStyle>, key?: string): void {
  setNodes(
    session,
    (node) => {
      const style = patched(node.style ?? {}, patch)
      return patched(node, { style: Object.keys(style).length ? style : undefined })
    },
    key,
  )
}

export function setEdges(session: DiagramSession, patch: Patch<MapEdge>, key?: string): void {
  const { edges: ids } = session.state.selection
  session.update((graph) => {
    const isMeant = free(graph, ids)
    return { ...graph, edges: graph.edges.map((edge) => (isMeant(edge) ? patched(edge, patch) : edge)) }
  }, key)
}

/** What is stored while somebody still types; `goesOn`: it belongs to the step before. */
export function commitLabel(session: DiagramSession, id: string, text: string, goesOn = false): void {
  const edge = id.startsWith('edge:') ? id.slice(5) : null
  session.update(
    (graph) => {
      if (edge === null) {
        const node = graph.nodes.find((one) => one.id === id)
        if (!node || node.label === text) return graph
        return { ...graph, nodes: graph.nodes.map((one) => (one === node ? withRoomForWords({ ...one, label: text }) : one)) }
      }
      const line = graph.edges.find((one) => one.id === edge)
      if (!line || (line.label ?? '') === text) return graph
      return { ...graph, edges: graph.edges.map((one) => (one === line ? patched(one, { label: text || undefined }) : one)) }
    },
    goesOn ? false : `label:${id}`,
  )
}

export function commitCell(
  session: DiagramSession,
  id: string,
  [row, column]: readonly [number, number],
  text: string,
  goesOn = false,
): void {
  session.update(
    (graph) => {
      const node = graph.nodes.find((one) => one.id === id)
      if (!node || (node.cells?.[row]?.[column] ?? '') === text) return graph
      const { rows, cols } = tableDims(node)
      const [height, width] = [Math.max(rows, row + 1), Math.max(cols, column + 1)]
      const cells = Array.from({ length: height }, (_, r) =>
        Array.from({ length: width }, (__, c) => (r === row && c === column ? text : (node.cells?.[r]?.[c] ?? ''))),
      )
      return { ...graph, nodes: graph.nodes.map((one) => (one === node ? { ...one, cells } : one)) }
    },
    goesOn ? false : `cell:${id}`,
  )
}

export function deleteSelection(session: DiagramSession): void {
  const { selection } = session.state
  const spared = session.page.nodes.filter((node) => selection.nodes.has(node.id) && isLocked(node, session.page.layers))
  session.update((graph) => deleteDiagramSelection(graph, selection), undefined, {
    selection: selectionOf(spared.map(({ id }) => id)),
    editing: null,
  })
}

export function pasteSubset(session: DiagramSession, subset: MapGraph, offset: MapPoint): void {
  const { graph, sel } = pasteDiagramSubset(session.page, subset, offset)
  session.update(() => graph, undefined, { selection: sel })
}

export function duplicate(session: DiagramSession): void {
  session.settle()
  pasteSubset(session, selectionSubset(session.page, session.state.selection), { x: NEXT, y: NEXT })
}

/** Adds a diagram right of what is there, or puts it in place of it. */
export function insertGraph(session: DiagramSession, graph: MapGraph, mode: 'add' | 'replace'): void {
  if (mode === 'replace') {
    session.update((now) => ({ ...now, nodes: graph.nodes, edges: graph.edges }), undefined, { selection: selectionOf([]) })
  } else {
    const there = boundsOfNodes(session.page.nodes)
    const own = boundsOfNodes(graph.nodes)
    const isEmpty = !session.page.nodes.length
    pasteSubset(session, graph, isEmpty ? { x: 0, y: 0 } : { x: there.x + there.w + IMPORT_GAP - own.x, y: there.y - own.y })
  }
  fitSoon(session)
}

/** Once the page is drawn. */
export function fitSoon(session: DiagramSession): void {
  setTimeout(() => {
    const { nodes, layers } = session.page
    const shown = nodes.filter((node) => isShown(node, layers))
    if (shown.length) session.camera.fit(boundsOfNodes(shown))
  }, 60)
}

export function group(session: DiagramSession): void {
  const groupId = newDiagramId('g')
  setNodes(session, { groupId })
}
export const ungroup = (session: DiagramSession): void => setNodes(session, { groupId: undefined })

/** Also reaches what is locked already. */
function setFlags(session: DiagramSession, patch: Patch<MapNode> & Patch<MapEdge>, part = {}): void {
  const { nodes, edges } = session.state.selection
  session.update(
    (graph) => ({
      ...graph,
      nodes: graph.nodes.map((node) => (nodes.has(node.id) ? patched(node, patch as Patch<MapNode>) : node)),
      edges: graph.edges.map((edge) => (edges.has(edge.id) ? patched(edge, { locked: patch.locked } as Patch<MapEdge>) : edge)),
    }),
    undefined,
    part,
  )
}

export function toggleLock(session: DiagramSession): void {
  const { page } = session
  const { nodes, edges } = session.state.selection
  const isOne = [...page.nodes.filter(({ id }) => nodes.has(id)), ...page.edges.filter(({ id }) => edges.has(id))].some(
    ({ locked }) => locked,
  )
  setFlags(session, { locked: isOne ? undefined : true })
}

export const hideSelection = (session: DiagramSession): void => {
  const { nodes } = session.state.selection
  session.update(
    (graph) => ({ ...graph, nodes: graph.nodes.map((node) => (nodes.has(node.id) ? { ...node, hidden: true as const } : node)) }),
    undefined,
    { selection: selectionOf([]) },
  )
}
export const showAllHidden = (session: DiagramSession): void =>
  void session.update((graph) => ({
    ...graph,
    nodes: graph.nodes.map((node) => (node.hidden ? patched(node, { hidden: undefined }) : node)),
  }))

export function selectAll(session: DiagramSession): void {
  const { nodes, edges, layers } = session.page
  const shown = (item: MapNode | MapEdge) => isShown(item as MapNode, layers)
  session.select(
    selectionOf(
      nodes.filter(shown).map(({ id }) => id),
      edges.filter(shown).map(({ id }) => id),
    ),
  )
}

export function focusNode(session: DiagramSession, id: string): void {
  const node = session.page.nodes.find((one) => one.id === id)
  if (!node) return
  session.select(selectionOf([id]))
  session.camera.reveal(nodeBox(node))
}

export function zoomToSelection(session: DiagramSession): void {
  const chosen = session.page.nodes.filter(({ id }) => session.state.selection.nodes.has(id))
  if (chosen.length) session.camera.fit(boundsOfNodes(chosen), 2)
}

/** The text of the one thing that is selected. */
export function editSelected(session: DiagramSession): void {
  const { nodes, edges } = session.state.selection
  const [node] = nodes
  const [edge] = edges
  if (session.readOnly) return
  if (nodes.size === 1 && node !== undefined) editNode(session, node)
  else if (!nodes.size && edges.size === 1 && edge !== undefined) {
    const line = session.page.edges.find(({ id }) => id === edge)
    if (line && !isLocked(line, session.page.layers)) session.edit({ edge })
  }
}

/** Whether it can be written in. */
export function editNode(session: DiagramSession, id: string, cell?: readonly [number, number], typed?: string): boolean {
  const node = session.page.nodes.find((one) => one.id === id)
  if (!node || session.readOnly || isLocked(node, session.page.layers)) return false
  const { special } = getShape(node.shape)
  if (special === 'widget') return false
  session.edit({ node: id, ...(special === 'table' && { cell: cell ?? [0, 0] }), ...(typed !== undefined && { typed }) })
  return true
}

let copiedStyle: Pick<MapNode, 'color' | 'style'> | null = null
export const hasStyleClipboard = (): boolean => copiedStyle !== null
export function copyStyle(session: DiagramSession): void {
  const node = session.page.nodes.find(({ id }) => session.state.selection.nodes.has(id))
  if (node) copiedStyle = { color: node.color, ...(node.style && { style: node.style }) }
}
export function pasteStyle(session: DiagramSession): void {
  if (copiedStyle) setNodes(session, { color: copiedStyle.color, style: copiedStyle.style })
}
