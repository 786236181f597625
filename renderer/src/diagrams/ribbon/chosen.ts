// What is selected, as the controls of the bar show it: of several things the value that all of them have.

import { getTheme } from '../../../../shared/diagrams/themes.ts'
import type { MapEdge, MapNode } from '../../../../shared/diagrams/types.ts'
import { pageOf, useDiagramAtRest } from '../editor/session.ts'

export interface Chosen {
  nodes: readonly MapNode[]
  edges: readonly MapEdge[]
  themeId: string | undefined
  palette: readonly string[]
}

/** Undefined when they differ, or when there is nothing. */
export function commonValue<Item, Value>(items: readonly Item[], read: (item: Item) => Value): Value | undefined {
  const [first, ...rest] = items
  if (first === undefined) return undefined
  const value = read(first)
  return rest.every((item) => read(item) === value) ? value : undefined
}

export function useChosen(): Chosen {
  const graph = useDiagramAtRest(pageOf)
  const selection = useDiagramAtRest((state) => state.selection)
  const themeId = useDiagramAtRest(({ body }) => body.settings?.theme)
  return {
    nodes: selection.nodes.size ? graph.nodes.filter(({ id }) => selection.nodes.has(id)) : [],
    edges: selection.edges.size ? graph.edges.filter(({ id }) => selection.edges.has(id)) : [],
    themeId,
    palette: getTheme(themeId).palette,
  }
}
