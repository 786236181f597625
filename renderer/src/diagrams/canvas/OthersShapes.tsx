// The shapes of this page that the others have selected.
import { nodeBox } from '../../../../shared/diagrams/boxes.ts'
import { diagramPageAt } from '../../../../shared/diagrams/pages.ts'
import { OtherMark } from '../../editorKit/index.ts'
import { useLiveMarks } from '../../lib/documents/liveEditing.ts'
import { pageOf, useDiagram, useDiagramSession } from '../editor/session.ts'

export function OthersShapes() {
  const session = useDiagramSession()
  const others = useLiveMarks(session.people)
  const nodes = useDiagram((state) => pageOf(state).nodes)
  const pageId = useDiagram(({ body, page }) => diagramPageAt(body, page)?.id)
  return others.flatMap((person) => {
    if (!person.place || person.place.page !== pageId) return []
    const { items } = person.place
    return nodes
      .filter(({ id }) => items.includes(id))
      .map((node) => <OtherMark key={`${person.id} ${node.id}`} person={person} box={nodeBox(node)} />)
  })
}
