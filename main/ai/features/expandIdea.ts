// Proposes what could branch out of an idea of a mind map.
import type { IdeaExpansion, IdeaExpansionAnswer, ProposedIdea } from '../../../bridge/families/mindmap.ts'
import { cutText } from '../../../shared/cutText.ts'
import { IDEA_KINDS } from '../../../shared/mindmap/content.ts'
import { newId } from '../../../shared/newId.ts'
import { isObject } from '../../../shared/records/common.ts'
import { MINDMAP_TASK_SCOPE_NOTE } from '../prompt/actionCatalogue.ts'
import { asOneLine } from '../prompt/index.ts'
import { askModel, messageOf } from './askModel.ts'

const SYSTEM = `You expand one node of a personal mind map. You get the path of labels that leads to it. Explore the idea fully and propose distinct child branches that advance the thinking: not paraphrases, not synonyms.

Return ONLY a JSON array of objects {"label": a concise 2-7 word label, "kind": one of "idea", "task", "question", "tool", "agent", "rationale": one short sentence}.

Kinds:
- "idea": a concept to explore further; the default when you are unsure
- "task": something the user could do, which fits on a to-do line. ${MINDMAP_TASK_SCOPE_NOTE}
- "question": an open question for the user
- "tool": a tool, app or file to reach for
- "agent": a domain of work that an AI agent could own end to end

Rules:
- The idea decides the count, not a quota: some nodes split into 2, a rich one into 8, 10 or more. Never pad, and never drop a valuable branch to stay small.
- No fluff, no filler, no near-duplicates: of two that overlap, keep the stronger.
- Mix kinds where that is natural. Many "task" children are rarely the best decomposition.
- Labels are specific enough to act on, without "consider X" or "think about Y".
- Never repeat the parent's words as children.`

const MOST = 40
const MOST_ERROR = 240

export function readJsonArray(reply: string): unknown[] | { error: string } {
  const [start, end] = [reply.indexOf('['), reply.lastIndexOf(']')]
  if (start < 0 || end < start) return { error: 'Claude did not return a JSON array.' }
  try {
    const list: unknown = JSON.parse(reply.slice(start, end + 1))
    return Array.isArray(list) ? list : { error: 'Not an array.' }
  } catch (fault) {
    return { error: `JSON parse failed: ${messageOf(fault)}` }
  }
}

export function parseChildrenArray(reply: string): IdeaExpansionAnswer {
  const list = readJsonArray(reply)
  if (!Array.isArray(list)) return { ok: false, ...list, reason: 'parse' }
  const children = list.slice(0, MOST).flatMap((one: unknown): ProposedIdea[] => {
    if (!isObject(one) || typeof one.label !== 'string' || !one.label.trim()) return []
    const kind = IDEA_KINDS.find((known) => known === String(one.kind).toLowerCase()) ?? 'idea'
    const rationale = typeof one.rationale === 'string' && { rationale: cutText(one.rationale.trim(), 200) }
    return [{ id: newId(), label: cutText(one.label.trim(), 100), kind, ...rationale }]
  })
  return { ok: true, children }
}

export async function expandMindMapNode({ rootPath, nodeLabel, nodeKind, guidance }: IdeaExpansion): Promise<IdeaExpansionAnswer> {
  const path = [...(Array.isArray(rootPath) ? rootPath : []), nodeLabel].map((label) => asOneLine(String(label)))
  const wish = typeof guidance === 'string' && guidance.trim()
  const answer = await askModel({
    purpose: 'document',
    maxTokens: 2048,
    system: SYSTEM,
    content: [
      `Root path (top → here): ${path.join(' → ')}`,
      `Current node kind: ${nodeKind ?? 'idea'}`,
      ...(wish ? [`Guidance: ${wish}`] : []),
      'Propose the children that genuinely advance this — as many or as few as the idea warrants:',
    ].join('\n'),
  })
  if (answer.ok) return parseChildrenArray(answer.text)
  if (answer.needsApiKey) return { ok: false, error: 'No Anthropic key set. Add one in Settings → AI · API keys.', reason: 'no_key' }
  const { error } = answer
  return { ok: false, error: error.length > MOST_ERROR ? `${cutText(error, MOST_ERROR)}…` : error, reason: 'api' }
}
