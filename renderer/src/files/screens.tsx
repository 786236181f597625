import { defineScreen } from '../lib/view/screen.ts'

export const screens = [defineScreen('files', () => import('./FilesView.tsx'), { warm: true })]
