// One turn with an agent from a file, about one idea of a mind map. It proposes; the user applies.
import type { AgentInvocationRequest, AgentInvokeResult } from '../../../bridge/families/agents.ts'
import type { AiTurn } from '../../../shared/ai/messages.ts'
import { MODEL_HAIKU, MODEL_OPUS, MODEL_SONNET } from '../../../shared/ai/models.ts'
import { readProposal } from '../../../shared/assistant/parseReply.ts'
import type { ChatProposal } from '../../../shared/assistant/types.ts'
import { isAgentProposalKind } from '../../../shared/mindmap/agents.ts'
import { newId } from '../../../shared/newId.ts'
import { isObject } from '../../../shared/records/common.ts'
import { askModel, isReady, messageOf } from '../features/askModel.ts'
import { ADD_SUBTASK_DEFINITION, CREATE_TASK_DEFINITION } from '../prompt/actionCatalogue.ts'
import { failedCall, NO_KEY } from './failures.ts'
import { readAgentFile, slugOf } from './folder.ts'
import { splitFrontmatter } from './frontMatter.ts'
import { recordInvocation } from './records.ts'

export const MAX_CONVERSATION_TURNS = 5
const MOST_MESSAGES = 2 * MAX_CONVERSATION_TURNS
const MOST_PROPOSALS = 6
const TIERS: Readonly<Record<string, string>> = { opus: MODEL_OPUS, haiku: MODEL_HAIKU }

const CONTRACT = `

---

## Invocation contract (added at runtime; do NOT remove from output)

You are being invoked SINGLE-TURN. Read the context the user provides, then return a JSON object with this shape and NOTHING ELSE — no preamble, no markdown fence, no commentary:

\`\`\`json
{
  "reply": "<plain-text reply explaining what you propose and why, 1-4 short paragraphs>",
  "proposals": [
    { "kind": "add-subtask", "title": "...", "notes": "...", "reason": "..." },
    { "kind": "create-task", "title": "...", "notes": "...", "reason": "..." },
    { "kind": "create-todo-list", "title": "...", "items": ["..."], "reason": "..." },
    { "kind": "create-widget", "widgetKind": "sticky"|"note"|"markdown"|"page", "title": "...", "content": "...", "reason": "..." },
    { "kind": "create-page", "title": "...", "content": "...", "reason": "..." }
  ]
}
\`\`\`

"add-subtask" ${ADD_SUBTASK_DEFINITION}.
"create-task" ${CREATE_TASK_DEFINITION}.

Rules:
- ALWAYS include both \`reply\` and \`proposals\` keys, even if proposals is \`[]\`.
- 0-6 proposals max. Quality over quantity.
- If you need more context before proposing actions, return \`proposals: []\` and explain what you need in \`reply\`.
- Do NOT mutate anything yourself. You can only propose — the user applies.`

const WIDGETS = ['sticky', 'note', 'markdown', 'page']

/** A paragraph for each line. */
function pageOf(text: string): string {
  const lines = text.split('\n').flatMap((line) => line.trim() || [])
  return JSON.stringify({ type: 'doc', content: lines.map((line) => ({ type: 'paragraph', content: [{ type: 'text', text: line }] })) })
}

function readOwn(value: unknown): ChatProposal[] {
  if (!isObject(value) || !isAgentProposalKind(value.kind)) return []
  const reason = typeof value.reason === 'string' && { reason: value.reason }
  if (value.kind === 'create-page') {
    const { title, content } = value
    if (typeof title !== 'string' || !title.trim() || typeof content !== 'string') return []
    return [{ id: newId(), kind: 'create-page', title, content: pageOf(content), ...reason }]
  }
  const items = Array.isArray(value.items) && { items: value.items.filter((item) => typeof item === 'string') }
  const proposal = readProposal({ ...value, ...items, id: undefined }, newId)
  if (!proposal || (proposal.kind === 'create-widget' && !WIDGETS.includes(proposal.widgetKind))) return []
  const isPage = proposal.kind === 'create-widget' && proposal.widgetKind === 'page' && proposal.content
  return [isPage ? { ...proposal, content: pageOf(isPage) } : proposal]
}

type Parsed = { ok: true; reply: string; proposals: ChatProposal[] } | { ok: false; error: string; reason: 'parse' }
export function parseInvokeResult(raw: string): Parsed {
  const failed = (error: string): Parsed => ({ ok: false, error, reason: 'parse' })
  const [start, end] = [raw.indexOf('{'), raw.lastIndexOf('}')]
  if (start < 0 || end < start) return failed('Agent did not return a JSON object.')
  let value: unknown
  try {
    value = JSON.parse(raw.slice(start, end + 1))
  } catch (fault) {
    return failed(`JSON parse failed: ${messageOf(fault)}`)
  }
  if (!isObject(value)) return failed('Not an object.')
  const { reply, proposals } = value
  const given = Array.isArray(proposals) ? proposals.slice(0, MOST_PROPOSALS) : []
  return { ok: true, reply: typeof reply === 'string' ? reply : '', proposals: given.flatMap(readOwn) }
}

export async function invokeAgent(request: AgentInvocationRequest, roots?: readonly string[]): Promise<AgentInvokeResult> {
  const failed = (reason: Extract<AgentInvokeResult, { ok: false }>['reason'], error: string): AgentInvokeResult => ({
    ok: false,
    error,
    reason,
  })
  const { rootPath, nodeLabel, nodeKind, nodeId, conversationHistory: history = [] } = request
  const said = request.userMessage.trim()
  if (!isReady()) return failed('no_key', NO_KEY)
  let file: ReturnType<typeof readAgentFile>
  try {
    file = readAgentFile(request.agentPath, roots)
  } catch (fault) {
    return failed('agent_unreadable', `Agent file unreadable at ${request.agentPath}: ${messageOf(fault)}`)
  }
  const { frontmatter, body } = splitFrontmatter(file.text)
  const agentName = frontmatter.name ?? 'Agent'
  if (history.length >= MOST_MESSAGES) return failed('api', 'Conversation is at the 5-turn cap. Start a fresh invocation for further work.')
  if (history.length && !said) {
    return failed('api', 'A follow-up turn needs a user message — leave it blank to start a fresh invocation instead.')
  }
  const wish = said ? `User says: ${said}` : 'User has not added a specific request — apply your role to the node above.'
  const opening = ['Mind-map context:', [...rootPath, nodeLabel].join(' › '), `Node kind: ${nodeKind}`, '']
  const turns = history.flatMap(({ role, content }): AiTurn[] =>
    content.trim() ? [{ role: role === 'agent' ? 'assistant' : 'user', content }] : [],
  )
  // A conversation begins with the user, and the idea is what it is about.
  const messages: AiTurn[] = history.length
    ? [{ role: 'user', content: opening.slice(0, 3).join('\n') }, ...turns, { role: 'user', content: said }]
    : [{ role: 'user', content: [...opening, wish].join('\n') }]
  console.log(`[agentDispatcher] invoking "${agentName}" on "${nodeLabel}" — turn ${history.length + 1}/${MOST_MESSAGES}`)
  const cloudModel = TIERS[frontmatter.model?.toLowerCase() ?? ''] ?? MODEL_SONNET
  const answer = await askModel({ purpose: 'agent_step', cloudModel, maxTokens: 2048, system: body + CONTRACT, content: messages })
  if (!answer.ok) return answer.needsApiKey ? failed('no_key', NO_KEY) : failed('api', failedCall(answer.error))
  const parsed = parseInvokeResult(answer.text)
  if (!parsed.ok) return parsed
  const { reply, proposals } = parsed
  const { id, conversationTurn } = recordInvocation({
    agentSlug: slugOf(file.path),
    agentName,
    nodeId: nodeId ?? null,
    nodeLabel,
    rootPath,
    reply,
    proposals,
    conversationKey: request.conversationKey || `${nodeId ?? 'orphan'}:${agentName}`,
  })
  const conversationCapped = history.length + 2 >= MOST_MESSAGES
  return { ok: true, agentName, reply, proposals, invocationId: id, conversationTurn, conversationCapped }
}
