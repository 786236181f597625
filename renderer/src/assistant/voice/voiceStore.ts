// What voice input is doing, for the button and the note beside it.
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

interface VoiceInput {
  phase: 'idle' | 'listening' | 'transcribing'
  /** Why the last try came to nothing; stands until it is dismissed or the next try. */
  error: string | null
  clearError(): void
}
export const useVoiceInputStore = createWindowStore<VoiceInput>((set) => ({
  phase: 'idle',
  error: null,
  clearError: () => set({ error: null }),
}))
export const showPhase = (phase: VoiceInput['phase'], error: string | null = null): void => useVoiceInputStore.setState({ phase, error })
