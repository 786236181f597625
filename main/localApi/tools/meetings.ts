// Recorded meetings: what was said, word for word and by whom.

import type { MeetingRecord } from '../../../shared/meetings/records.ts'
import { filledTexts, num, str } from '../mcp/arguments.ts'
import { creatingTool, listArgument, number, offset, readTool, string } from '../mcp/defineTool.ts'
import { capText, page, text, toolError, written } from '../mcp/results.ts'
import { day, iso } from '../mcp/texts.ts'
import type { McpTool } from '../mcp/types.ts'

/**
 * Lists, searches, reads and records meetings through deps. Search hits and the full reading share
 * one line formatter, so a spoken line looks the same in both, and the ids printed by the lists
 * and hits are what the reading tool takes. Reading prefers segments with speakers and turns to
 * the plain transcript when there are none; either goes through the same character cap and cut
 * note.
 */
const TRANSCRIPT_CHAR_CAP = 24_000
const CUT_NOTE = '[… truncated — the full transcript lives in Ombrix]'
const NONE = 'No meetings recorded yet.'
const meetingLine = ({ id, title, createdAt }: MeetingRecord) => `${id} · ${title} · ${day(createdAt)}`

/** Minutes run on past the hour. */
function attributed({ startMs, speakerName, text: words }: { startMs: number; speakerName: string; text: string }): string {
  // Rounding to whole seconds comes before the split, so 59,600 ms becomes 60 s and prints 1:00,
  // not 0:60. 3,725,000 ms is 3725 s and prints 62:05. A negative start is held at 0:00.
  const seconds = Math.max(0, Math.round(startMs / 1000))
  return `[${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}] ${speakerName || 'Unknown'}: ${words}`
}

const listMeetings = readTool({
  name: 'ombrix_list_meetings',
  title: 'List meetings',
  description: 'List recorded meetings with ids and dates. Use recall_meeting to read one. Read-only.',
  input: { limit: number('Max rows in this page (default 50).'), offset },
  run(args, deps) {
    const meetings = deps.listMeetings()
    // The empty case is answered before paging, so the caller sees a sentence instead of a page
    // without rows.
    return text(meetings.length ? page(meetings, args, { usual: 50, most: 200, line: meetingLine }) : NONE)
  },
})

const searchTranscripts = readTool({
  name: 'recall_search',
  title: 'Search meeting transcripts',
  description:
    'Search everything said across recorded Ombrix meetings. Returns attributed lines — speaker, timestamp, meeting — never a paraphrase. Read-only.',
  input: { query: string('What to look for (free text).'), limit: number('Max hits (default 12).') },
  required: ['query'],
  run(args, deps) {
    const query = str(args.query)
    if (!query) return toolError('recall_search needs a query.')
    const hits = deps.searchSegments(query, num(args.limit, 12, 1, 50))
    // A hit carries the same start, speaker and text as a segment, so it can go straight to the
    // formatter. The second line gives the meetingId that recall_meeting needs to show the
    // surroundings.
    const lines = hits.map((hit) => `${attributed(hit)}\n    — in “${hit.meetingTitle}” (meetingId: ${hit.meetingId})`)
    return text(lines.join('\n') || 'No spoken lines match that query — an honest zero, not a failure.')
  },
})

const readMeeting = readTool({
  name: 'recall_meeting',
  title: 'Read a meeting',
  description: 'Read one meeting: title, date, summary, action items, and its attributed transcript. Read-only.',
  input: { meetingId: string('The meeting id (from recall_search or recall_recent_meetings).') },
  required: ['meetingId'],
  run(args, deps) {
    const meeting = deps.getMeeting(str(args.meetingId))
    if (!meeting) return toolError('No meeting with that id.')
    const { id, title, createdAt, summary, actionItems, transcript } = meeting
    const lines = deps.listSegments(id).map(attributed)
    // Title and date are always present; the other sections are added only when they have content,
    // and the final join puts a blank line between them.
    const parts = [`# ${title}\nDate: ${iso(createdAt)}`]
    if (summary) parts.push(`## Summary\n${summary}`)
    if (actionItems.length) parts.push(`## Action items\n${actionItems.map((item) => `- ${item}`).join('\n')}`)
    // Only the transcript is capped, so a long one can't push out the summary or the action items.
    // The plain transcript is left out here, which keeps a meeting that has both from showing its
    // words twice.
    if (lines.length) parts.push(`## Transcript (attributed)\n${capText(lines.join('\n'), TRANSCRIPT_CHAR_CAP, CUT_NOTE)}`)
    else {
      parts.push('(No attributed transcript for this meeting.)')
      // What an agent has filed itself has no speakers, and would never be read again.
      if (transcript.trim()) parts.push(`## Transcript\n${capText(transcript.trim(), TRANSCRIPT_CHAR_CAP, CUT_NOTE)}`)
    }
    return text(parts.join('\n\n'))
  },
})

const recentMeetings = readTool({
  name: 'recall_recent_meetings',
  title: 'List recent meetings',
  description: 'List recent Ombrix meetings (id, title, date) so a meeting can be picked. Read-only.',
  input: { limit: number('Max meetings (default 20).') },
  run(args, deps) {
    // Nothing is sorted here: the slice keeps the first entries as deps.listMeetings returns them,
    // so "recent" depends on that order being newest first.
    const meetings = deps.listMeetings().slice(0, num(args.limit, 20, 1, 100))
    return text(meetings.map(meetingLine).join('\n') || NONE)
  },
})

const createMeeting = creatingTool({
  name: 'ombrix_create_meeting',
  title: 'Record a meeting',
  description:
    'Record a meeting: title, summary, action items, and optionally a transcript. Use this to file notes from a conversation that happened, so Recall can search it later.',
  input: {
    title: string(),
    summary: string(),
    actionItems: listArgument(string()),
    transcript: string('Plain text of what was said (optional).'),
  },
  required: ['title'],
  run(args, deps) {
    const title = str(args.title)
    if (!title) return toolError('ombrix_create_meeting needs a title.')
    // A blank summary and a list that is not an array are passed as undefined, meaning not given.
    // The transcript goes through untrimmed, even when it is an empty string; recall_meeting trims
    // it on reading and skips it if nothing is left.
    const { id } = deps.createMeeting({
      title,
      summary: str(args.summary) || undefined,
      actionItems: Array.isArray(args.actionItems) ? filledTexts(args.actionItems) : undefined,
      transcript: typeof args.transcript === 'string' ? args.transcript : undefined,
    })
    return written(id, `Recorded meeting ${id}: ${title}`)
  },
})

export const meetingTools: readonly McpTool[] = [listMeetings, searchTranscripts, readMeeting, recentMeetings, createMeeting]
