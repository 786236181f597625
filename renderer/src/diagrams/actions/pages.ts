// Pages, layers and what holds for the whole diagram.
import { normalizeBody } from '../../../../shared/diagrams/body.ts'
import { shownGraph } from '../../../../shared/diagrams/layers.ts'
import {
  addDiagramPage,
  diagramPageAt,
  diagramPageList,
  moveDiagramPage,
  newDiagramId,
  removeDiagramPage,
} from '../../../../shared/diagrams/pages.ts'
import {
  BASE_LAYER_ID,
  DIAGRAM_LIMITS,
  type MapBody,
  type MapEdge,
  type MapLayer,
  type MapNode,
  type MapPage,
  type MapSettings,
} from '../../../../shared/diagrams/types.ts'
import type { DiagramSession } from '../editor/session.ts'
import { type DiagramGraph, NOTHING, selectionOf } from '../graph/graph.ts'
import { fitSoon, patched } from './shapes.ts'

const FULL = `A diagram can have ${DIAGRAM_LIMITS.pages + 1} pages.`

export function addPage(session: DiagramSession): void {
  const added = addDiagramPage(session.state.body)
  if (!added) {
    session.tell(FULL)
    return
  }
  session.updateBody(() => added.body, undefined, { page: added.page, selection: NOTHING, editing: null })
  fitSoon(session)
}

export function duplicatePage(session: DiagramSession, index: number): void {
  const page = diagramPageAt(session.state.body, index)
  if (!page) return
  const { nodes, edges, layers, viewport, name } = page
  const content = { nodes, edges, ...(layers && { layers }), ...(viewport && { viewport }) }
  const added = addDiagramPage(session.state.body, `${name} copy`, undefined, content)
  if (!added) {
    session.tell(FULL)
    return
  }
  session.updateBody(() => added.body, undefined, { page: added.page, selection: NOTHING, editing: null })
}

export function renamePage(session: DiagramSession, index: number, text: string, run?: string): void {
  // Cells and lines of other programs bring tabs and breaks along.
  const name = text.replace(/\s+/g, ' ').trim().slice(0, DIAGRAM_LIMITS.name)
  if (!name || name === diagramPageAt(session.state.body, index)?.name) return
  session.updateBody((body) => withPageName(body, index, name), run)
}

export const withPageName = (body: MapBody, index: number, name: string): MapBody =>
  index === 0
    ? { ...body, pageName: name }
    : { ...body, pages: (body.pages ?? []).map((page, at): MapPage => (at === index - 1 ? { ...page, name } : page)) }

export function movePage(session: DiagramSession, from: number, to: number): void {
  const { page } = session.state
  session.updateBody((body) => moveDiagramPage(body, from, to), undefined, page === from ? { page: to } : {})
}

export function deletePage(session: DiagramSession, index: number): void {
  const last = diagramPageList(session.state.body).length - 2
  if (last < 0) return
  const page = Math.min(session.state.page > index ? session.state.page - 1 : session.state.page, last)
  session.updateBody((body) => removeDiagramPage(body, index), undefined, { page, selection: NOTHING, editing: null })
}

type Patch<Item> = { [Field in keyof Item]?: Item[Field] | undefined }

export function setSettings(session: DiagramSession, patch: Patch<MapSettings>, key?: string): void {
  const change = (body: MapBody) => {
    const settings = patched(body.settings ?? {}, patch)
    return patched(body, { settings: Object.keys(settings).length ? settings : undefined })
  }
  if (session.readOnly) session.showOnly(change)
  else session.updateBody(change, key)
}

/** Takes away the colours that were set by hand, on every page. */
export function applyThemeToAll(session: DiagramSession, theme: string | undefined): void {
  const nodeOf = (node: MapNode): MapNode => {
    if (!node.style) return node
    const style = patched(node.style, { fill: undefined, stroke: undefined, textColor: undefined, fillOpacity: undefined })
    return patched(node, { style: Object.keys(style).length ? style : undefined })
  }
  const edgeOf = (edge: MapEdge): MapEdge => patched(edge, { stroke: undefined, textColor: undefined })
  session.updateBody((body) =>
    normalizeBody({
      ...body,
      nodes: body.nodes.map(nodeOf),
      edges: body.edges.map(edgeOf),
      pages: body.pages?.map((page) => ({ ...page, nodes: page.nodes.map(nodeOf), edges: page.edges.map(edgeOf) })),
      settings: { ...body.settings, theme, background: undefined },
    }),
  )
}

const BASE: MapLayer = { id: BASE_LAYER_ID, name: 'Base', visible: true, locked: false }
export const layersOf = (session: DiagramSession): readonly MapLayer[] => (session.page.layers?.length ? session.page.layers : [BASE])

export function addLayer(session: DiagramSession): void {
  // What lies on the base could otherwise not be hidden, locked or chosen any more.
  const before = session.page.layers?.length ? session.page.layers : [BASE]
  if (before.length >= DIAGRAM_LIMITS.layers) {
    session.tell(`A page can have ${DIAGRAM_LIMITS.layers} layers.`)
    return
  }
  const id = newDiagramId('layer', new Set(before.map((layer) => layer.id)))
  const layer = { id, name: `Layer ${before.length + 1}`, visible: true, locked: false }
  session.update((graph) => ({ ...graph, layers: [...before, layer] }))
}
/** What a change hides is selected no longer: nobody would see what is done to it. */
function updateLayers(session: DiagramSession, change: (graph: DiagramGraph) => DiagramGraph, run?: string): void {
  const after = change(session.page)
  const shown = shownGraph(after, after.layers)
  const { nodes, edges } = session.state.selection
  const idsOf = (items: readonly (MapNode | MapEdge)[], chosen: ReadonlySet<string>) =>
    items.map(({ id }) => id).filter((id) => chosen.has(id))
  session.update(() => after, run, { selection: selectionOf(idsOf(shown.nodes, nodes), idsOf(shown.edges, edges)) })
}
export function updateLayer(session: DiagramSession, id: string, patch: Partial<MapLayer>, run?: string): void {
  const { layers } = session.page
  if (!layers?.length) return
  const changed = layers.map((layer) => (layer.id === id ? { ...layer, ...patch } : layer))
  updateLayers(session, (graph) => ({ ...graph, layers: changed }), run)
}
export function deleteLayer(session: DiagramSession, id: string): void {
  const toBase = <Item extends MapNode | MapEdge>(item: Item): Item =>
    item.layerId === id ? patched(item, { layerId: undefined } as object) : item
  session.update((graph) => ({
    ...graph,
    nodes: graph.nodes.map(toBase),
    edges: graph.edges.map(toBase),
    layers: (graph.layers ?? []).filter((layer) => layer.id !== id),
  }))
}
/** Without a layer, to the base. */
export function moveSelectionToLayer(session: DiagramSession, layerId?: string): void {
  const { nodes, edges } = session.state.selection
  const to =
    (ids: ReadonlySet<string>) =>
    <Item extends MapNode | MapEdge>(item: Item): Item =>
      ids.has(item.id) && item.layerId !== layerId ? patched(item, { layerId } as object) : item
  updateLayers(session, (graph) => ({ ...graph, nodes: graph.nodes.map(to(nodes)), edges: graph.edges.map(to(edges)) }))
}
