import type { agents } from '../../bridge/families/agents.ts'
import { createAgent, invokeAgent, recordAgentOutcome, revealAgentsFolder, statsForSlug, undoLastApply } from '../ai/agentFiles/index.ts'
import { describeWidgetForAgent, designAgentProfile, runAgentWidget, stopAgentWidget } from '../ai/agents/index.ts'
import { getWidget } from '../db/widgets.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof agents> = {
  run: (agentId, deskId, instruction, live, persona, browser, unattended) =>
    runAgentWidget({ agentId, deskId, instruction, live, persona, browser, unattended }),
  stop: stopAgentWidget,
  designProfile: designAgentProfile,
  async previewInput(widgetId) {
    const widget = getWidget(widgetId)
    if (!widget) return { kind: '', content: '' }
    const { kind, content } = await describeWidgetForAgent(widget)
    return { kind, content }
  },
  create: createAgent,
  invoke(request) {
    if (!request) return { ok: false, error: 'There is no agent to run.', reason: 'agent_unreadable' }
    return invokeAgent(request)
  },
  recordOutcome(outcome) {
    recordAgentOutcome(outcome)
    return { ok: true }
  },
  statsForSlug,
  undoLast: (proposalId) => undoLastApply(proposalId),
  revealInFinder: revealAgentsFolder,
}
