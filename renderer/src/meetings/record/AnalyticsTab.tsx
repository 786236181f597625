// Who spoke how much.
import type { CSSProperties } from 'react'
import { formatElapsed, type TranscriptSegment } from '../../../../shared/meetings/records.ts'
import { speakersOf } from './model.ts'
import styles from './record.module.css'

export function AnalyticsTab({ segments }: { segments: readonly TranscriptSegment[] }) {
  const speakers = speakersOf(segments).sort((a, b) => b.talkMs - a.talkMs)
  const total = speakers.reduce((sum, { talkMs }) => sum + talkMs, 0)
  if (!total) return <p className={styles.quiet}>Talk time is measured from a transcript with times.</p>
  return (
    <section className={styles.group}>
      <h3>Talk time</h3>
      <ul className={styles.talk}>
        {speakers.map(({ name, series, talkMs, lines }) => {
          const share = Math.round((talkMs / total) * 100)
          return (
            <li key={name} style={{ '--speaker': `var(--series-${series})`, '--share': `${share}%` } as CSSProperties}>
              <span>{name}</span>
              <small>
                {formatElapsed(talkMs)} · {share}% · {lines} {lines === 1 ? 'line' : 'lines'}
              </small>
              <i />
            </li>
          )
        })}
      </ul>
    </section>
  )
}
