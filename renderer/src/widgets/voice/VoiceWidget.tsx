// Speak, and read it later: a recording that becomes text, a summary, and proposals for the desk.
import { useEffect, useMemo, useReducer, useRef, useState } from 'react'
import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import { formatElapsed } from '../../../../shared/meetings/records.ts'
import type { RewriteMode } from '../../../../shared/meetings/transcription.ts'
import { ProposalCardList } from '../../assistant/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Progress } from '../../lib/kit/Progress.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { widgetById } from '../../lib/stores/widgets.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { type Activity, setActivity, useVoiceActivity } from './activity.ts'
import { NotePlayer } from './NotePlayer.tsx'
import { type CaptureMode, noteText, readNote, type VoiceNote } from './note.ts'
import { keepNote, rewriteAs, startRecording, stopRecording, transcribeAgain, whileShown } from './recording.ts'
import { SendDialog } from './SendDialog.tsx'
import styles from './voice.module.css'

const MODES: readonly { value: RewriteMode; label: string }[] = [
  { value: 'summary', label: 'Summary' },
  { value: 'cleaned', label: 'Cleaned' },
  { value: 'diarised', label: 'Speakers' },
  { value: 'full', label: 'Full' },
]
const NO_CAPTION =
  'Live captions (browser STT, not stored) appear here as you speak. The authoritative transcript runs on Whisper after Stop.'

type Recording = Extract<Activity, { status: 'recording' }>

function Recorder({ activity, onStop }: { activity: Recording; onStop: () => void }) {
  const { startedAt, captureMode, stream, caption } = activity
  const [, tick] = useReducer((count: number) => count + 1, 0)
  const film = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    const clock = setInterval(tick, 1000)
    return () => clearInterval(clock)
  }, [])
  useEffect(() => {
    if (film.current) film.current.srcObject = stream
  }, [stream])
  return (
    <div className={styles.recorder} data-testid="voice-recording">
      {captureMode === 'video' && <video ref={film} className={styles.film} autoPlay muted playsInline />}
      <p className={styles.clock} role="timer" aria-label="Recording">
        <span className={styles.dot} />
        {formatElapsed(Date.now() - startedAt)}
      </p>
      {caption !== null && <p className={styles.caption}>{caption || NO_CAPTION}</p>}
      <Button tone="primary" icon="stop" onClick={onStop}>
        Stop
      </Button>
    </div>
  )
}

const busyLabel = (activity: Activity): string => {
  if (activity.status === 'transcribing') return 'Transcribing audio…'
  return activity.status === 'processing' && activity.mode === 'diarised' ? 'Identifying speakers…' : 'Cleaning up the text…'
}

function Failure({ error, reason }: { error: string; reason: string | null }) {
  return (
    <div className={styles.failure} role="alert">
      <p>{error || 'Something went wrong.'}</p>
      {reason === 'no_key' && (
        <p className={styles.hint}>Open Settings → AI · API keys to add the missing key, or switch the transcription provider to Local.</p>
      )}
    </div>
  )
}

interface PartProps {
  note: VoiceNote
  editable: boolean
  onRecord: (mode: CaptureMode) => void
}

/** A recording that has no words yet, or nothing at all. */
function Unheard({ note, editable, onRecord, failed, onRetry }: PartProps & { failed: boolean; onRetry: () => void }) {
  const { fileId, captureMode } = note
  if (!fileId && !failed) {
    return (
      <div className={styles.start}>
        <p>Record → AI transcribes, summarises, suggests tasks.</p>
        {editable && (
          <div className={styles.line}>
            <Button icon="mic" onClick={() => onRecord('audio')}>
              Voice
            </Button>
            <Button icon="videocam" onClick={() => onRecord('video')}>
              Video
            </Button>
          </div>
        )}
      </div>
    )
  }
  return (
    <>
      {!failed && <p className={styles.hint}>This recording has not been turned into text yet.</p>}
      {fileId && <NotePlayer fileId={fileId} captureMode={captureMode} />}
      {editable && (
        <div className={styles.line}>
          {fileId && (
            <Button small icon="refresh" onClick={onRetry}>
              Try again
            </Button>
          )}
          <Button small tone="plain" icon={captureMode === 'video' ? 'videocam' : 'mic'} onClick={() => onRecord(captureMode)}>
            Record new
          </Button>
        </div>
      )}
    </>
  )
}

/** What was added is offered again when Undo takes it back. */
function useOffers(widgetId: string) {
  const taken = useRef(new Map<string, ChatProposal>())
  const change = (edit: (offered: readonly ChatProposal[]) => ChatProposal[]) => {
    const widget = widgetById(widgetId)
    const now = widget && readNote(widget.content)
    if (now) void keepNote(widgetId, { ...now, proposals: edit(now.proposals) })
  }
  return {
    take: (id: string) =>
      change((offered) => {
        for (const one of offered) if (one.id === id) taken.current.set(id, one)
        return offered.filter((one) => one.id !== id)
      }),
    giveBack: (id: string) =>
      change((offered) => {
        const own = taken.current.get(id)
        return own ? [...offered.filter((one) => one.id !== id), own] : [...offered]
      }),
  }
}

function Ready({ widgetId, note, editable, onRecord, onSend }: PartProps & { widgetId: string; onSend: () => void }) {
  const activeTaskId = useNodeStore((state) => state.activeTaskId)
  const { fileId, captureMode, durationSec, language, mode, proposals } = note
  const text = noteText(note)
  const kind = captureMode === 'video' ? 'video' : 'voice'
  const { take, giveBack } = useOffers(widgetId)
  return (
    <>
      {editable && (
        <Segmented label="How the text is shown" value={mode} options={MODES} onChange={(next) => void rewriteAs(widgetId, note, next)} />
      )}
      <div className={styles.about}>
        {durationSec !== null && (
          <span>
            {formatElapsed(durationSec * 1000)}
            {language && ` · ${language}`}
          </span>
        )}
        {editable && (
          <IconButton small icon="replay" label={`Record a new ${kind} note (replaces this one)`} onClick={() => onRecord(captureMode)} />
        )}
      </div>
      <p className={styles.text}>{text || '(empty)'}</p>
      {fileId && <NotePlayer fileId={fileId} captureMode={captureMode} />}
      {editable && proposals.length > 0 && (
        <section className={styles.proposals}>
          <h4>AI proposed actions · {proposals.length}</h4>
          <ProposalCardList proposals={proposals} activeTaskId={activeTaskId} onApplied={take} onUnapplied={giveBack} onConsume={take} />
        </section>
      )}
      {editable && (
        <footer className={styles.footer}>
          <Button small icon="send" onClick={onSend}>
            Send to…
          </Button>
          <span>{text.length} chars</span>
        </footer>
      )}
    </>
  )
}

export default function VoiceWidget({ widget, inline }: WidgetBodyProps) {
  const { id, content } = widget
  const { editable } = usePresentation()
  const activity = useVoiceActivity(({ byWidget }) => byWidget[id])
  const note = useMemo(() => readNote(content), [content])
  const [sending, setSending] = useState(false)
  useEffect(() => whileShown(id), [id])

  const failure = activity?.status === 'error' ? activity : null
  const record = (mode: CaptureMode) => {
    setActivity(id, null)
    void startRecording(id, note, mode)
  }
  const retry = () => {
    setActivity(id, null)
    void transcribeAgain(id, note)
  }
  const captureMode = activity?.status === 'recording' ? activity.captureMode : note.captureMode
  return (
    <WidgetBodyFrame widget={widget} label={captureMode === 'video' ? 'Video note' : 'Voice note'} inline={inline}>
      <div className={styles.note} data-testid="voice-note">
        {activity?.status === 'recording' && <Recorder activity={activity} onStop={() => stopRecording(id)} />}
        {activity?.status === 'opening' && <p className={styles.start}>Opening the microphone…</p>}
        {(activity?.status === 'transcribing' || activity?.status === 'processing') && (
          <div className={styles.start} role="status">
            <p>{busyLabel(activity)}</p>
            <Progress label={busyLabel(activity)} />
          </div>
        )}
        {(!activity || failure) && (
          <>
            {failure && <Failure error={failure.error} reason={failure.reason} />}
            {note.transcript ? (
              <Ready widgetId={id} {...{ note, editable }} onRecord={record} onSend={() => setSending(true)} />
            ) : (
              <Unheard {...{ note, editable }} failed={failure !== null} onRecord={record} onRetry={retry} />
            )}
          </>
        )}
      </div>
      {sending && <SendDialog widget={widget} note={note} onClose={() => setSending(false)} />}
    </WidgetBodyFrame>
  )
}
