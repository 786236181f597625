// The card of the present call, beside the work on every screen.
import { useEffect, useReducer } from 'react'
import { formatElapsed } from '../../../shared/meetings/records.ts'
import { Avatar, colourOfPerson } from '../lib/kit/Avatar.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { Check } from '../lib/kit/Check.tsx'
import { WaitingCard } from '../lib/kit/WaitingCard.tsx'
import { CallButton } from '../lib/peers/CallButton.tsx'
import { StreamSound, StreamVideo } from '../lib/peers/StreamVideo.tsx'
import styles from './CallWindow.module.css'
import { type CallStatus, calledName } from './callState.ts'
import { useCallStore } from './callStore.ts'

const STATUS_WORDS: Readonly<Partial<Record<CallStatus, string>>> = {
  calling: 'Calling…',
  connecting: 'Connecting…',
  connected: 'Connected',
}

export default function CallWindow() {
  const status = useCallStore((state) => state.status)
  return (
    <WaitingCard label="Call" testId="call-window">
      <div className={styles.card}>{status === 'incoming' ? <Ringing /> : <Call />}</div>
    </WaitingCard>
  )
}

function Ringing() {
  const { peer, media, accept, decline } = useCallStore()
  const name = calledName(peer, 'Someone')
  return (
    <>
      <div className={styles.caller}>
        <Avatar name={name} colour={colourOfPerson(peer?.handle || name)} named={false} />
        <div>
          <strong>{name}</strong>
          <p>Incoming {media} call…</p>
        </div>
      </div>
      <footer className={styles.answers}>
        <Button onClick={decline}>Decline</Button>
        <Button tone="primary" icon={media === 'video' ? 'videocam' : 'call'} onClick={() => void accept()}>
          Accept
        </Button>
      </footer>
    </>
  )
}

function Clock({ since }: { since: number }) {
  const [, tick] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    const clock = setInterval(tick, 1000)
    return () => clearInterval(clock)
  }, [])
  return <time>{formatElapsed(Date.now() - since)}</time>
}

function Call() {
  const { status, peer, media, error, connectedAt, consentAsk, remote } = useCallStore()
  return (
    <>
      <header>
        <strong>{calledName(peer, 'Call')}</strong>
        <span>· {status === 'connected' && !remote.sound ? 'Muted' : (STATUS_WORDS[status] ?? 'Call ended')}</span>
        {connectedAt !== null && <Clock since={connectedAt} />}
      </header>
      <Picture />
      {status === 'connected' && !consentAsk && <Transcription />}
      <ConsentQuestion />
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      {status !== 'ended' && <Controls withCamera={media === 'video'} />}
    </>
  )
}

function Picture() {
  const { peer, media, localStream, remoteStream, remote, cameraOff } = useCallStore()
  const name = calledName(peer, 'Call')
  const shown = media === 'video' && remote.camera && (remoteStream?.getVideoTracks().length ?? 0) > 0 ? remoteStream : null
  const own = media === 'video' && !cameraOff && (localStream?.getVideoTracks().length ?? 0) > 0 ? localStream : null
  return (
    <div className={styles.picture} data-kind={media}>
      {shown ? (
        <span className={styles.other} data-testid="other-picture">
          <StreamVideo stream={shown} />
        </span>
      ) : (
        <>
          <span className={styles.face}>
            <Avatar name={name} colour={colourOfPerson(peer?.handle || name)} named={false} />
          </span>
          {remoteStream && <StreamSound stream={remoteStream} />}
        </>
      )}
      {own && (
        <span className={styles.own} data-testid="own-picture">
          <StreamVideo stream={own} muted mirrored />
        </span>
      )}
    </div>
  )
}

function Transcription() {
  const { peer, transcribing, recordingBy, peerConsent, transcribesCalls, setTranscribesCalls, stopTranscribing } = useCallStore()
  const name = calledName(peer, 'They')
  if (!transcribing) {
    return (
      <div className={styles.line}>
        <Check checked={transcribesCalls} onChange={setTranscribesCalls} label="Transcribe my calls" />
      </div>
    )
  }
  const consent = {
    pending: `Recording · asking ${name}…`,
    declined: `Recording · only you — ${name} declined (not recorded)`,
    accepted: `Recording · you and ${name} consented`,
  }
  return (
    <div className={styles.line} role="status">
      <i />
      <span>
        {recordingBy === 'me' ? consent[peerConsent ?? 'pending'] : `${name} is transcribing this call — their machine, not yours`}
      </span>
      {recordingBy === 'me' && (
        <Button
          small
          tone="plain"
          data-tip="Stop capturing — what was recorded so far still wraps up when the call ends"
          onClick={stopTranscribing}
        >
          Stop
        </Button>
      )}
    </div>
  )
}

function ConsentQuestion() {
  const { consentAsk, answerCallConsent } = useCallStore()
  if (!consentAsk) return null
  return (
    <div className={styles.consent} role="status" data-testid="call-consent">
      <p>
        {consentAsk.byName} asked Ombrix to transcribe this call — recorded and transcribed on their machine. Decline and your voice is
        never captured; the call continues either way.
      </p>
      <div>
        <Button onClick={() => answerCallConsent('accepted')}>Yes, transcribe</Button>
        <Button onClick={() => answerCallConsent('declined')}>Not my voice</Button>
      </div>
    </div>
  )
}

function Controls({ withCamera }: { withCamera: boolean }) {
  const { status, localStream, muted, cameraOff, toggleMute, toggleCamera, hangup } = useCallStore()
  const isMissing = status === 'connected' && !localStream?.getAudioTracks().length
  return (
    <footer className={styles.controls}>
      <CallButton
        icon={muted || isMissing ? 'mic_off' : 'mic'}
        label={isMissing ? 'There is no microphone' : muted ? 'Unmute' : 'Mute'}
        off={muted}
        disabled={isMissing}
        onClick={toggleMute}
      />
      {withCamera && (
        <CallButton
          icon={cameraOff ? 'videocam_off' : 'videocam'}
          label={cameraOff ? 'Turn camera on' : 'Turn camera off'}
          off={cameraOff}
          onClick={() => void toggleCamera()}
        />
      )}
      <CallButton icon="call" label="End call" ends onClick={hangup} />
    </footer>
  )
}
