import type { mindmap } from '../../bridge/families/mindmap.ts'
import { listAgents, suggestAgentsForNode } from '../ai/agentFiles/index.ts'
import { expandMindMapNode } from '../ai/features/expandIdea.ts'
import { recordAiCall } from '../upkeep/usage.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof mindmap> = {
  expand(request) {
    recordAiCall()
    return expandMindMapNode(request)
  },
  listAgents,
  suggestAgents(request) {
    recordAiCall()
    return suggestAgentsForNode(request)
  },
}
