// Puts what a run has found onto a desk: a table of the records, and a note with the answer.
import type { AgentFindings } from '../../../../shared/browserAgent/findings.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { View } from '../../lib/view/views.ts'

export interface RunDelivery {
  state: 'idle' | 'planning' | 'done' | 'error'
  message: string
  destination: { label: string; icon: string; view: View } | null
}

const NOTICE_MS = 8000

export async function deliverFindings(findings: AgentFindings, task: string, deskId: string, tell: (delivery: RunDelivery) => void) {
  tell({ state: 'planning', message: 'Working out where this belongs…', destination: null })
  try {
    // Late: the assistant brings much along.
    const { applyProposal, deliveryMessage, describePlacement, destinationOf, planFindingsProposals } = await import(
      '../../assistant/index.ts'
    )
    const proposals = planFindingsProposals(findings, task, deskId)
    if (!proposals.length) return tell({ state: 'error', message: 'The run did not find anything to place.', destination: null })
    const resolvedIds = new Map<string, string>()
    const failures: string[] = []
    const { beginBatch, endBatch } = useUndoStore.getState()
    // A hundred rows would push everything else out of the history.
    beginBatch()
    try {
      for (const proposal of proposals) {
        const { ok, message } = await applyProposal(proposal, { activeTaskId: deskId, resolvedIds })
        if (!ok) failures.push(message)
      }
    } finally {
      endBatch('Browsing results')
    }
    const deskTitle = (id: string) => useNodeStore.getState().nodes.find((node) => node.id === id)?.title ?? null
    const placed = proposals.length - failures.length
    const destination = placed ? destinationOf(proposals, resolvedIds, { activeTaskId: deskId, deskTitle }) : null
    if (destination) {
      const { label, icon, view } = destination
      const action = { label: 'Open', run: () => useViewStore.getState().go(view) }
      showNotice({ text: `Results placed on ${label}`, icon, action }, NOTICE_MS)
    }
    const message = failures.length
      ? `${placed} of ${proposals.length} placed. ${failures[0]}`
      : deliveryMessage(describePlacement(findings), destination)
    tell({ state: placed ? 'done' : 'error', message, destination })
  } catch (fault) {
    const message = (fault instanceof Error && fault.message) || 'The results could not be placed.'
    tell({ state: 'error', message, destination: null })
  }
}
