// The two questions about a transcript that the wrap-up and the record screen ask the model, with answers checked against it.
import type { BriefSpan, MeetingBrief, TranscriptSegment } from '../../../../shared/meetings/records.ts'
import { DEFAULT_TEMPLATE } from '../../../../shared/meetings/templates.ts'
import { type MeetingCommitment, validateBriefSpans, validateCommitments } from '../../../../shared/meetings/validate.ts'
import type { Result } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { accountName } from '../../lib/services/personName.ts'
import { useAccountStore } from '../../lib/stores/account.ts'

interface About {
  title: string
  notes: string
  segments: readonly TranscriptSegment[]
}
export const YOU = 'You'

export const spansOfNotes = (notes: string): BriefSpan[] =>
  notes
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
    .map((text) => ({ tier: 'yours', text, segmentId: null, startMs: null, section: null }))

interface BriefQuestion extends About {
  yours: readonly BriefSpan[]
  sections?: readonly string[]
}
export async function askForBrief(question: BriefQuestion): Promise<Result<{ record: MeetingBrief }>> {
  const { title, notes, segments, yours, sections = DEFAULT_TEMPLATE.sections } = question
  const lines = segments.map(({ id, startMs, speakerName, text }) => ({ id, startMs, speakerName, text }))
  const answer = await api.meetings.enhanceRecord({ title, notes, sections, segments: lines })
  if (!answer.ok) return answer
  return { ok: true, record: { spans: [...yours, ...validateBriefSpans(answer.spans, segments)], generatedAt: Date.now() } }
}

export async function askForCommitments({ title, notes, segments }: About): Promise<Result<{ commitments: MeetingCommitment[] }>> {
  const { account } = useAccountStore.getState()
  const own = account?.id ?? null
  const accountOf = ({ speakerAccountId, speakerName }: TranscriptSegment) => speakerAccountId ?? (speakerName === YOU ? own : null)
  const people = new Map<string, string>()
  for (const segment of segments) {
    const accountId = accountOf(segment)
    if (accountId && accountId !== 'guests') people.set(accountId, segment.speakerName)
  }
  if (account) people.set(account.id, accountName(account) || YOU)
  const answer = await api.meetings.extractCommitments({
    title,
    notes,
    segments: segments.map((segment) => {
      const { id, startMs, speakerName, text } = segment
      return { id, startMs, speakerName, speakerAccountId: accountOf(segment), text }
    }),
    roster: [...people].map(([accountId, name]) => ({ accountId, name })),
  })
  return answer.ok ? { ok: true, commitments: validateCommitments(answer.commitments, segments, own) } : answer
}
