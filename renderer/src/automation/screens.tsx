import { defineScreen } from '../lib/view/screen.ts'

export const screens = [
  defineScreen('flows', () => import('./flows/FlowsScreen.tsx')),
  defineScreen('reports', () => import('./reports/ReportsScreen.tsx')),
  defineScreen('forms', () => import('./forms/FormsScreen.tsx')),
  defineScreen('sign', () => import('./sign/SignScreen.tsx')),
  defineScreen('apps', () => import('./build/BuildScreen.tsx')),
  defineScreen('marketplace', () => import('./marketplace/MarketplaceScreen.tsx')),
]
