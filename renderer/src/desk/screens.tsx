import { defineScreen } from '../lib/view/screen.ts'

export const screens = [defineScreen('task', () => import('./DeskScreen.tsx'), { fullBleed: true, warm: true })]
