import type { Overlay } from '../view/overlay.ts'
import { useOpenMenu } from './openMenu.ts'

const useOpen = () => useOpenMenu((state) => state.menu !== null)

export const overlays: Overlay[] = [{ name: 'opened-menu', layer: 'menu', load: () => import('./OpenedMenu.tsx'), useOpen }]
