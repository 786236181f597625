// Says that the microphone is open, or why it is not.
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { FloatingCard } from '../../lib/view/FloatingCard.tsx'
import styles from './voice.module.css'
import { useVoiceInputStore } from './voiceStore.ts'

export default function VoiceHoldIndicator() {
  const { phase, error, clearError } = useVoiceInputStore()
  return (
    <FloatingCard priority="toast" className={styles.place} role="status" data-testid="voice-input">
      {phase !== 'idle' && (
        <p className={styles.phase}>
          {phase === 'listening' ? <i /> : <SymbolIcon name="mic" size={16} />}
          {phase === 'listening' ? 'Listening — release to review' : 'Transcribing…'}
        </p>
      )}
      {error && (
        <button type="button" className={styles.error} data-tip="Dismiss" onClick={clearError}>
          {error}
        </button>
      )}
    </FloatingCard>
  )
}
