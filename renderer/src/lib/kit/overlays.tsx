import type { Overlay } from '../view/overlay.ts'

export const overlays: Overlay[] = [{ name: 'tooltip', layer: 'metrics', load: () => import('./Tooltip.tsx') }]
