import type { Overlay } from '../../lib/view/overlay.ts'
import { useVoiceInputStore } from './voiceStore.ts'

const useOpen = () => useVoiceInputStore(({ phase, error }) => phase !== 'idle' || error !== null)

export const overlays: Overlay[] = [{ name: 'voice-input', layer: 'popover', load: () => import('./VoiceHoldIndicator.tsx'), useOpen }]
