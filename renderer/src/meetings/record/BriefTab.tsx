// The Brief of a meeting: the user's own notes, and what the model made of the transcript, each with its source.
import { useState } from 'react'
import { type BriefSpan, formatElapsed, type MeetingRecord } from '../../../../shared/meetings/records.ts'
import { DEFAULT_TEMPLATE, MEETING_TEMPLATES } from '../../../../shared/meetings/templates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { bySection } from './model.ts'
import styles from './record.module.css'

function Span({ span, onJump }: { span: BriefSpan; onJump: (id: string) => void }) {
  const { tier, text, segmentId, startMs } = span
  if (tier === 'heard' && segmentId) {
    return (
      <li>
        {text}{' '}
        <button type="button" className={styles.source} data-tip="Heard here — show the line" onClick={() => onJump(segmentId)}>
          {formatElapsed(startMs ?? 0)}
        </button>
      </li>
    )
  }
  return tier === 'yours' ? (
    <li>{text}</li>
  ) : (
    <li className={styles.inferred} data-tip="Inferred — the machine's reading, no transcript anchor">
      {text}
    </li>
  )
}

interface Props {
  meeting: MeetingRecord
  canBuild: boolean
  busy: boolean
  error: string | null
  onBuild: (sections: readonly string[]) => void
  onJump: (id: string) => void
}

export function BriefTab({ meeting, canBuild, busy, error, onBuild, onJump }: Props) {
  const [template, setTemplate] = useState(DEFAULT_TEMPLATE)
  const spans = meeting.record?.spans ?? []
  const yours = spans.filter(({ tier }) => tier === 'yours')
  const others = spans.filter(({ tier }) => tier !== 'yours')
  return (
    <>
      <div className={styles.build}>
        <SelectField
          aria-label="Kind of meeting"
          value={template.id}
          onChange={(id) => setTemplate(MEETING_TEMPLATES.find((one) => one.id === id) ?? DEFAULT_TEMPLATE)}
          options={MEETING_TEMPLATES.map(({ id, name }) => ({ value: id, label: name }))}
        />
        <Button
          tone="soft"
          icon="auto_awesome"
          disabled={!canBuild || busy}
          data-tip={canBuild ? undefined : 'The Record is built from a transcript with times'}
          onClick={() => onBuild(template.sections)}
        >
          {busy ? 'Building the Record…' : others.length ? 'Build the Record again' : 'Build the Record'}
        </Button>
      </div>
      {error && (
        <p className={styles.error} role="alert">
          {error}
        </p>
      )}
      {yours.length > 0 && (
        <section className={styles.group}>
          <h3>Your notes</h3>
          <ul className={styles.spans}>
            {yours.map((span, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: lines of a text
              <Span key={at} span={span} onJump={onJump} />
            ))}
          </ul>
        </section>
      )}
      {bySection(others).map(([section, own]) => (
        <section key={section} className={styles.group} data-section={section}>
          <h3>{section}</h3>
          <ul className={styles.spans}>
            {own.map((span, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: sentences of a text
              <Span key={at} span={span} onJump={onJump} />
            ))}
          </ul>
        </section>
      ))}
      {!others.length && meeting.summary && (
        <section className={styles.group}>
          <h3>Summary</h3>
          <p className={styles.summary}>{meeting.summary}</p>
        </section>
      )}
      {!spans.length && !meeting.summary && (
        <p className={styles.quiet}>
          {canBuild ? 'No Record yet. It is written from your notes and the transcript.' : 'Nothing was written down in this meeting.'}
        </p>
      )}
    </>
  )
}
