// What the record screen works out from a meeting, its transcript and the work items that came out of it.
import { parseMeetingLink } from '../../../../shared/meetings/link.ts'
import type { BriefSpan, MeetingRecord, TranscriptSegment } from '../../../../shared/meetings/records.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { formatFullDay } from '../../lib/dates.ts'

export const speakerOf = ({ speakerName }: Pick<TranscriptSegment, 'speakerName'>): string => speakerName.trim() || 'Speaker'
export const sectionOf = ({ section }: Pick<BriefSpan, 'section'>): string => section || 'Notes'

/** In the order in which the sections first appear. */
export function bySection(spans: readonly BriefSpan[]): [section: string, spans: BriefSpan[]][] {
  const sections = new Map<string, BriefSpan[]>()
  for (const span of spans) sections.set(sectionOf(span), [...(sections.get(sectionOf(span)) ?? []), span])
  return [...sections]
}

/** Ties a line of the transcript to what was made of it. */
export interface Anchor {
  key: string
  segmentId: string
  kind: 'heard' | 'item'
  label: string
  /** The section of the Brief, or the id of the work item. */
  target: string
}

export function anchorsOf(spans: readonly BriefSpan[], items: readonly WorkItem[], segments: readonly TranscriptSegment[]): Anchor[] {
  const known = new Set(segments.map(({ id }) => id))
  const heard = spans.flatMap((span, at): Anchor[] => {
    const { tier, segmentId, startMs, text } = span
    return tier === 'heard' && segmentId && startMs !== null
      ? [{ key: `h-${segmentId}-${at}`, segmentId, kind: 'heard', label: text, target: sectionOf(span) }]
      : []
  })
  const agreed = items.flatMap(({ id, title, sourceUrl }): Anchor[] => {
    const segmentId = parseMeetingLink(sourceUrl)?.segmentId
    return segmentId && known.has(segmentId) ? [{ key: `i-${id}`, segmentId, kind: 'item', label: title, target: id }] : []
  })
  return [...heard, ...agreed]
}

/** Each once: one a section, one an item. */
export function anchorsAt(anchors: readonly Anchor[], segmentId: string): Anchor[] {
  const seen = new Set<string>()
  return anchors.filter(({ kind, target, segmentId: own }) => {
    const name = `${kind} ${target}`
    if (own !== segmentId || seen.has(name)) return false
    seen.add(name)
    return true
  })
}

export const itemsOf = (items: readonly WorkItem[], meetingId: string): WorkItem[] =>
  items.filter(({ sourceRef, workItemState }) => sourceRef === meetingId && workItemState !== 'dismissed' && workItemState !== 'archived')

const plain = (text: string) => text.trim().toLowerCase()
export const isFiled = (text: string, items: readonly WorkItem[]): boolean => items.some(({ title }) => plain(title) === plain(text))
export const unfiledOf = (actionItems: readonly string[], items: readonly WorkItem[]): { text: string; at: number }[] =>
  actionItems.map((text, at) => ({ text, at })).filter(({ text }) => !isFiled(text, items))

export const lengthOf = (segments: readonly TranscriptSegment[], durationSec: number | null): number =>
  Math.max(0, (durationSec ?? 0) * 1000, ...segments.map(({ endMs }) => endMs))

/** The line being said at a time; in a pause the one before it. */
export const segmentAt = (segments: readonly TranscriptSegment[], ms: number): TranscriptSegment | undefined =>
  segments.findLast(({ startMs }) => startMs <= ms) ?? segments[0]

export interface Speaker {
  name: string
  /** Among the colours of people. */
  series: number
  talkMs: number
  lines: number
}
export function speakersOf(segments: readonly TranscriptSegment[]): Speaker[] {
  const speakers = new Map<string, Speaker>()
  for (const segment of segments) {
    const name = speakerOf(segment)
    const speaker = speakers.get(name) ?? { name, series: (speakers.size % 8) + 1, talkMs: 0, lines: 0 }
    speaker.talkMs += Math.max(0, segment.endMs - segment.startMs)
    speaker.lines++
    speakers.set(name, speaker)
  }
  return [...speakers.values()]
}

/** By old id: the new line that shares the most time with it. Lines that met nothing lead nowhere. */
export function matchSegments(before: readonly TranscriptSegment[], after: readonly TranscriptSegment[]): Map<string, TranscriptSegment> {
  const matches = new Map<string, TranscriptSegment>()
  for (const old of before) {
    let most = 0
    for (const fresh of after) {
      const shared = Math.min(old.endMs, fresh.endMs) - Math.max(old.startMs, fresh.startMs)
      if (shared > most) {
        most = shared
        matches.set(old.id, fresh)
      }
    }
  }
  return matches
}

export const yourNotes = (meeting: MeetingRecord): string =>
  (meeting.record?.spans ?? [])
    .filter(({ tier }) => tier === 'yours')
    .map(({ text }) => text)
    .join('\n')

export function statusOf(meeting: MeetingRecord, segments: readonly unknown[], hasSound: boolean): string {
  if (segments.length) return 'Transcribed'
  if (meeting.transcript.trim()) return 'Transcript pasted'
  return hasSound && !yourNotes(meeting).trim() ? 'Recording only' : 'Notes only'
}

/** One that was given no name of its own carries its day already. */
export function nameWithDay(title: string, time: number): string {
  const day = formatFullDay(time)
  return title.includes(day) ? title : `${title || 'Meeting'} — ${day}`
}
