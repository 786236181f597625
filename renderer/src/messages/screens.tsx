import { defineScreen } from '../lib/view/screen.ts'

declare module '../lib/view/views.ts' {
  interface ViewKinds {
    'messages-feed': object
  }
}

export const screens = [
  defineScreen('messages', () => import('./MessagesView.tsx')),
  defineScreen('messages-feed', () => import('./feed/FlowView.tsx')),
  defineScreen('inbox', () => import('./inbox/InboxView.tsx')),
]
