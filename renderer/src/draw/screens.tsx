import { defineScreen } from '../lib/view/screen.ts'

export const screens = [defineScreen('draw', () => import('./hub/DrawHub.tsx'))]
