// Whatever arrives in a diagram from elsewhere, as shapes: in the middle of what is seen, or around the point where it was dropped.
import { normalizeBody } from '../../../../shared/diagrams/body.ts'
import type { MapGraph, MapNode, MapPoint } from '../../../../shared/diagrams/types.ts'
import { parseFileDragPayload } from '../../../../shared/interchange/fileDrag.ts'
import { toWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { pictureInside } from '../../lib/pastePayload/drawMarkup.ts'
import { type InsertTarget, insertOffer } from '../../lib/pastePayload/insertOffer.ts'
import { addWidget } from '../data/addWidget.ts'
import type { DiagramSession } from '../editor/session.ts'
import { boundsOfNodes } from '../graph/graph.ts'
import { fitPicture } from './files.ts'
import { insertionCorner, pasteSubset } from './shapes.ts'

const STEP = 24
const MOST_STEPS = 20

/** On the grid, and aside from shapes that stand there exactly. */
export function placeGraph(session: DiagramSession, graph: MapGraph, middle?: MapPoint): void {
  const { x, y, w, h } = boundsOfNodes(graph.nodes)
  const { gridSize = 16, snap } = session.settings
  const step = snap === false ? 1 : Math.max(1, gridSize)
  const onGrid = (value: number) => Math.round(value / step) * step
  const corner = middle ? { x: onGrid(middle.x - w / 2), y: onGrid(middle.y - h / 2) } : insertionCorner(session, { w, h })
  const by = { x: corner.x - x, y: corner.y - y }
  const taken = new Set(session.page.nodes.map((node) => `${Math.round(node.x)} ${Math.round(node.y)}`))
  const isTaken = () => graph.nodes.some((node) => taken.has(`${Math.round(node.x + by.x)} ${Math.round(node.y + by.y)}`))
  for (let count = 0; count < MOST_STEPS && isTaken(); count++) {
    by.x += STEP
    by.y += STEP
  }
  pasteSubset(session, graph, by)
}

/** A picture alone is no larger than what is seen of the page. */
function fitToView({ camera }: DiagramSession, nodes: readonly MapNode[]): readonly MapNode[] {
  const [only] = nodes
  if (nodes.length !== 1 || !only?.image || !only.width || !only.height) return nodes
  const { w, h } = camera.seen
  const by = Math.min((0.8 * w) / only.width, (0.8 * h) / only.height)
  return by > 0 && by < 1 ? [{ ...only, width: Math.round(only.width * by), height: Math.round(only.height * by) }] : nodes
}

export function diagramTarget(session: DiagramSession, at?: MapPoint): InsertTarget<'diagram'> {
  const onPage = session.notePage()
  return {
    kind: 'diagram',
    async insert(body) {
      const { nodes, edges } = normalizeBody({ nodes: body.nodes, edges: body.edges })
      // A diagram holds its pictures itself, so they have to be small.
      const held = await Promise.all(
        nodes.map(async (node) => {
          const own = node.image && (await pictureInside(node.image))
          const image = own && (await fitPicture(own))
          return image ? { ...node, image } : node
        }),
      )
      if (!held.length || session.readOnly) return false
      if (!onPage()) return { declined: 'Another page is open by now. Please paste again.' }
      placeGraph(session, { nodes: [...fitToView(session, held)], edges }, at)
      return true
    },
  }
}

const DROP_STEP = 24

/** Entries of Files: widgets live, everything else as what a diagram can make of it. */
export async function dropEntries(
  session: DiagramSession,
  text: string,
  { at, alt, ownDocumentId }: { at: MapPoint; alt: boolean; ownDocumentId: string },
): Promise<void> {
  const read = parseFileDragPayload(text)
  if (!read.ok) return session.tell(read.reason)
  const live = alt ? [] : read.payload.refs.filter((ref) => ref.docType === 'widget' && ref.docId)
  // Each a little further, so that none lies under another.
  let count = 0
  const next = () => {
    const away = DROP_STEP * count++
    return { x: at.x + away, y: at.y + away }
  }
  for (const { docId = '' } of live) await addWidget(session, toWidgetFileRef(docId), next())
  const others = read.payload.refs.filter((ref) => !live.includes(ref))
  if (!others.length) return
  const { applyDroppedItems } = await import('../../files/index.ts')
  await applyDroppedItems(others, { ownDocumentId, readOnly: session.readOnly, alt }, (forms) =>
    insertOffer({ forms }, { ...diagramTarget(session, next()), verb: 'drop' }),
  )
}
