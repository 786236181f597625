// Shapes as they are read on the canvas: what comes from a table has its words of today.
import type { MapNode } from '../../../../shared/diagrams/types.ts'
import type { DiagramSession } from '../editor/session.ts'
import { wholeLabel } from './tableText.ts'

export function asRead({ view }: DiagramSession, nodes: readonly MapNode[]): MapNode[] {
  const shownAs = view?.shownAs ?? ((node: MapNode) => node)
  return nodes.map((node) => ({ ...node, label: wholeLabel(shownAs(node)) }))
}
