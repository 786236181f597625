// What a model says about a meeting, checked against the transcript: it may claim to have heard only what stands there.
import { isObject } from '../records/common.ts'
import { canonicalIntentClass, DEFAULT_INTENT_CLASS, type IntentClass } from '../workItems/intents.ts'
import type { BriefSpan, TranscriptSegment } from './records.ts'

type Said = Pick<TranscriptSegment, 'id' | 'startMs' | 'speakerName' | 'text'>

export interface MeetingCommitment {
  title: string
  ownerAccountId: string | null
  /** As it was spoken. */
  ownerName: string | null
  dueAt: string | null
  intentClass: IntentClass
  /** Whether a line of the transcript stands behind it. */
  anchored: boolean
  segment: Said | null
  mine: boolean
  checked: boolean
}

const LONGEST_TITLE = 120
const trimmed = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

export function validateBriefSpans(spans: readonly unknown[], segments: readonly Said[]): BriefSpan[] {
  const byId = new Map(segments.map((segment) => [segment.id, segment]))
  return spans.filter(isObject).flatMap((span): BriefSpan[] => {
    const text = trimmed(span.text)
    if (!text) return []
    const section = trimmed(span.section) || null
    const heard = span.tier === 'heard' ? byId.get(trimmed(span.segmentId)) : undefined
    return heard
      ? [{ tier: 'heard', text, segmentId: heard.id, startMs: heard.startMs, section }]
      : [{ tier: 'inferred', text, segmentId: null, startMs: null, section }]
  })
}

export function validateCommitments(
  commitments: readonly unknown[],
  segments: readonly Said[],
  ownAccountId: string | null,
): MeetingCommitment[] {
  const byId = new Map(segments.map((segment) => [segment.id, segment]))
  return commitments.filter(isObject).flatMap((given): MeetingCommitment[] => {
    const title = trimmed(given.title)
    if (!title) return []
    const found = byId.get(trimmed(given.segmentId))
    const ownerAccountId = trimmed(given.ownerAccountId) || null
    const dueAt = trimmed(given.dueAt)
    const mine = !ownerAccountId || ownerAccountId === ownAccountId
    return [
      {
        title: title.length > LONGEST_TITLE ? `${title.slice(0, LONGEST_TITLE - 3)}…` : title,
        ownerAccountId,
        ownerName: trimmed(given.ownerName) || null,
        dueAt: dueAt && !Number.isNaN(Date.parse(dueAt)) ? dueAt : null,
        intentClass: canonicalIntentClass(given.intentClass) ?? DEFAULT_INTENT_CLASS,
        anchored: found !== undefined,
        segment: found ? { id: found.id, startMs: found.startMs, speakerName: found.speakerName, text: found.text } : null,
        mine,
        checked: mine,
      },
    ]
  })
}
