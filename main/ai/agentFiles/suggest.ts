// Picks the agents that fit an idea of a mind map best.
import type { AgentSuggestionAnswer, AgentSuggestionRequest } from '../../../bridge/families/mindmap.ts'
import { MODEL_HAIKU } from '../../../shared/ai/models.ts'
import { cutText } from '../../../shared/cutText.ts'
import { isObject } from '../../../shared/records/common.ts'
import { askModel } from '../features/askModel.ts'
import { readJsonArray } from '../features/expandIdea.ts'
import { failedCall, NO_KEY } from './failures.ts'

const SYSTEM = `You match one node of a mind map to the 1-3 most relevant agents of a workspace's inventory. Return ONLY a JSON array, sorted by best fit, of objects {"slug": an exact slug from the list, "rationale": one sentence on why it fits}.

Rules:
- "slug" must exactly match a listed slug. Do not invent.
- At most 3.
- When no agent fits well, return []: that tells the user to propose a new agent.
- Match on capability, not topic: a node about building a landing page fits an agent that builds copy packages, even if the node is not about copy.`

export async function suggestAgentsForNode(request: AgentSuggestionRequest): Promise<AgentSuggestionAnswer> {
  const { rootPath, nodeLabel, nodeKind = 'idea', candidates } = request
  const failed = (reason: Extract<AgentSuggestionAnswer, { ok: false }>['reason'], error: string): AgentSuggestionAnswer => ({
    ok: false,
    error,
    reason,
  })
  if (!candidates.length) {
    const error =
      "No agents found in this workspace. Look in .claude/agents/ — that directory should contain the operator's agent markdown files."
    return failed('no_agents', error)
  }
  const answer = await askModel({
    purpose: 'agent_step',
    cloudModel: MODEL_HAIKU,
    maxTokens: 512,
    system: SYSTEM,
    content: [
      `Mind-map node: "${nodeLabel}" (kind: ${nodeKind})`,
      `Context path (root → here): ${[...rootPath, nodeLabel].join(' → ')}`,
      '',
      'Available agents:',
      ...candidates.map(({ slug, description }) => `- ${slug}: ${cutText(description.split('\n')[0] ?? '', 240)}`),
      '',
      'Return up to 3 best matches as JSON:',
    ].join('\n'),
  })
  if (!answer.ok) return answer.needsApiKey ? failed('no_key', NO_KEY) : failed('api', failedCall(answer.error))
  const list = readJsonArray(answer.text)
  if (!Array.isArray(list)) return failed('parse', list.error)
  const named = list.slice(0, 5).flatMap((one) => {
    const slug = isObject(one) && typeof one.slug === 'string' ? one.slug.trim() : ''
    return isObject(one) && slug ? [{ slug, rationale: typeof one.rationale === 'string' ? one.rationale.trim() : '' }] : []
  })
  const suggestions = named.slice(0, 3).flatMap(({ slug, rationale }) => {
    const agent = candidates.find((candidate) => candidate.slug === slug)
    return agent ? [{ slug, name: agent.name, rationale }] : []
  })
  return { ok: true, suggestions }
}
