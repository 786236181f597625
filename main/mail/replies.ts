// Answers in the user's own voice, which is learnt once a run from what they have sent.
import type { MailToAnswer, ReplyDraft, TrailEntry } from '../../shared/records/mail.ts'
import { buildToneProfile, draftReply } from '../ai/features/reply.ts'
import { accountName, type MailConfig } from './account.ts'
import { sampleSent } from './imap.ts'

const QUOTE_MARKERS = [
  /^>/,
  /^On .*wrote:\s*$/i,
  /^-----\s*Original Message\s*-----/i,
  /^_{8,}/,
  /^From:\s.*@/i,
  /^--+\s*Forwarded message\s*--+/i,
]
const SIGNATURE_MARKERS = [/^--\s*$/, /^—\s*$/, /^Sent from my /i, /^Sent via /i, /^Get Outlook for /i]
const BOILERPLATE =
  /confidentiality notice|this email and any attachments|intended solely for|join zoom meeting|https?:\/\/([\w-]+\.)*zoom\.us|unsubscribe/i

/** What somebody wrote themselves, without the history below it and without ways to reach people. */
export function sanitizeBody(text: string): string {
  const kept: string[] = []
  for (const line of text.replaceAll('\r\n', '\n').split('\n')) {
    const tested = line.trimEnd()
    if ([...QUOTE_MARKERS, ...SIGNATURE_MARKERS].some((marker) => marker.test(tested))) break
    if (!BOILERPLATE.test(tested)) kept.push(line)
  }
  // Addresses are looked for only where a word begins: from each letter of a long one it would take hours.
  return kept
    .join('\n')
    .replace(/(?<![^\s@])[^\s@]+@[^\s@]+\.[^\s@]+/g, '[contact]')
    .replace(/\+?\d[\d\s().-]{7,}\d/g, '[contact]')
    .trim()
}

const LEAST_SAMPLES = 3
/** Of one account: another organisation brings another one, whose owner may write in another voice. */
let tone: { account: string; profile: string | null } | null = null
export function resetToneCache(): void {
  tone = null
}

export async function ensureToneProfile(config: MailConfig): Promise<string | null> {
  const account = accountName(config)
  if (tone?.account === account) return tone.profile
  const sent = await sampleSent(config).catch(() => null)
  if (!sent) return null
  const samples = sent.map(sanitizeBody).filter((sample) => sample.length > 20)
  if (samples.length < LEAST_SAMPLES) {
    tone = { account, profile: null }
    return null
  }
  const built = await buildToneProfile(samples)
  if (!built.ok) return null
  tone = { account, profile: built.profile }
  return built.profile
}

export async function suggestReply(config: MailConfig, incoming: MailToAnswer, trail?: readonly TrailEntry[]): Promise<ReplyDraft> {
  const tone = await ensureToneProfile(config)
  const clean = <T extends { body: string }>(mail: T): T => ({ ...mail, body: sanitizeBody(mail.body) })
  return draftReply(clean(incoming), tone, trail?.map(clean))
}
