import type { Overlay } from '../view/overlay.ts'
import { useNoticeStore } from './notices.ts'

const useOpen = () => useNoticeStore((state) => state.notice !== null)

export const overlays: Overlay[] = [{ name: 'notice-toast', layer: 'notice', load: () => import('./NoticeToast.tsx'), useOpen }]
