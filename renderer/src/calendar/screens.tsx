import { defineScreen } from '../lib/view/screen.ts'

export const screens = [defineScreen('calendar', () => import('./CalendarScreen.tsx'), { warm: true })]
