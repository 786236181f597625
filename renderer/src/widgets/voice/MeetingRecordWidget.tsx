// The record of a meeting on its desk: what came out of it, with the way back to each moment.
import { useEffect, useState } from 'react'
import { type BriefSpan, formatElapsed, type MeetingRecord } from '../../../../shared/meetings/records.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { bySection, openMeetingRecord } from '../../meetings/index.ts'
import styles from './meetingRecord.module.css'

function Span({ span, meetingId }: { span: BriefSpan; meetingId: string }) {
  const { tier, text, segmentId, startMs } = span
  if (tier === 'heard' && segmentId) {
    const time = formatElapsed(startMs ?? 0)
    return (
      <button
        type="button"
        className={styles.heard}
        data-tip={`Heard at ${time} — open the moment in the Thread`}
        onClick={() => openMeetingRecord(meetingId, segmentId)}
      >
        <span>[{time}]</span> {text}
      </button>
    )
  }
  if (tier === 'yours') return text
  return (
    <span className={styles.quiet} data-tip="Inferred — the machine's reading, no transcript anchor">
      {text}
    </span>
  )
}

export default function MeetingRecordWidget({ widget, inline }: WidgetBodyProps) {
  const id = widget.content.trim()
  const [read, setRead] = useState<{ id: string; meeting: MeetingRecord | null } | null>(null)
  useEffect(() => {
    if (!id) return
    let isWanted = true
    void api.meetings
      .get(id)
      .catch(() => null)
      .then((meeting) => isWanted && setRead({ id, meeting }))
    return () => {
      isWanted = false
    }
  }, [id])
  const isRead = read?.id === id
  const meeting = isRead ? read.meeting : null
  const spans = meeting?.record?.spans ?? []
  const state = () => {
    if (!id || (isRead && !meeting)) return 'This meeting is gone — the Record went with it.'
    if (!isRead) return 'Loading…'
    return spans.length ? null : 'No Record yet — it is written at wrap-up, from your notes and the attributed transcript.'
  }
  const message = state()
  return (
    <WidgetBodyFrame
      widget={widget}
      label={meeting?.title || 'Meeting Record'}
      inline={inline}
      aside={
        meeting && (
          <Button small tone="plain" data-tip="Open this meeting in OmbrixCall" onClick={() => openMeetingRecord(meeting.id)}>
            Open →
          </Button>
        )
      }
    >
      {message && <p className={styles.quiet}>{message}</p>}
      {bySection(spans).map(([section, own]) => (
        <section key={section} className={styles.section}>
          <h4>{section}</h4>
          <ul>
            {own.map((span, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: sentences of a text
              <li key={at}>
                <Span span={span} meetingId={id} />
              </li>
            ))}
          </ul>
        </section>
      ))}
    </WidgetBodyFrame>
  )
}
