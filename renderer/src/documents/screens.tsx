import { defineScreen } from '../lib/view/screen.ts'

export const screens = [
  defineScreen('documents', () => import('./hub/DocumentsView.tsx'), { warm: true }),
  defineScreen('document', () => import('./hub/DocumentOpen.tsx'), { warm: true }),
  defineScreen('mdext', () => import('./external/ExternalMdEditorView.tsx')),
  defineScreen('office', () => import('./hub/OfficeScreen.tsx')),
]
