// Says on every screen that a meeting is being recorded, whether anything is heard, and ends it.
import { useEffect, useReducer } from 'react'
import { formatElapsed } from '../../../shared/meetings/records.ts'
import { Button } from '../lib/kit/Button.tsx'
import { join } from '../lib/kit/join.ts'
import { tell } from '../lib/prompt/prompts.ts'
import { FloatingCard } from '../lib/view/FloatingCard.tsx'
import { litBars } from './audio/level.ts'
import styles from './RecordingBar.module.css'
import { microphoneSettingsPlace, useMeetingCaptureStore } from './recording.ts'

const SILENT_MS = 3000
const BAR_HEIGHTS = [6, 8.5, 11, 13.5, 16]

export default function RecordingBar() {
  const { status, title, startedAt, mode, moments, micPeak, micSilentMs, markMoment, stop } = useMeetingCaptureStore()
  const [, tick] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    const clock = setInterval(tick, 1000)
    return () => clearInterval(clock)
  }, [])
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key.toLowerCase() !== 'm' || !event.shiftKey || !(event.ctrlKey || event.metaKey)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      markMoment()
    }
    addEventListener('keydown', onKey, true)
    return () => removeEventListener('keydown', onKey, true)
  }, [markMoment])
  return (
    <FloatingCard priority="call" className={styles.bar} role="status" data-testid="recording-bar">
      <i />
      <div>
        <strong>
          Recording {title || 'this meeting'} · {formatElapsed(startedAt ? Date.now() - startedAt : 0)}
        </strong>
        <small>
          {mode === 'both'
            ? 'Your mic + this machine’s audio — transcribed on this machine, never uploaded.'
            : 'Ombrix can hear you, not them — system audio unavailable, mic only.'}
        </small>
      </div>
      <LevelMeter peak={micPeak} silentMs={micSilentMs} />
      <Button tone="plain" icon="flag" aria-label="Mark this moment" data-tip="Mark this moment (Ctrl Shift M)" onClick={markMoment}>
        {moments.length > 0 && moments.length}
      </Button>
      <Button icon="stop" disabled={status === 'saving'} onClick={() => void stop()}>
        Stop
      </Button>
    </FloatingCard>
  )
}

export function LevelMeter({ peak, silentMs }: { peak: number; silentMs: number }) {
  if (silentMs >= SILENT_MS) {
    return (
      <span className={styles.silent} data-tip="Every sample from the microphone is zero: the system does not let Ombrix hear it.">
        No sound is reaching Ombrix
        <Button small onClick={() => void tell({ title: 'Microphone settings', body: microphoneSettingsPlace() })}>
          Microphone settings
        </Button>
      </span>
    )
  }
  const label = peak > 0 ? 'Ombrix can hear you' : 'Listening'
  return (
    <span role="img" aria-label={label} data-tip={peak > 0 ? label : 'Listening…'} className={styles.level}>
      {BAR_HEIGHTS.map((height, at) => (
        <b key={height} className={join(at < litBars(peak) && styles.lit)} style={{ height }} />
      ))}
    </span>
  )
}
