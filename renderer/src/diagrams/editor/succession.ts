// When a newer version of the diagram was stored elsewhere, a new editor takes the place of the one on the screen, in the same moment.
// It goes on where that one stood; only what could be undone belongs to the older version.
import { diagramPageIndex } from '../../../../shared/diagrams/pages.ts'
import type { DiagramPlace, DiagramSession } from './session.ts'

/** The page on which each diagram was left: who comes back goes on there. */
const pages = new Map<string, string>()

const left = new Map<string, DiagramPlace>()

export function leavePlace(documentId: string, session: DiagramSession): void {
  const place = session.place
  left.set(documentId, place)
  pages.set(documentId, place.pageId)
  // Nobody comes: the diagram was closed.
  setTimeout(() => left.get(documentId) === place && left.delete(documentId))
}

/** False when the diagram is opened anew. */
export function takePlace(documentId: string, session: DiagramSession): boolean {
  const place = left.get(documentId)
  if (!place) {
    session.gotoPage(Math.max(0, diagramPageIndex(session.state.body, pages.get(documentId) ?? '')))
    return false
  }
  left.delete(documentId)
  session.resume(place)
  return true
}
