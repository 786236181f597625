// The keys of voice input, in the whole window: hold them and speak, or press them to begin and to end.
import { api } from '../../lib/api/index.ts'
import { fetchVoicePrefs, voicePrefsNow } from '../store/speech.ts'
import {
  dropVoiceCapture,
  endsBySilence,
  finishVoiceCapture,
  isCapturing,
  releaseVoiceCapture,
  startVoiceCapture,
  toggleVoiceCapture,
} from './capture.ts'
import { offerToSpeak } from './speakBack.ts'
import { useVoiceInputStore } from './voiceStore.ts'

const isListening = () => useVoiceInputStore.getState().phase === 'listening'

export async function listenForVoiceKeys(): Promise<void> {
  offerToSpeak()
  // Elsewhere the system itself takes its own key together with Shift and Space.
  const isMac = api.platform === 'darwin'
  const [held, heldName] = isMac ? (['metaKey', 'Meta'] as const) : (['ctrlKey', 'Control'] as const)
  await fetchVoicePrefs()
  addEventListener('keydown', (event) => {
    if (event.code === 'Space' && event[held] && event.shiftKey && !event.altKey) {
      event.preventDefault()
      if (event.repeat) return
      void (voicePrefsNow().commandMode === 'click-toggle' ? toggleVoiceCapture() : startVoiceCapture())
    } else if (event.key === 'Escape' && isListening()) {
      event.preventDefault()
      dropVoiceCapture()
    }
  })
  addEventListener('keyup', ({ code, key }) => {
    if ((code === 'Space' || key === heldName || key === 'Shift') && isCapturing()) void releaseVoiceCapture()
  })
  // The keys of a hold would be let go of unseen.
  addEventListener('blur', () => {
    if (isListening() && !endsBySilence()) void finishVoiceCapture()
  })
}
