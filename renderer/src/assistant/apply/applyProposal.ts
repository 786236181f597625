// The only road by which a proposal of the assistant changes the workspace.
import { isActionKind } from '../../../../shared/assistant/kinds.ts'
import type { ChatActionKind, ChatProposal } from '../../../../shared/assistant/types.ts'
import { arrangeHandlers } from './arrange.ts'
import { documentHandlers } from './documents.ts'
import { placeHandlers } from './places.ts'
import { tableHandlers } from './tables.ts'
import {
  type DependencyResult,
  type Handler,
  type Handlers,
  type ProposalApplyContext,
  type ProposalApplyResult,
  refused,
} from './types.ts'
import { widgetFileHandlers } from './widgetFiles.ts'
import { widgetHandlers } from './widgets.ts'
import { workHandlers } from './work.ts'

const HANDLERS: Handlers<ChatActionKind> = {
  ...widgetHandlers,
  ...arrangeHandlers,
  ...tableHandlers,
  ...documentHandlers,
  ...widgetFileHandlers,
  ...workHandlers,
  ...placeHandlers,
}

/** May reject when the core refuses a change: the caller tells the reason. */
export async function applyProposal(proposal: ChatProposal, context: ProposalApplyContext): Promise<ProposalApplyResult> {
  if (!isActionKind(proposal.kind)) return refused('Unknown action kind.')
  // The record pairs each kind with the handler of its own proposal.
  const handler = HANDLERS[proposal.kind] as Handler<ChatActionKind>
  return handler(proposal, context)
}

interface Dependency {
  ref: string
  by: readonly ChatActionKind[]
  missing: string
}
function dependencyOf(proposal: ChatProposal): Dependency | null {
  switch (proposal.kind) {
    case 'add-table-row': {
      const missing = 'Row references a table that was never proposed alongside it — try regenerating the request.'
      return { ref: proposal.tableId, by: ['create-table'], missing }
    }
    case 'set-cell':
      return { ref: proposal.tableId, by: ['create-table'], missing: 'Cell references a table that was never proposed alongside it.' }
    case 'edit-document': {
      const missing = 'Edit references a document that was never proposed alongside it — try regenerating.'
      return { ref: proposal.documentId, by: ['create-document', 'generate-document'], missing }
    }
    case 'schedule-event': {
      const missing = 'Event references a desk that was never proposed alongside it.'
      return proposal.taskId ? { ref: proposal.taskId, by: ['create-task'], missing } : null
    }
    default:
      return null
  }
}

/** Makes first what the proposal refers to. Run it before `applyProposal`, with all proposals of the same reply. */
export async function applyProposalDependencies(
  proposal: ChatProposal,
  batch: readonly ChatProposal[],
  context: ProposalApplyContext,
): Promise<DependencyResult> {
  const needed = dependencyOf(proposal)
  const id = needed?.ref.startsWith('$') ? needed.ref.slice(1) : null
  if (!needed || !id || context.resolvedIds.has(id)) return { ok: true, appliedParents: [] }
  const parent = batch.find((one) => one.id === id && needed.by.includes(one.kind))
  if (!parent) return { ok: false, message: needed.missing }
  const { ok, message } = await applyProposal(parent, context)
  if (!ok) return { ok: false, message: `Couldn't auto-create the dependency first: ${message}` }
  return { ok: true, appliedParents: [{ proposal: parent, message }] }
}
