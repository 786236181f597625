import { defineScreen } from '../lib/view/screen.ts'

declare module '../lib/view/views.ts' {
  interface ViewKinds {
    'brain-home': object
    'people-dashboard': object
  }
}

export const screens = [
  defineScreen('home', () => import('./HomeScreen.tsx'), { warm: true }),
  defineScreen('brain-home', () => import('./BrainHome.tsx')),
  defineScreen('people-dashboard', () => import('./PeopleDashboard.tsx')),
]
