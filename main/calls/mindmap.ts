import type { mindmap } from '../../bridge/families/mindmap.ts'
import { listAgents, suggestAgentsForNode } from '../ai/agentFiles/index.ts'
import { expandMindMapNode } from '../ai/features/expandIdea.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof mindmap> = {
  expand: expandMindMapNode,
  listAgents,
  suggestAgents: suggestAgentsForNode,
}
