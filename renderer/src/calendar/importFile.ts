// Calendar files from the user's own computer, dropped on the calendar or chosen in its settings.
import { counted } from '../../../shared/counted.ts'
import { decodeCalendar } from '../../../shared/ics/lines.ts'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { askToConfirm } from '../lib/prompt/prompts.ts'
import { takeCalendarFile } from '../lib/services/calendarFile.ts'

const NOTICE_MS = 9000
const MOST_BYTES = 16 * 2 ** 20

async function importFile(file: File): Promise<string | null> {
  if (file.size > MOST_BYTES) return `“${file.name}” is too large for a calendar file.`
  const answer = await api.calendar
    .readFile(decodeCalendar(new Uint8Array(await file.arrayBuffer())))
    .catch((error: unknown) => ({ ok: false as const, error: error instanceof Error ? error.message : String(error) }))
  if (!answer.ok) return `“${file.name}” could not be read. ${answer.error}`
  const { events, cancelled } = answer.file
  if (answer.file.answer) return `“${file.name}” is an answer to an invitation, and brings no event of its own.`
  if (!events.length) return `“${file.name}” has no events from the last year on.`
  const isSure =
    events.length === 1 ||
    (await askToConfirm({
      title: `${cancelled ? 'Take' : 'Put'} ${counted(events.length, 'event')} ${cancelled ? 'off' : 'on'} your calendar?`,
      body: `From “${file.name}”. One Undo takes it back.`,
      confirmLabel: cancelled ? 'Take them off' : 'Add them',
    }))
  if (isSure) await takeCalendarFile(answer.file)
  return null
}

export async function importCalendarFiles(files: readonly File[]): Promise<void> {
  for (const file of files) {
    const problem = await importFile(file)
    if (problem) showNotice({ text: problem, icon: 'warning' }, NOTICE_MS)
  }
}
