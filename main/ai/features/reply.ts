// Drafts answers to mail in the user's own voice. Nothing is sent from here.
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { MailToAnswer, ReplyDraft, TrailEntry } from '../../../shared/records/mail.ts'
import { dayText } from '../../../shared/workItems/localTime.ts'
import { extractModelJson } from '../review/index.ts'
import { askModel, type Refused, refused } from './askModel.ts'

/**
 * Counted after blank samples are dropped. The style prompt asks for traits repeated across
 * samples, which one or two can't show.
 */
const LEAST_SAMPLES = 3
const SAMPLE_LENGTH = 600
/**
 * These three limits together bound the mail text in a reply request: eight earlier messages of
 * 1200 characters at most, and 3000 of the incoming one.
 */
const TRAIL_LENGTH = 8
const TRAIL_BODY = 1200
const INCOMING_BODY = 3000

const STYLE_SYSTEM = `You analyze writing samples and produce a compact style profile. You are given a set of real sent-email bodies from a single author. Identify genuine, consistently recurring patterns in how they write — never guess, invent, or generalize from one or two examples.

OUTPUT RULES:
- Reply with ONLY a plain-text paragraph of 100 to 200 words. No JSON, no headings, no bullets.
- Cover sentence structure, tone, recurring phrasing or vocabulary habits, and typical openings and closings.
- Only include a trait you can see repeated across multiple samples. Omit any dimension the samples do not support.
- Do not mention the author by name or any personal detail. Describe HOW they write, not WHAT they write about.
- No preamble. Start directly with the style description.`

const REPLY_SYSTEM = `You are drafting an email reply on behalf of a user who has opted into AI-assisted replies that match their personal writing style.

ABSOLUTE CONSTRAINTS:
1. Write ONLY what the incoming email gives you material to respond to. If it asks something you cannot answer without inventing information, acknowledge the question and say the user will follow up — never invent an answer.
2. Do NOT invent dates, times, numbers, dollar amounts, meeting details, third-party names, promises, or commitments. You may reflect back ones the incoming email or the earlier messages in the thread state; you may not add new ones.
3. Do NOT add pleasantries, sign-offs, or closings the style profile does not show the user using.
4. If the email is a newsletter, automated notification, marketing message, or from a no-reply sender, return ONLY {"skip": true, "reason": "..."}. Do not draft a reply.
5. If the email is too ambiguous or short to reply to substantively, return {"skip": true, "reason": "..."}.

STYLE RULES:
- Write in exactly the voice described by the style profile, matching sentence length, formality, and typical opening and closing patterns.
- Keep the reply proportional to the incoming email. Plain text only, no markdown or HTML.

OUTPUT FORMAT — return a single JSON object, first character {, last character }. No prose outside the JSON, no markdown fences.
{"reply": "the full plain-text reply body", "confidence": 0.0-1.0, "note": "one sentence on any uncertainty or assumptions"}
OR when declining: {"skip": true, "reason": "one sentence"}`

const NO_STYLE = 'No distinct style sample is available. Write a clear, concise, professional reply.'

/**
 * Turns sent mail into a paragraph that draftReply can take as its toneProfile. The samples are
 * numbered and cut to SAMPLE_LENGTH, and the plain answer is used as it is, without parsing.
 */
export async function buildToneProfile(samples: readonly string[]): Promise<{ ok: true; profile: string } | Refused> {
  // Trimming comes before the count, so five samples of which three are blank count as two and are
  // refused without a model call.
  const bodies = samples.map((sample) => sample.trim()).filter(Boolean)
  if (bodies.length < LEAST_SAMPLES) return refused('Not enough sent history to learn a writing style yet.')
  const answer = await askModel({
    purpose: 'tone_profile',
    maxTokens: 600,
    system: STYLE_SYSTEM,
    content: [
      `Writing samples (${bodies.length} emails from the user's Sent folder):`,
      ...bodies.map((body, at) => `--- Sample ${at + 1} ---\n${body.slice(0, SAMPLE_LENGTH)}`),
      'Write the style profile now.',
    ].join('\n\n'),
    sentences: { declined: 'Claude declined this request. Try again.', tooLong: 'Too many samples for the model context window.' },
  })
  if (!answer.ok) return answer
  // An empty answer is a refusal, so a profile that comes back with ok always has text in it.
  return answer.text ? { ok: true, profile: answer.text } : refused('Empty response from model.')
}

/**
 * Puts the style first, then the thread if there is one, then the incoming mail and the request,
 * with a blank line between the parts. It makes no model call, so the prompt can be checked by
 * itself.
 */
export function buildReplyPrompt({ subject, from, body }: MailToAnswer, profileText: string, trail: readonly TrailEntry[] = []): string {
  // Takes the end of the list, so the trail has to come oldest first, as the heading below tells
  // the model. Of ten entries the first two are left out.
  const earlier = trail.slice(-TRAIL_LENGTH).map((entry) => {
    // Compared with undefined and not tested for truth, so a date of 0 would still be shown.
    const date = entry.date === undefined ? '' : ` (${dayText(new Date(entry.date))})`
    return `From: ${entry.from}${date}\n${entry.body.slice(0, TRAIL_BODY)}`
  })
  return [
    `Style profile for this user:\n${profileText}`,
    ...(earlier.length
      ? [
          'Earlier messages in this thread, oldest first. Use them for context; do not restate them and do not invent anything they do not say:',
          earlier.join('\n\n---\n\n'),
        ]
      : []),
    `Incoming email to reply to:\nSubject: ${subject}\nFrom: ${from}`,
    body.slice(0, INCOMING_BODY),
    'Draft the reply now.',
  ].join('\n\n')
}

/**
 * Asks for a JSON object and sorts the answer into a draft, a skip with its reason, or an error. A
 * missing or blank profile is replaced by NO_STYLE, so the prompt never has an empty style part.
 */
export async function draftReply(incoming: MailToAnswer, toneProfile: string | null, trail?: readonly TrailEntry[]): Promise<ReplyDraft> {
  const answer = await askModel({
    purpose: 'email_reply_draft',
    maxTokens: 1024,
    system: REPLY_SYSTEM,
    content: buildReplyPrompt(incoming, toneProfile?.trim() || NO_STYLE, trail),
    sentences: { declined: 'Claude declined to draft this reply.', tooLong: 'The email was too long for the model context window.' },
  })
  if (!answer.ok) return answer
  // Checked before parsing, because an answer that ran into the token limit may end in the middle
  // of the JSON, and the user can do something about this cause.
  if (answer.isCut) return refused('The reply draft was cut off. Try a shorter email.')
  if (!answer.text) return refused('Empty response from model.')
  const written = parseJson(extractModelJson(answer.text))
  if (!isObject(written)) return { ok: false, error: 'Could not parse the reply draft.' }
  // A field that is missing or isn't a string reads as empty, so the checks below need only one
  // test for both.
  const text = (key: string) => (typeof written[key] === 'string' ? written[key].trim() : '')
  // Skip is looked at before the reply: an answer that has both is treated as declined, and its
  // text is dropped.
  if (written.skip) return { ok: true, skip: true, skipReason: text('reason') || 'No reply needed.' }
  if (!text('reply')) return { ok: false, error: 'The model returned an empty reply.' }
  // Confidence is tested by type, so 0 is kept. A missing confidence or an empty note leaves its
  // key out altogether, since spreading false or an empty string adds nothing.
  return {
    ok: true,
    reply: text('reply'),
    ...(typeof written.confidence === 'number' && { confidence: written.confidence }),
    ...(text('note') && { note: text('note') }),
  }
}
