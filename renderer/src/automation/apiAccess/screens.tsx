import { defineScreen } from '../../lib/view/screen.ts'

export const screens = [defineScreen('api', () => import('./ApiAccessView.tsx'))]
