import { useCaptureConsoleStore } from '../../lib/services/captureConsole.ts'
import type { Overlay } from '../../lib/view/overlay.ts'

const useOpen = () => useCaptureConsoleStore((state) => state.open)

export const overlays: Overlay[] = [{ name: 'capture-console', layer: 'overlay', load: () => import('./CaptureConsole.tsx'), useOpen }]
