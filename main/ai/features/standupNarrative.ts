// The standup in two to four sentences. Without a model, or without a usable answer, the given sentences stand.
import { askModel } from './askModel.ts'

export interface NarrativeRequest {
  promptContext: string
  fallbackNarrative: string
  subject?: string
}
export interface StandupNarrative {
  ok: true
  narrative: string
  aiUsed: boolean
  needsApiKey: boolean
  /** Why the given sentences stand. */
  error?: string
}

const system = (
  subject: string,
) => `You write a brief daily standup for a OmbrixDesk user. You are given two labelled sections: LOOK BACK (what actually got completed) and LOOK FORWARD (the current state to pick up from).

Rules:
- Weave them into ONE short, natural narrative of 2 to 4 sentences: first what ${subject} completed, then what to pick up next.
- Ground everything strictly in the facts given. Never invent a desk, a count, a name, or a completion that is not listed. If a section is empty, say so plainly.
- Plain human prose only: no headings, no bullet lists, no markdown, no emoji, and no em dash (use a comma or a full stop).
- Return only the narrative text, nothing else.`

export async function generateStandupNarrative(request: NarrativeRequest): Promise<StandupNarrative> {
  const { promptContext, fallbackNarrative, subject = 'you' } = request
  const answer = await askModel({
    purpose: 'resume',
    maxTokens: 512,
    system: system(subject),
    content: promptContext,
    sentences: { declined: 'declined' },
  })
  if (answer.ok && answer.text) return { ok: true, narrative: answer.text, aiUsed: true, needsApiKey: false }
  const needsApiKey = !answer.ok && answer.needsApiKey === true
  const error = answer.ok || needsApiKey ? {} : { error: answer.error }
  return { ok: true, narrative: fallbackNarrative, aiUsed: false, needsApiKey, ...error }
}
