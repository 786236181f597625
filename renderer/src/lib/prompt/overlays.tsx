import type { Overlay } from '../view/overlay.ts'
import { usePromptStore } from './prompts.ts'

const useOpen = () => usePromptStore((state) => state.req !== null)

export const overlays: Overlay[] = [{ name: 'prompt-dialog', layer: 'prompt', load: () => import('./PromptDialog.tsx'), useOpen }]
