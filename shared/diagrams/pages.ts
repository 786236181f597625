// The first page of a diagram lies in the body itself, all others in `pages`.
// Everything that numbers, adds, moves or fills pages does it here. Page 0 is
// the body; no body is changed in place.
import { newId } from '../newId.ts'
import { clean } from './body.ts'
import { getShape } from './registry.ts'
import {
  DEFAULT_NODE_COLOR,
  DIAGRAM_LIMITS,
  type MapBody,
  type MapGraph,
  type MapLayer,
  type MapNode,
  type MapPage,
  type MapViewport,
} from './types.ts'

export interface DiagramPageContent extends MapGraph {
  layers?: MapLayer[]
  viewport?: MapViewport
}

/** No stored page has the empty id. */
const FIRST_PAGE_ID = ''

const firstPage = (body: MapBody): MapPage =>
  clean<MapPage>({
    id: FIRST_PAGE_ID,
    name: body.pageName || 'Page 1',
    nodes: body.nodes,
    edges: body.edges,
    layers: body.layers,
    viewport: body.viewport,
  })

const filled = <T>(items: T[] | undefined): T[] | undefined => (items?.length ? items : undefined)

/** All pages in order, the first one with the empty id. */
export const diagramPageList = (body: MapBody): MapPage[] => [firstPage(body), ...(body.pages ?? [])]

export const diagramPageAt = (body: MapBody, page: number): MapPage | undefined => (page === 0 ? firstPage(body) : body.pages?.[page - 1])

/** The number of the page with that id, or -1. */
export const diagramPageIndex = (body: MapBody, id: string): number =>
  id === FIRST_PAGE_ID ? 0 : (body.pages ?? []).findIndex((page) => page.id === id) + 1 || -1

/** The body as if that page were the only one: what exports, prints and copies a single page reads. */
export function diagramPageBody(body: MapBody, page: number): MapBody {
  const { nodes, edges, layers, viewport, name } = diagramPageAt(body, page) ?? firstPage(body)
  return clean<MapBody>({ version: 1, nodes, edges, viewport: viewport ?? body.viewport, layers, pageName: name, settings: body.settings })
}

export function replaceDiagramPage(body: MapBody, page: number, content: DiagramPageContent): MapBody {
  const write = <T extends DiagramPageContent>(old: T): T =>
    clean<T>({
      ...old,
      nodes: content.nodes,
      edges: content.edges,
      layers: filled(content.layers),
      viewport: content.viewport ?? old.viewport,
    })
  if (page === 0) return write(body)
  if (!body.pages?.[page - 1]) return body
  return { ...body, pages: body.pages.map((old, i) => (i === page - 1 ? write(old) : old)) }
}

/** Nothing when the diagram already has all the pages that one may have. */
export function addDiagramPage(
  body: MapBody,
  name?: string,
  id?: string,
  content: DiagramPageContent = { nodes: [], edges: [] },
): { body: MapBody; page: number } | undefined {
  const pages = body.pages ?? []
  if (pages.length >= DIAGRAM_LIMITS.pages) return undefined
  const taken = new Set(pages.map((old) => old.id))
  const page: MapPage = clean<MapPage>({
    id: id && !taken.has(id) ? id : newDiagramId('page', taken),
    name: name || `Page ${pages.length + 2}`,
    nodes: content.nodes,
    edges: content.edges,
    layers: filled(content.layers),
    viewport: content.viewport,
  })
  return { body: { ...body, pages: [...pages, page] }, page: pages.length + 1 }
}

function fromPages(body: MapBody, [first, ...rest]: MapPage[]): MapBody {
  if (!first) return body
  return clean<MapBody>({
    ...body,
    nodes: first.nodes,
    edges: first.edges,
    pageName: first.name,
    layers: filled(first.layers),
    viewport: first.viewport ?? body.viewport,
    pages: filled(rest),
  })
}

/** The only page of a diagram cannot be removed. */
export function removeDiagramPage(body: MapBody, page: number): MapBody {
  const { pages } = body
  if (!pages?.length) return body
  if (page <= 0) return fromPages(body, pages)
  if (!pages[page - 1]) return body
  return clean<MapBody>({ ...body, pages: filled(pages.filter((_, i) => i !== page - 1)) })
}

export function moveDiagramPage(body: MapBody, from: number, to: number, now = Date.now()): MapBody {
  const pages = diagramPageList(body)
  const moved = pages[from]
  if (!moved || !pages[to] || from === to) return body
  pages.splice(from, 1)
  pages.splice(to, 0, moved)
  const taken = new Set(pages.map((page) => page.id))
  let id = `page-${now.toString(36)}`
  while (taken.has(id)) id += '-'
  return fromPages(
    body,
    pages.map((page) => (page.id === FIRST_PAGE_ID ? { ...page, id } : page)),
  )
}

/** An id that is not among the taken ones. */
export function newDiagramId(prefix: string, taken?: { has(id: string): boolean }): string {
  for (;;) {
    const id = `${prefix}-${newId().slice(-12)}`
    if (!taken?.has(id)) return id
  }
}

/** A new shape with its own label and colour, then the given fields; x and y are its top left corner. */
export function createDiagramShape(shape: string, x: number, y: number, fields: Partial<MapNode> = {}, id = newDiagramId('n')): MapNode {
  const definition = getShape(shape)
  return {
    id,
    x,
    y,
    label: definition.defaultLabel ?? '',
    shape: definition.id,
    color: definition.color ?? DEFAULT_NODE_COLOR,
    ...fields,
  }
}
