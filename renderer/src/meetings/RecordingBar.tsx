// Says on every screen that a meeting is being recorded, and ends it.
import { useEffect, useReducer } from 'react'
import { formatElapsed } from '../../../shared/meetings/records.ts'
import { Button } from '../lib/kit/Button.tsx'
import styles from './RecordingBar.module.css'
import { stopQuickRecording, useRecording } from './recording.ts'

export default function RecordingBar() {
  const { status, title, startedAt } = useRecording()
  const [, tick] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    const clock = setInterval(tick, 1000)
    return () => clearInterval(clock)
  }, [])
  return (
    <div className={styles.bar} role="status" data-testid="recording-bar">
      <i />
      <div>
        <strong>
          Recording {title || 'this meeting'} · {formatElapsed(Date.now() - startedAt)}
        </strong>
        <small>Ombrix can hear you, not them — system audio unavailable, mic only.</small>
      </div>
      <Button icon="stop" disabled={status === 'saving'} onClick={() => void stopQuickRecording()}>
        Stop
      </Button>
    </div>
  )
}
