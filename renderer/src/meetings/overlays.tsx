import type { Overlay } from '../lib/view/overlay.ts'
import { useRecording } from './recording.ts'

const useOpen = () => useRecording(({ status }) => status === 'recording' || status === 'saving')

export const overlays: Overlay[] = [
  { name: 'meeting-recording', layer: 'floating-card', load: () => import('./RecordingBar.tsx'), useOpen },
]
