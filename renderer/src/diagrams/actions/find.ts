// Looking for text in a page, and putting another in its place.
import type { MapNode } from '../../../../shared/diagrams/types.ts'
import { asRead } from '../data/asRead.ts'
import type { DiagramSession } from '../editor/session.ts'

export interface FoundText {
  id: string
  kind: 'node' | 'edge'
  text: string
}

/** The query taken literally; lower case would change the length of some words. */
const patternOf = (query: string, caseSensitive: boolean) =>
  new RegExp(query.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), caseSensitive ? 'gu' : 'giu')

export function findText(session: DiagramSession, query: string, { caseSensitive = false } = {}): FoundText[] {
  if (!query) return []
  const pattern = patternOf(query, caseSensitive)
  const has = (text: string | undefined) => text !== undefined && text.search(pattern) >= 0
  const inNode = (node: MapNode) =>
    has(node.label) || has(node.description) || Object.values(node.data ?? {}).some(has) || (node.cells ?? []).some((row) => row.some(has))
  const { edges } = session.page
  // As they are read: shapes from a table show its words of today.
  const nodes = asRead(session, session.page.nodes)
  return [
    ...nodes.filter(inNode).map(({ id, label }): FoundText => ({ id, kind: 'node', text: label })),
    ...edges.filter(({ label }) => has(label)).map(({ id, label = '' }): FoundText => ({ id, kind: 'edge', text: label })),
  ]
}

export function replaceAll(session: DiagramSession, query: string, replacement: string, { caseSensitive = false } = {}): number {
  if (!query) return 0
  const pattern = patternOf(query, caseSensitive)
  let count = 0
  const replaced = (text: string) =>
    text.replace(pattern, () => {
      count += 1
      return replacement
    })
  session.update((graph) => {
    const nodes = graph.nodes.map((node) => {
      const before = count
      const label = replaced(node.label)
      const cells = node.cells?.map((row) => row.map(replaced))
      return count === before ? node : { ...node, label, ...(cells && { cells }) }
    })
    const edges = graph.edges.map((edge) => {
      const before = count
      const label = replaced(edge.label ?? '')
      return count === before ? edge : { ...edge, label }
    })
    return count ? { ...graph, nodes, edges } : graph
  })
  return count
}
