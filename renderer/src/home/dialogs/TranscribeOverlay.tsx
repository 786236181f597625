// Says it once, keeps it as text: a recording that becomes a voice note on a desk or a document.
import { useCallback, useEffect, useRef, useState } from 'react'
import { formatElapsed } from '../../../../shared/meetings/records.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { Row } from '../../lib/kit/Row.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { findNamed } from '../../lib/page/FindField.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { listOpenDesks } from '../../lib/services/deskNodes.ts'
import { putOnDesk } from '../../lib/services/putOnDesk.ts'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { saveMeetingTranscriptDoc, transcribeRecording } from '../../meetings/index.ts'
import { EMPTY_NOTE } from '../../widgets/index.ts'
import { keepSound, recordSpeech, type Sound, type SpeechRecording } from './speech.ts'
import styles from './TranscribeOverlay.module.css'

interface Heard {
  transcript: string
  fileId: string
  durationSec: number
  /** Empty where it is not known. */
  language: string
}
const NOTHING: Heard = { transcript: '', fileId: '', durationSec: 0, language: '' }
type State = { at: 'recording' | 'transcribing' } | ({ at: 'wrapup' } & Heard) | { at: 'error'; message: string; canRetry: boolean }

const MOST_DESKS = 12
const PREVIEW = 180
const DEFAULT_NAME = 'Transcription'
const reasonOf = (fault: unknown) => (fault instanceof Error && fault.message) || String(fault)
const refusal = (fault: unknown) =>
  `Microphone access denied or unavailable: ${reasonOf(fault)}. On macOS: System Settings, Privacy & Security, Microphone, allow OmbrixDesk.`

/** Nobody sees it any more, and nothing that was said is lost. */
const keepUnseen = (sound: Sound) =>
  keepSound(sound).then(
    () => showNotice({ text: 'Your recording is in Files.', icon: 'mic' }, 8000),
    (fault) => showNotice({ text: `Your recording could not be saved: ${reasonOf(fault)}`, icon: 'error' }, 12_000),
  )

function Clock({ since }: { since: number }) {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  return (
    <span className={styles.clock} data-testid="home-transcribe-timer">
      {formatElapsed(now - since)}
    </span>
  )
}

export function TranscribeOverlay({ onClose }: { onClose: () => void }) {
  const [organisation] = useState(() => useOrgStore.getState().activeOrgId)
  // What was heard and not put anywhere when the window closed is there again, in place of a new recording.
  const [heard, setHeard, forgetHeard] = useKeptWords(`transcript ${organisation}`, NOTHING)
  const [isLeft] = useState(heard.transcript !== '')
  const [state, setState] = useState<State>(isLeft ? { at: 'wrapup', ...heard } : { at: 'recording' })
  const [recording, setRecording] = useState<SpeechRecording | null>(null)
  const [caption, setCaption] = useState('')
  const [name, setName] = useState(DEFAULT_NAME)
  const [query, setQuery] = useState<string | null>(null)
  const [busy, setBusy] = useState(false)
  const sound = useRef<Sound | null>(null)
  const nodes = useNodeStore((store) => store.nodes)
  const fail = useCallback((message: string, canRetry = false) => setState({ at: 'error', message, canRetry }), [])

  /** Begins again where it failed: what is kept in Files is not kept twice. */
  const transcribe = useCallback(
    async (own: Sound) => {
      setState({ at: 'transcribing' })
      let fileId: string
      try {
        fileId = await keepSound(own)
      } catch (fault) {
        return fail(`Could not save the recording: ${reasonOf(fault)}`, true)
      }
      const heard = await transcribeRecording(own.bytes, own.mimeType).catch((fault) => ({ ok: false as const, error: reasonOf(fault) }))
      if (!heard.ok) return fail(`The recording is safe in Files, but transcription failed: ${heard.error}`, true)
      const { transcript, language } = heard
      const words: Heard = { transcript: transcript.trim(), fileId, language: language ?? '', durationSec: Math.round(own.ms / 1000) }
      setHeard(words)
      setState({ at: 'wrapup', ...words })
    },
    [fail, setHeard],
  )

  useEffect(() => {
    if (isLeft) return
    let isHere = true
    let own: SpeechRecording | null = null
    recordSpeech(setCaption).then(
      (started) => {
        // Allowed only after the dialog had gone: nothing is recorded that nobody asked for.
        if (!isHere) return started.stop()
        own = started
        setRecording(started)
        started.ended.then(
          (taken) => {
            sound.current = taken
            void (isHere ? transcribe(taken) : keepUnseen(taken))
          },
          (fault) => fail(`Could not save the recording: ${reasonOf(fault)}`),
        )
      },
      (fault) => isHere && fail(refusal(fault)),
    )
    return () => {
      isHere = false
      own?.stop()
    }
  }, [transcribe, fail, isLeft])

  const end = () => {
    forgetHeard()
    onClose()
  }
  const close = async () => {
    const isUnsaved = state.at === 'error' && sound.current && !sound.current.fileId
    const question =
      state.at === 'wrapup' && state.transcript
        ? { title: 'Discard this transcript?', body: 'The recording stays in Files.' }
        : isUnsaved && { title: 'Discard this recording?', body: 'It could not be saved to Files yet.' }
    if (question && !(await askToConfirm({ ...question, confirmLabel: 'Discard', danger: true }))) return
    if (isUnsaved) void sound.current?.growing.forget()
    if (state.at === 'transcribing') {
      showNotice({ text: 'Your recording is in Files. Its words come with the next “Transcribe”.', icon: 'mic' }, 8000)
    }
    // What could not be put in its place, or is still being heard, is there next time.
    if (state.at === 'error' || state.at === 'transcribing') onClose()
    else end()
  }
  const title = name.trim() || DEFAULT_NAME
  const once = (work: () => Promise<unknown>) => async () => {
    if (busy) return
    setBusy(true)
    await work()
    setBusy(false)
  }
  const toDesk = ({ transcript, fileId, durationSec, language }: Heard, deskId: string) =>
    once(async () => {
      try {
        const content = JSON.stringify({ ...EMPTY_NOTE, fileId, transcript, language: language || null, durationSec })
        await putOnDesk(deskId, { kind: 'voice-recorder', title, content })
      } catch (fault) {
        return fail(`Could not place the widget on that desk: ${reasonOf(fault)}`)
      }
      end()
      openDeskById(deskId)
    })
  const toDocuments = ({ transcript }: Heard) =>
    once(async () => {
      const id = await saveMeetingTranscriptDoc(title, transcript, null)
      if (!id) return fail('Could not create the transcript document. The recording is safe in Files.')
      end()
      useViewStore.getState().goDocument(id)
    })

  const newest = listOpenDesks(nodes).sort((a, b) => b.updatedAt - a.updatedAt)
  const desks = findNamed(newest, query ?? '', ({ title }) => title).slice(0, MOST_DESKS)
  const isRecording = state.at === 'recording'
  return (
    <Dialog
      title="Transcribe"
      width={520}
      z={260}
      onClose={() => void close()}
      testId="home-transcribe-overlay"
      corner={isRecording && recording ? <Clock since={recording.startedAt} /> : undefined}
      actions={
        <>
          {query !== null && (
            <Button tone="plain" onClick={() => setQuery(null)}>
              Back
            </Button>
          )}
          <Button onClick={() => void close()}>Close</Button>
          {isRecording && (
            <Button tone="primary" disabled={!recording} data-testid="home-transcribe-stop" onClick={() => recording?.stop()}>
              Stop
            </Button>
          )}
          {state.at === 'error' && state.canRetry && sound.current && (
            <Button tone="primary" data-testid="home-transcribe-retry" onClick={() => sound.current && void transcribe(sound.current)}>
              Try again
            </Button>
          )}
        </>
      }
    >
      {isRecording && (
        <div className={styles.parts} data-testid="home-transcribe-recording">
          <p>Recording. Speak naturally; the transcript comes when you stop.</p>
          {caption && <p className={styles.words}>{caption.slice(-PREVIEW)}</p>}
        </div>
      )}
      {state.at === 'transcribing' && (
        <p role="status" data-testid="home-transcribe-busy">
          Transcribing…
        </p>
      )}
      {state.at === 'error' && (
        <p role="alert" data-testid="home-transcribe-error">
          {state.message}
        </p>
      )}
      {state.at === 'wrapup' && query === null && (
        <div className={styles.parts} data-testid="home-transcribe-wrapup">
          <TextField aria-label="Transcription name" data-testid="home-transcribe-title" value={name} onChange={setName} />
          <p className={styles.words}>{state.transcript || <span className={styles.quiet}>Silence. Nothing was heard.</span>}</p>
          <div>
            <p className={styles.quiet}>Keep it where?</p>
            <Row
              icon="desk"
              tone="sky"
              label="On a desk"
              detail="A voice widget there: replay, clean up, pull out tasks"
              disabled={busy}
              data-testid="home-transcribe-to-desk"
              onClick={() => setQuery('')}
            />
            <Row
              icon="description"
              tone="purple"
              label="In Documents"
              detail="A transcript document; the recording stays in Files"
              disabled={busy}
              data-testid="home-transcribe-to-documents"
              onClick={toDocuments(state)}
            />
          </div>
        </div>
      )}
      {state.at === 'wrapup' && query !== null && (
        <div className={styles.parts} data-testid="home-transcribe-desk-picker">
          <TextField autoFocus aria-label="Search desks…" placeholder="Search desks…" value={query} onChange={setQuery} />
          <div className={styles.desks}>
            {desks.map(({ id, title: label }) => (
              <Row
                key={id}
                icon="desk"
                label={label || 'Untitled desk'}
                disabled={busy}
                data-testid={`home-transcribe-desk-${id}`}
                onClick={toDesk(state, id)}
              />
            ))}
            {!desks.length && <p className={styles.quiet}>No desks match.</p>}
          </div>
        </div>
      )}
    </Dialog>
  )
}
