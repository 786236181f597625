// A meeting as a file to give away: Markdown to read, JSON with everything.
import { type BriefSpan, formatElapsed, type MeetingRecord } from '../../shared/meetings/records.ts'
import type { Result } from '../../shared/records/common.ts'
import { askWhereToSave } from '../calls/dialogs.ts'
import { messageOf, writeWhole } from '../export/saveFile.ts'
import { audioInfo } from './audio.ts'
import { listTranscriptSegments } from './segments.ts'
import { getMeeting } from './store.ts'

const block = (...lines: readonly string[]) => [...lines, '']

function briefLines(spans: readonly BriefSpan[]): string[] {
  const sections = new Map<string, string[]>()
  for (const { tier, text, startMs, section } of spans) {
    const lines = sections.get(section ?? 'Notes') ?? []
    sections.set(section ?? 'Notes', lines)
    lines.push(tier === 'heard' && startMs !== null ? `> [${formatElapsed(startMs)}] ${text}` : `${text} _(inferred)_`)
  }
  // Two quotes in a row would run into one paragraph.
  return [
    ...block('## Brief'),
    ...[...sections].flatMap(([name, lines]) => [...block(`### ${name}`), ...lines.flatMap((line) => block(line))]),
  ]
}

export async function toMarkdown(meetingId: string): Promise<string | null> {
  const meeting = getMeeting(meetingId)
  if (!meeting) return null
  const { title, summary, transcript, actionItems, durationSec, createdAt } = meeting
  const spans = meeting.record?.spans ?? []
  const yours = spans.filter(({ tier }) => tier === 'yours')
  const others = spans.filter(({ tier }) => tier !== 'yours')
  const segments = listTranscriptSegments(meetingId)
  const length = durationSec === null ? 'duration unknown' : `${Math.round(durationSec / 60)} min`
  const lines = [
    ...block(`# ${title}`),
    ...block(`_${new Date(createdAt).toLocaleString()} · ${length}_`),
    ...(yours.length ? [...block('## Your notes'), ...block(...yours.map(({ text }) => text))] : []),
    ...(actionItems.length ? [...block('## Commitments'), ...block(...actionItems.map((item) => `- [ ] ${item}`))] : []),
    ...(others.length ? briefLines(others) : summary ? [...block('## Summary'), ...block(summary)] : []),
  ]
  if (segments.length) {
    const said = segments.flatMap(({ startMs, speakerName, text }) =>
      block(`**[${formatElapsed(startMs)}] ${speakerName || 'Speaker'}:** ${text}`),
    )
    lines.push(...block('## Transcript'), ...said)
  } else if (transcript) lines.push(...block('## Transcript'), ...block(transcript))
  const audio = await audioInfo(meetingId)
  if (audio.present) lines.push(`_Audio: ${audio.files} track(s) on this machine at ${audio.path}_`)
  return `${lines.join('\n').trimEnd()}\n`
}

async function toJson(meeting: MeetingRecord): Promise<string> {
  return JSON.stringify({ meeting, segments: listTranscriptSegments(meeting.id), audio: await audioInfo(meeting.id) }, null, 2)
}

const stemOf = (title: string) =>
  title
    .replace(/[^A-Za-z0-9_\s-]/g, '')
    .trim()
    .replace(/\s+/g, '-')
    .slice(0, 60) || 'meeting'

export async function exportMeeting(meetingId: string, format: unknown): Promise<Result<{ path: string }>> {
  const meeting = getMeeting(meetingId)
  if (!meeting) return { ok: false, error: 'Meeting not found.' }
  const isJson = format === 'json'
  const [extension, name] = isJson ? ['json', 'JSON'] : ['md', 'Markdown']
  const path = await askWhereToSave('Export meeting', `${stemOf(meeting.title)}.${extension}`, [{ name, extensions: [extension] }])
  if (!path) return { ok: false, error: 'cancelled' }
  try {
    await writeWhole(path, isJson ? await toJson(meeting) : ((await toMarkdown(meetingId)) ?? ''))
    return { ok: true, path }
  } catch (fault) {
    return { ok: false, error: messageOf(fault) }
  }
}
