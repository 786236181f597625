import { defineScreen } from '../../lib/view/screen.ts'

export const screens = [
  defineScreen('collaborations', () => import('./CollaborationsView.tsx')),
  defineScreen('livedoc', () => import('./LiveDocEditorView.tsx')),
  defineScreen('livefolder', () => import('./LiveFolderView.tsx')),
]
