import { defineScreen } from '../lib/view/screen.ts'

export const screens = [defineScreen('mail', () => import('./MailView.tsx'))]
