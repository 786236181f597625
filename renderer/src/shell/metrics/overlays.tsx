import type { Overlay } from '../../lib/view/overlay.ts'
import { useMetricsStore } from './metricsStore.ts'

const useOpen = () => useMetricsStore((state) => state.visible)

export const overlays: Overlay[] = [{ name: 'metrics', layer: 'metrics', load: () => import('./MetricsOverlay.tsx'), useOpen }]
