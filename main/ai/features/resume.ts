// The note with which the user comes back to a desk.
import { getNode } from '../../db/nodeRecords.ts'
import { deskBlockForCall } from '../prompt/index.ts'
import { askModel, isReady, type Refused, refused, withoutFence, withoutKey } from './askModel.ts'

const SYSTEM = `You are generating a "handoff document" so the user can return to this desk tomorrow and resume in 30 seconds instead of 20 minutes.

Write concise Markdown with these four sections, in this order:
# Where you are
2-3 sentences on what has been worked on, based on sticky notes / browser URLs / notes on the canvas.
# Key decisions
A bulleted list, or "(none captured yet)".
# Open questions
A bulleted list, or "(none)".
# Next 3 actions
A numbered list of the most concrete next steps.

Keep the whole document under 250 words. No preamble, no pleasantries, no meta-commentary.`
/**
 * Begins with a blank line because it is joined straight onto the desk block.
 */
const REQUEST = '\n\nGenerate the handoff document now.'

/**
 * Takes only a node of kind task; an unknown id and a node of another kind get the same refusal,
 * before any model call.
 */
export async function generateDeskResume(taskId: string): Promise<{ ok: true; markdown: string } | Refused> {
  if (!isReady()) return withoutKey()
  if (getNode(taskId)?.kind !== 'task') return refused('Desk not found')
  // The block is told how many characters the fixed texts take beside it. If another text is added
  // to the call, its length belongs in this sum too.
  const desk = deskBlockForCall(taskId, 'resume', SYSTEM.length + REQUEST.length)
  const answer = await askModel({ purpose: 'resume', maxTokens: 1500, system: SYSTEM, content: desk + REQUEST })
  // Removes a code fence around the Markdown, so the caller gets the document itself.
  return answer.ok ? { ok: true, markdown: withoutFence(answer.text) } : answer
}
