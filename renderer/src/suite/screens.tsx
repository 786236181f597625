import { defineScreen } from '../lib/view/screen.ts'

export const screens = [defineScreen('suite', () => import('./SuiteHome.tsx')), defineScreen('product', () => import('./ProductPage.tsx'))]
