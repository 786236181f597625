import { defineScreen } from '../lib/view/screen.ts'

export const screens = [defineScreen('meetings', () => import('./MeetingsScreen.tsx'))]
