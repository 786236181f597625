import { defineScreen } from '../lib/view/screen.ts'

export const screens = [defineScreen('connected-app', () => import('./apps/ConnectedAppView.tsx'))]
