// Where a batch of applied proposals has landed, and the sentence that says so.
import type { ChatActionKind, ChatProposal } from '../../../../shared/assistant/types.ts'
import type { View } from '../../lib/view/views.ts'

export interface DeliveryDestination {
  label: string
  icon: string
  view: View
}
const ON_DESK: ReadonlySet<ChatActionKind> = new Set([
  'create-widget',
  'create-table',
  'create-page',
  'create-todo-list',
  'create-agent',
  'create-section',
  'create-field',
])

export function destinationOf(
  proposals: readonly ChatProposal[],
  createdIds: ReadonlyMap<string, string>,
  { activeTaskId, deskTitle }: { activeTaskId: string | null; deskTitle: (deskId: string) => string | null | undefined },
): DeliveryDestination | null {
  for (const proposal of proposals) {
    const documentId = createdIds.get(proposal.id)
    if (!documentId || (proposal.kind !== 'create-document' && proposal.kind !== 'create-widget-file')) continue
    const [noun, icon] = proposal.kind === 'create-document' ? ['the document', 'description'] : ['the work widget', 'widgets']
    return { label: proposal.title || noun, icon, view: { kind: 'document', documentId } }
  }
  for (const proposal of proposals) {
    const taskId = proposal.kind === 'create-task' && createdIds.get(proposal.id)
    if (taskId) return { label: proposal.title || 'the new desk', icon: 'desk', view: { kind: 'task', taskId } }
  }
  for (const proposal of proposals) {
    if (!ON_DESK.has(proposal.kind)) continue
    const taskId = ('deskId' in proposal && proposal.deskId) || activeTaskId
    if (taskId) return { label: deskTitle(taskId) || 'the desk', icon: 'desk', view: { kind: 'task', taskId } }
  }
  for (const proposal of proposals) {
    const entryId = proposal.kind === 'create-knowledge-entry' && createdIds.get(proposal.id)
    if (entryId) return { label: proposal.title || 'the entry', icon: 'psychology', view: { kind: 'knowledge', entryId } }
  }
  return null
}

export function deliveryMessage(message: string, destination: Pick<DeliveryDestination, 'label'> | null): string {
  const said = message.trim()
  if (!destination || said.toLowerCase().includes(destination.label.toLowerCase())) return said
  const rest = said.replace(/\s*\.\s*$/, '')
  return rest ? `${rest} — on ${destination.label}.` : `Placed on ${destination.label}.`
}
