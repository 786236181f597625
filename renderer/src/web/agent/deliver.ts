// Puts what a run has found onto a desk: a table of the records, and a note with the answer.
import type { AgentFindings } from '../../../../shared/browserAgent/findings.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { View } from '../../lib/view/views.ts'

export interface RunDelivery {
  state: 'idle' | 'planning' | 'done' | 'error'
  message: string
  destination: { label: string; icon: string; view: View; widgetId?: string } | null
}

/** To the very widget: the desk may be open already, and the widget out of sight. */
export async function openDelivery({ view, widgetId }: NonNullable<RunDelivery['destination']>): Promise<void> {
  await useViewStore.getState().go(view)
  if (widgetId) useWidgetStore.getState().focusOn(widgetId)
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
    const found = placed ? destinationOf(proposals, resolvedIds, { activeTaskId: deskId, deskTitle }) : null
    const made = new Set(resolvedIds.values())
    // A table is made under its own id, and its widget holds that.
    const widgetId = useWidgetStore.getState().widgets.find(({ id, content }) => made.has(id) || made.has(content))?.id
    const destination = found && { ...found, widgetId }
    if (destination) {
      const action = { label: 'Open', run: () => openDelivery(destination) }
      showNotice({ text: `Results placed on ${destination.label}`, icon: destination.icon, action }, NOTICE_MS)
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
