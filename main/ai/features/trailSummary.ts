// What the user was doing, told in a few sentences to somebody who comes back to it.
import { getNode } from '../../db/nodeRecords.ts'
import { getRecentActivity } from '../../db/trail.ts'
import { formatActivityForPrompt } from '../prompt/index.ts'
import { askModel, isReady, type Refused, refused, withoutKey } from './askModel.ts'

const MOST_EVENTS = 120
const NOTHING =
  "No recorded activity in the window. Either you just opened the app, you've been away, or all the action was happening inside a browser tab (those page-internal clicks aren't tracked yet)."
const SYSTEM = `You are OmbrixDesk's external memory for an ADHD user who just came back from a context switch. Given a chronological activity log, produce a SHORT narrative (3-5 sentences) of what they were doing, so they can pick up where they left off without re-orienting.

Be specific: name the documents, URLs, sticky contents. Lead with the most important thread and end with "where you left off". Write one warm, concise paragraph without bullets or headings. No apologies and no meta-commentary.`

export async function summarizeRecentTrail(
  deskId: string | null,
  sinceMs: number,
): Promise<{ ok: true; summary: string; eventCount: number } | Refused> {
  if (!isReady()) return withoutKey()
  const events = getRecentActivity({ taskId: deskId, sinceMs, limit: MOST_EVENTS }).reverse()
  if (!events.length) return { ok: true, summary: NOTHING, eventCount: 0 }
  const desk = deskId === null ? null : getNode(deskId)
  const content = `Activity log for ${desk ? `"${desk.title}"` : 'this session'} (chronological):\n${formatActivityForPrompt(events)}\n\nWrite the narrative now.`
  const answer = await askModel({ purpose: 'trail_summary', maxTokens: 400, system: SYSTEM, content })
  if (!answer.ok) return answer
  return answer.text ? { ok: true, summary: answer.text, eventCount: events.length } : refused('AI returned empty summary')
}
