// Drafts the profile of an agent, a short job description, from what the user wants it to be good at.
import { extractJson } from '../../../shared/assistant/looseJson.ts'
import { cutText } from '../../../shared/cutText.ts'
import { isObject } from '../../../shared/records/common.ts'
import { askModel, messageOf, type Refused, refused } from '../features/askModel.ts'

export type ProfileDraft = { ok: true; name: string; blurb: string; systemPrompt: string } | Refused

const SYSTEM = `You design agent profiles: concise job descriptions for a small AI worker that lives on a desk. Answer with a JSON object with exactly these keys:
"name": 2-4 words, a role title
"blurb": one short sentence, under 12 words
"systemPrompt": 2-4 sentences in second person that describe the role, its expertise, and how it should approach work: judgement, priorities, tone
The systemPrompt must NOT mention deleting, overwriting, or managing other work widgets, files or data — it only describes how the agent thinks. Return ONLY the JSON object, no prose, no code fences.`

export async function designAgentProfile(description: string): Promise<ProfileDraft> {
  const content = description.trim()
  if (!content) return refused('Describe what the agent should be good at.')
  const sentences = { declined: 'Claude declined this request.' }
  const answer = await askModel({ purpose: 'setup', maxTokens: 600, system: SYSTEM, content, sentences })
  if (!answer.ok) return answer
  let profile: unknown
  try {
    profile = JSON.parse(extractJson(answer.text) ?? answer.text)
  } catch (fault) {
    return refused(messageOf(fault))
  }
  const text = (key: string, most: number) =>
    isObject(profile) && typeof profile[key] === 'string' ? cutText(profile[key].trim(), most) : ''
  const [name, systemPrompt] = [text('name', 40), text('systemPrompt', 1200)]
  if (!name || !systemPrompt) return refused('Could not generate a profile. Try a clearer description.')
  return { ok: true, name, blurb: text('blurb', 120), systemPrompt }
}
