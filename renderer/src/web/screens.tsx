import { defineScreen } from '../lib/view/screen.ts'

declare module '../lib/view/views.ts' {
  interface ViewKinds {
    browser: object
  }
}

export const screens = [
  defineScreen('connected-app', () => import('./apps/ConnectedAppView.tsx')),
  defineScreen('browser', () => import('./view/BrowserAppView.tsx')),
]
