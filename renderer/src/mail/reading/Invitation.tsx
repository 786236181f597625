// What a calendar file in a letter says, and the way onto the user's own calendar.
import { useCallback, useEffect, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { type CalendarFile, type InvitationAnswer, isMoved, isReworded } from '../../../../shared/records/calendar.ts'
import type { AttachmentChoice, MailAttachment, MailMessage } from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { formatLongWeekday } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { takeCalendarFile } from '../../lib/services/calendarFile.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { formatDayTimeRange } from '../../workItems/index.ts'
import styles from './reading.module.css'

const SETTLED_MS = 200
const ANSWERS: Record<InvitationAnswer['answer'], string> = {
  accepted: 'accepted',
  declined: 'declined',
  tentative: 'may come',
  counter: 'proposes another time',
}

export const isCalendarFile = ({ filename, contentType }: Pick<MailAttachment, 'filename' | 'contentType'>): boolean =>
  /^(text\/calendar|application\/ics)\b/i.test(contentType) || /\.ics$/i.test(filename)

interface Props {
  file: AttachmentChoice
  sender: Pick<MailMessage, 'fromName' | 'fromAddress'>
}
export function Invitation({ file: choice, sender }: Props) {
  const { uid, filename, index } = choice
  const [file, setFile] = useState<CalendarFile | null>(null)
  const [busy, setBusy] = useState(false)
  const read = useCallback(async () => {
    const answer = await api.mail.readCalendarFile({ uid, filename, index }).catch(() => null)
    return answer?.ok ? answer.file : null
  }, [uid, filename, index])
  useEffect(() => {
    let isHere = true
    let timer: ReturnType<typeof setTimeout> | undefined
    const show = () => void read().then((found) => isHere && found && setFile(found))
    show()
    // An Undo takes an appointment off again, several of them one by one.
    const stop = useTimeBlockStore.subscribe(() => {
      clearTimeout(timer)
      timer = setTimeout(show, SETTLED_MS)
    })
    return () => {
      isHere = false
      clearTimeout(timer)
      stop()
    }
  }, [read])
  const [first] = file?.events ?? []
  if (!file || !first) return null

  const { title, startMs, allDay, location, organizer, known, sequence } = first
  // An answer may leave out the end: the meeting is the user's own.
  const isPlainAnswer = file.answer !== null && file.answer.answer !== 'counter'
  const { durationMin } = isPlainAnswer && known?.startMs === startMs ? known : first
  const more = file.events.length - 1
  const host = (organizer?.toLowerCase() === sender.fromAddress.toLowerCase() && sender.fromName) || organizer
  const missing = file.events.some((event) => !event.known && !event.isOff)
  const take = async () => {
    setBusy(true)
    await takeCalendarFile(file)
    setFile(await read())
    setBusy(false)
  }
  const lastDay = startMs + (durationMin - 1) * 60_000
  const days = [...new Set([startMs, lastDay].map(formatLongWeekday))].join(' – ')
  const when = allDay ? days : formatDayTimeRange(startMs, durationMin, Date.now())
  if (file.answer) {
    const { name, answer } = file.answer
    return (
      <section className={styles.invitation} aria-label="Calendar">
        <div>
          <strong>
            {name} {ANSWERS[answer]}
          </strong>
          <p>{[title, when].join(' · ')}</p>
        </div>
      </section>
    )
  }
  const action = () => {
    if (file.cancelled) return file.events.some((event) => event.known) ? 'Take it off my calendar' : null
    if (file.events.some(isMoved) || file.dropped.length) return 'Move it on my calendar'
    if (file.events.some(isReworded)) return 'Change it on my calendar'
    return missing ? 'Add to my calendar' : null
  }
  const label = action()
  const isOutdated = known !== null && sequence < known.sequence
  const isOff = file.events.every((event) => event.isOff)
  const state = isOff ? 'It has been called off' : isOutdated ? 'A newer version is on your calendar' : 'On your calendar'
  return (
    <section className={styles.invitation} aria-label="Calendar">
      <div>
        <strong>{file.cancelled ? `Cancelled: ${title}` : title}</strong>
        <p>{[when, location, organizer && `from ${host}`].filter(Boolean).join(' · ')}</p>
        {more > 0 && <p>and {counted(more, 'more event')}</p>}
      </div>
      {label ? (
        <Button tone="soft" icon="event" disabled={busy} onClick={() => void take()}>
          {label}
        </Button>
      ) : (
        <span>{file.cancelled ? 'Not on your calendar' : state}</span>
      )}
    </section>
  )
}
