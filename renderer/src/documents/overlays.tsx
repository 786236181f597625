import { useDocHistoryStore } from '../lib/documents/history.ts'
import type { Overlay } from '../lib/view/overlay.ts'

const useOpen = () => useDocHistoryStore((state) => state.docId !== null)

export const overlays: Overlay[] = [{ name: 'document-versions', layer: 'dialog', load: () => import('./DocVersionHistory.tsx'), useOpen }]
