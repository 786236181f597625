import type { Overlay } from '../view/overlay.ts'
import { useAsked } from './asked.ts'

export const overlays: Overlay[] = [
  { name: 'system-menu', layer: 'menu', load: () => import('./SystemMenu.tsx'), useOpen: () => useAsked((asked) => asked.menu !== null) },
  { name: 'menu-bar', layer: 'menu', load: () => import('./MenuBar.tsx'), useOpen: () => useAsked((asked) => asked.menuBar.length > 0) },
  {
    name: 'system-question',
    layer: 'prompt',
    load: () => import('./SystemQuestion.tsx'),
    useOpen: () => useAsked((asked) => asked.question !== null),
  },
  {
    name: 'file-picker',
    layer: 'prompt',
    load: () => import('./FilePicker.tsx'),
    useOpen: () => useAsked((asked) => asked.picking !== null),
  },
]
