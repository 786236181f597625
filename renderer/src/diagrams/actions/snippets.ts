// Shapes that are kept to be used again.
import { diagramAtCorner } from '../../../../shared/snippets/corner.ts'
import { nameFromText } from '../../../../shared/snippets/summary.ts'
import { openSaveSnippet } from '../../snippets/index.ts'
import type { DiagramSession } from '../editor/session.ts'
import { selectionSubset } from '../graph/graph.ts'

export function saveSnippet(session: DiagramSession): void {
  const { nodes, edges } = selectionSubset(session.page, session.state.selection)
  openSaveSnippet({
    body: { kind: 'diagram', ...diagramAtCorner({ nodes, edges }) },
    suggestedName: nameFromText(nodes.map(({ label }) => label).join('\n')),
    onClosed: () => session.focus(),
  })
}
