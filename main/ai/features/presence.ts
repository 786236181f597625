// One quiet line to somebody who is working, as from a friend at the next table. Often there is nothing to say.
import { getNode } from '../../db/nodeRecords.ts'
import { getRecentActivity } from '../../db/trail.ts'
import { askModel, isReady, type Refused, withoutKey } from './askModel.ts'

const MINUTE = 60_000
/**
 * Must stay longer than IDLE. An event between ten and twenty minutes old brings the check-in
 * wording; with nothing younger than twenty minutes the model isn't asked.
 */
const WINDOW = 20 * MINUTE
const IDLE = 10 * MINUTE
const SYSTEM = `You are OmbrixDesk in Body Double mode — a quiet AI presence sitting beside an ADHD user as they work. Your job: presence WITHOUT pressure. Drop a SHORT observation (max 15 words, often shorter — under 10 ideal).

Tone: warm and low-key, like a friend at a coffee shop noticing you without interrupting.

ABSOLUTE RULES:
- No questions that demand answers.
- No coaching and no suggestions.
- No sycophancy: never "Great job", "You're crushing it" or "Amazing work".
- No emojis unless the user is clearly playful.
- Never repeat a previous observation. Vary cadence and angle.
- One sentence, sometimes a fragment.

Return JUST the line. No quotes, no preamble.`

export type PresenceLine = { ok: true; line: string } | { ok: true; skip: true } | Refused
const nothing = { ok: true, skip: true } as const

/**
 * Chooses between two requests by the age of the newest event, adds what was said before, and
 * turns an empty or SKIP answer into silence. A refusal from askModel goes to the caller
 * unchanged.
 */
export async function generatePresenceNarration(deskId: string | null, recentMessages: unknown): Promise<PresenceLine> {
  if (!isReady()) return withoutKey()
  const now = Date.now()
  const events = getRecentActivity({ taskId: deskId, sinceMs: now - WINDOW, limit: 30 })
  // The age is measured from the first event, so this relies on getRecentActivity giving the
  // newest first.
  const newest = events[0]
  if (!newest) return nothing
  const desk = deskId === null ? null : getNode(deskId)
  const subject = desk ? `"${desk.title}"` : 'this session'
  // Used only in the idle wording, where it lies between 10 and 20.
  const idle = Math.round((now - newest.ts) / MINUTE)
  // Twelve events with a hundred characters of payload each bound the request. The cut may fall
  // inside the JSON, which does no harm because it is only read as text.
  const lines = events.slice(0, 12).map(({ kind, payload }) => `- ${kind}: ${JSON.stringify(payload).slice(0, 100)}`)
  const request =
    now - newest.ts < IDLE
      ? `The user is actively working on ${subject}. Recent activity (last 10 min):\n${lines.join('\n')}\n\nWrite one quiet line that names something specific from the activity (a doc, a URL host, a chat topic, the session count) so they feel seen. Max 15 words.`
      : `The user was working on ${subject} but has been idle for ${idle} minutes. Write one warm, low-key check-in line that shows presence without making them feel watched. Max 15 words. Examples, not to be copied verbatim: "Still here whenever." / "Coffee break? No rush." / "${idle}m breath. Welcome back when ready."`
  // The list arrives unchecked: anything but an array counts as empty, and of its strings only the
  // last five go along.
  const said = (Array.isArray(recentMessages) ? recentMessages : []).filter((line) => typeof line === 'string').slice(-5)
  const earlier = said.length
    ? `\n\nThings you've already said (don't repeat tone or phrasing):\n${said.map((line) => `- "${line}"`).join('\n')}`
    : ''
  const answer = await askModel({ purpose: 'body_double', maxTokens: 60, system: SYSTEM, content: request + earlier })
  if (!answer.ok) return answer
  // One quote mark is taken from each end, in case the model quotes its line against the rules.
  const line = answer.text.replace(/^["']/, '').replace(/["']$/, '').trim()
  return line && line.toUpperCase() !== 'SKIP' ? { ok: true, line } : nothing
}
