// A transcript that the user brings from elsewhere, as lines with their speakers. Only one that tells its times can be one.
import type { SegmentDraft } from './records.ts'

const TIMED = /^[[(]?(?:(\d{1,2}):)?(\d{1,3}):(\d{2})(?:[.,]\d+)?[\])]?\s*[-–:]?\s*(.*)$/
const SPEAKER = /^([^:[\]]{1,40}):\s+(.+)$/
/** How long the last line is taken to last. */
const LAST_MS = 3000

/** null where fewer than half of the lines begin with a time: that stays a text. */
export function readPastedTranscript(text: string): SegmentDraft[] | null {
  const lines = text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean)
  const segments: SegmentDraft[] = []
  let timed = 0
  for (const line of lines) {
    const time = TIMED.exec(line)
    const before = segments.at(-1)
    // What follows a line belongs to it.
    if (!time && before) {
      before.text = `${before.text} ${line}`.trim()
      continue
    }
    if (time) timed++
    // What stands above the first time, such as who was there, is a line of its own.
    const [, hours = '0', minutes = '0', seconds = '0', rest = ''] = time ?? [line, '0', '0', '0', line]
    const startMs = ((Number(hours) * 60 + Number(minutes)) * 60 + Number(seconds)) * 1000
    const [, speakerName = '', said = rest] = (time && SPEAKER.exec(rest)) ?? []
    if (before) before.endMs = Math.max(before.startMs, startMs)
    segments.push({
      speakerAccountId: null,
      speakerName: speakerName.trim(),
      startMs,
      endMs: startMs + LAST_MS,
      text: said,
      confidence: null,
    })
  }
  const said = segments.filter((segment) => segment.text)
  return said.length && timed * 2 >= lines.length ? said : null
}
