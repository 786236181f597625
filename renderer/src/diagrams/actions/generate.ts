// A diagram that the assistant makes from a description.
import type { ResearchOptions } from '../../../../shared/ai/research.ts'
import { normalizeBody } from '../../../../shared/diagrams/body.ts'
import { layoutDiagram } from '../../../../shared/diagrams/layout/layoutDiagram.ts'
import { api } from '../../lib/api/index.ts'
import type { DiagramSession } from '../editor/session.ts'
import { insertGraph } from './shapes.ts'

const FAILED = 'Could not generate a diagram.'
const BESIDE = 'The page has changed meanwhile, so the new diagram stands beside what is there.'

/** A sentence when there is none. Nothing is drawn once it was stopped. */
export async function aiGenerate(
  session: DiagramSession,
  prompt: string,
  mode: 'add' | 'replace',
  stopped?: AbortSignal,
  sources?: ResearchOptions,
): Promise<string | undefined> {
  const onPage = session.notePage()
  const { nodes: before, edges: lines } = session.page
  const answer = await api.documents.generate({ docType: 'map', prompt, ...sources })
  if (stopped?.aborted) return undefined
  if (!answer.ok) return answer.error || FAILED
  const { nodes, edges } = normalizeBody(answer.body)
  // An empty answer must not take the place of a page.
  if (!nodes.length) return FAILED
  if (!onPage()) return 'The page this was made for is not there any more.'
  const { page, state } = session
  const isSame = page.nodes === before && page.edges === lines && !state.editing
  insertGraph(session, { nodes: layoutDiagram(nodes, edges, { algorithm: 'layered', direction: 'TB' }), edges }, isSame ? mode : 'add')
  if (mode === 'replace' && !isSame) session.tell(BESIDE)
  return undefined
}
