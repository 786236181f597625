import { defineScreen } from '../lib/view/screen.ts'

export const screens = [defineScreen('insights', () => import('./insights/FocusInsightsView.tsx'))]
