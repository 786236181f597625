// What a question to AI is doing: at work, with a way to stop it, or why it failed.
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import styles from './ai.module.css'

interface AiProgressProps {
  busy: boolean
  error: string | null
  onStop: () => void
  working?: string
}

export function AiProgress({ busy, error, onStop, working = 'Working on it' }: AiProgressProps) {
  if (busy) {
    return (
      <div className={styles.working}>
        <p role="status">
          <SymbolIcon name="autorenew" size={16} /> {working}
        </p>
        <Button small onClick={onStop}>
          Stop
        </Button>
      </div>
    )
  }
  return error ? (
    <p role="alert" className={styles.error}>
      {error}
    </p>
  ) : null
}
