import { defineScreen } from '../../lib/view/screen.ts'

export const screens = [defineScreen('ombrix', () => import('./OmbrixScreen.tsx'))]
