import { defineScreen } from '../lib/view/screen.ts'

declare module '../lib/view/views.ts' {
  interface ViewKinds {
    'brain-home': object
  }
}

export const screens = [
  defineScreen('home', () => import('./HomeScreen.tsx'), { warm: true }),
  defineScreen('brain-home', () => import('./BrainHome.tsx')),
]
