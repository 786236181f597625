import type { agents } from '../../bridge/families/agents.ts'
import { describeWidgetForAgent, designAgentProfile, runAgentWidget, stopAgentWidget } from '../ai/agents/index.ts'
import { getWidget } from '../db/widgets.ts'
import { recordAiCall } from '../upkeep/usage.ts'
import type { Handlers } from './handlers.ts'

type Built = 'run' | 'stop' | 'designProfile' | 'previewInput'

export const handlers: Pick<Handlers<typeof agents>, Built> = {
  run(agentId, deskId, instruction, live, persona, browser, unattended) {
    recordAiCall()
    return runAgentWidget({ agentId, deskId, instruction, live, persona, browser, unattended })
  },
  stop: stopAgentWidget,
  designProfile(description) {
    recordAiCall()
    return designAgentProfile(description)
  },
  async previewInput(widgetId) {
    const widget = getWidget(widgetId)
    if (!widget) return { kind: '', content: '' }
    const { kind, content } = await describeWidgetForAgent(widget)
    return { kind, content }
  },
}
