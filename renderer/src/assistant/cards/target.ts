// What an applied proposal has made or changed, and the way there.
import type { ChatProposal, ProposalTarget } from '../../../../shared/assistant/types.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { resolveRef } from '../apply/types.ts'

export function resolveProposalTarget(proposal: ChatProposal, resolvedIds: Map<string, string>): ProposalTarget | null {
  const created = resolvedIds.get(proposal.id)
  const target = (kind: ProposalTarget['kind'], id: string | null | undefined, label: string): ProposalTarget | null =>
    id ? { kind, id, label } : null
  switch (proposal.kind) {
    case 'create-task':
      return target('task', created, proposal.title)
    case 'create-document':
    case 'create-widget-file':
      return target('document', created, proposal.title)
    case 'update-widget-file':
      return target('document', resolveRef(proposal.fileId, { resolvedIds }), proposal.label)
    case 'create-widget':
    case 'create-page':
    case 'create-agent':
      return target('widget', created, proposal.title ?? '')
    case 'create-section':
      return target('widget', created, proposal.name)
    case 'update-widget':
    case 'focus-widget':
    case 'drill-in-widget':
      return target('widget', proposal.widgetId, proposal.label)
    case 'toggle-todo-item':
      return target('widget', proposal.widgetId, proposal.widgetLabel)
    case 'edit-document':
      return target('document', resolveRef(proposal.documentId, { resolvedIds }), proposal.label)
    case 'update-task':
      return target('task', proposal.taskId && resolveRef(proposal.taskId, { resolvedIds }), proposal.label)
    default:
      return null
  }
}

export async function jumpToProposalTarget({ kind, id }: ProposalTarget): Promise<void> {
  if (kind === 'widget') {
    const { widgets, bringToFront, setActive, focusOn } = useWidgetStore.getState()
    if (!widgets.some((widget) => widget.id === id)) return
    await bringToFront(id)
    setActive(id)
    focusOn(id)
  } else if (kind === 'task') {
    const { nodes, setActive } = useNodeStore.getState()
    if (!nodes.some((node) => node.id === id)) return
    setActive(id)
    useViewStore.getState().goTask(id)
  } else {
    await useDocumentsStore
      .getState()
      .open(id)
      .catch(() => {})
    useViewStore.getState().goDocument(id)
  }
}
