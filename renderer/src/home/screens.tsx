import { defineScreen } from '../lib/view/screen.ts'

export const screens = [defineScreen('home', () => import('./HomeScreen.tsx'), { warm: true })]
