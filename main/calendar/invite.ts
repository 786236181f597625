// A meeting as a calendar file, opened with whatever program keeps the user's calendar.
import { chmod, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { platform } from '../platform/contract.ts'

export interface MeetingIcsEvent {
  uid: string
  title: string
  startMs: number
  durationMin: number
  description?: string
  joinUrl?: string
}

const escapeText = (text: string) => text.replace(/[\\;,]/g, '\\$&').replace(/\r\n?|\n/g, '\\n')
const stamp = (ms: number) => new Date(ms).toISOString().replace(/[-:]|\.\d+/g, '')

export function buildMeetingIcs({ uid, title, startMs, durationMin, description, joinUrl }: MeetingIcsEvent): string {
  const words = [description, joinUrl && `Join the meeting: ${joinUrl}`].filter(Boolean).join('\n')
  const link = joinUrl && escapeText(joinUrl)
  const start = stamp(startMs)
  return [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//OmbriDesk//Meeting//EN',
    'CALSCALE:GREGORIAN',
    'METHOD:PUBLISH',
    'BEGIN:VEVENT',
    `UID:${escapeText(uid)}`,
    `DTSTAMP:${start}`,
    `DTSTART:${start}`,
    `DTEND:${stamp(startMs + Math.max(1, durationMin) * 60_000)}`,
    `SUMMARY:${escapeText(title) || 'Meeting'}`,
    ...(words ? [`DESCRIPTION:${escapeText(words)}`] : []),
    ...(link ? [`URL:${link}`, `LOCATION:${link}`] : []),
    'END:VEVENT',
    'END:VCALENDAR',
  ].join('\r\n')
}

export interface MeetingInvite {
  roomId: string
  title: string
  startMs: number
  durationMin: number
}

export async function addMeetingIcs({
  roomId,
  title,
  startMs,
  durationMin,
}: MeetingInvite): Promise<{ ok: true } | { ok: false; error: string }> {
  try {
    const joinUrl = `vellicor://meet?room=${encodeURIComponent(roomId)}`
    const text = buildMeetingIcs({
      uid: `${roomId}@ombridesk`,
      title: String(title ?? ''),
      startMs,
      durationMin: durationMin || 1,
      joinUrl,
    })
    const { host, system } = platform()
    const file = join(host.tempFolder, `ombri-meeting-${roomId.replace(/[^a-z0-9]/gi, '')}.ics`)
    // Everyone on this computer can read that folder, and whoever has the link can come in.
    await writeFile(file, text, { mode: 0o600 })
    await chmod(file, 0o600)
    return await system.openPath(file)
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}
