// What was said, line by line, with a bar over the whole length to move in it.
import { type CSSProperties, type MouseEvent, type ReactNode, type RefObject, useMemo } from 'react'
import { formatElapsed, type TranscriptSegment } from '../../../../shared/meetings/records.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { join } from '../../lib/kit/join.ts'
import { type Anchor, anchorsAt, lengthOf, segmentAt, speakerOf, speakersOf } from './model.ts'
import styles from './transcript.module.css'

const series = (number: number) => ({ '--speaker': `var(--series-${number})` }) as CSSProperties
const inWidth = (ms: number, total: number) => `${total ? (ms / total) * 100 : 0}%`

/** Every place where the words stand, whatever signs they hold. */
function marked(text: string, query: string): ReactNode {
  const wanted = query.toLowerCase()
  if (!wanted) return text
  const lower = text.toLowerCase()
  const parts: ReactNode[] = []
  let from = 0
  for (let at = lower.indexOf(wanted); at >= 0; at = lower.indexOf(wanted, from)) {
    parts.push(text.slice(from, at), <mark key={at}>{text.slice(at, at + wanted.length)}</mark>)
    from = at + wanted.length
  }
  return [...parts, text.slice(from)]
}

interface Props {
  segments: readonly TranscriptSegment[]
  /** For a transcript that came as a text. */
  text: string
  durationSec: number | null
  /** Stands below the words while there are no lines. */
  recording: ReactNode
  anchors: readonly Anchor[]
  speaker: string | null
  query: string
  selected: string | null
  search: RefObject<HTMLInputElement | null>
  onSpeaker: (speaker: string | null) => void
  onQuery: (query: string) => void
  onSelect: (id: string) => void
  onJump: (id: string) => void
  onAnchor: (anchor: Anchor) => void
}

export function TranscriptPane(props: Props) {
  const {
    segments,
    text,
    durationSec,
    recording,
    anchors,
    speaker,
    query,
    selected,
    search,
    onSpeaker,
    onQuery,
    onSelect,
    onJump,
    onAnchor,
  } = props
  const speakers = useMemo(() => speakersOf(segments), [segments])
  const seriesOf = new Map(speakers.map(({ name, series: number }) => [name, number]))
  const wanted = query.trim()
  const shown = segments.filter(
    (segment) => (speaker === null || speakerOf(segment) === speaker) && segment.text.toLowerCase().includes(wanted.toLowerCase()),
  )
  if (!segments.length) {
    return (
      <section className={styles.pane} aria-label="Transcript">
        <h2>Transcript</h2>
        <p className={text.trim() ? styles.text : styles.quiet}>{text.trim() || 'There is no transcript of this meeting.'}</p>
        {recording}
      </section>
    )
  }
  const total = lengthOf(segments, durationSec)
  const move = ({ clientX, currentTarget }: MouseEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect()
    const found = segmentAt(segments, Math.min(1, Math.max(0, (clientX - left) / width)) * total)
    if (found) onJump(found.id)
  }
  return (
    <section className={styles.pane} aria-label="Transcript">
      <header>
        <h2>Transcript</h2>
        <input
          ref={search}
          type="search"
          className="zv-field"
          aria-label="Search the transcript"
          placeholder="Search (/)"
          value={query}
          onChange={(event) => onQuery(event.target.value)}
        />
      </header>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the times of the lines do the same from the keyboard */}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: as above */}
      <div className={styles.timeline} data-testid="meeting-timeline" data-tip={formatElapsed(total)} onClick={move}>
        {segments.map((segment) => (
          <span
            key={segment.id}
            className={join(segment.id === selected && styles.here)}
            style={{
              ...series(seriesOf.get(speakerOf(segment)) ?? 1),
              left: inWidth(segment.startMs, total),
              width: inWidth(segment.endMs - segment.startMs, total),
            }}
          />
        ))}
      </div>
      {speakers.length > 1 && (
        <div className={styles.speakers}>
          {speakers.map(({ name, series: number }) => (
            <button
              key={name}
              type="button"
              aria-pressed={speaker === name}
              style={series(number)}
              onClick={() => onSpeaker(speaker === name ? null : name)}
            >
              <i />
              {name}
            </button>
          ))}
        </div>
      )}
      <ol className={styles.lines}>
        {shown.map((segment) => {
          const { id, startMs, confidence } = segment
          const sure = confidence === null ? 'unknown (on-device)' : `${Math.round(confidence * 100)}%`
          return (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the time in it selects the line from the keyboard
            <li
              key={id}
              data-segment={id}
              aria-current={id === selected || undefined}
              title={`Engine confidence ${sure}`}
              className={join(id === selected && styles.selected, confidence !== null && confidence < 0.5 && styles.unsure)}
              style={series(seriesOf.get(speakerOf(segment)) ?? 1)}
              onClick={() => onSelect(id)}
            >
              <button type="button" className={styles.time} data-tip="Move the timeline here" onClick={() => onJump(id)}>
                {formatElapsed(startMs)}
              </button>
              <div>
                <b>{speakerOf(segment)}</b>
                <p>{marked(segment.text, wanted)}</p>
                {anchorsAt(anchors, id).map((anchor) => (
                  <button
                    key={anchor.key}
                    type="button"
                    className={styles.anchor}
                    data-tip={
                      anchor.kind === 'heard'
                        ? `This line is the source of a Brief entry under ${anchor.target} — open it`
                        : `This line is where “${anchor.label}” was committed to — open the action item`
                    }
                    onClick={(event) => {
                      event.stopPropagation()
                      onAnchor(anchor)
                    }}
                  >
                    <SymbolIcon name={anchor.kind === 'heard' ? 'article' : 'task_alt'} size={13} />
                    {anchor.kind === 'heard' ? `In Brief · ${anchor.target}` : 'Action item'}
                  </button>
                ))}
              </div>
            </li>
          )
        })}
      </ol>
      {!shown.length && (
        <div className={styles.quiet}>
          <p>No line matches.</p>
          <Button
            small
            onClick={() => {
              onQuery('')
              onSpeaker(null)
            }}
          >
            Show the whole transcript
          </Button>
        </div>
      )}
    </section>
  )
}
