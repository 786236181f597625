import { defineScreen } from '../lib/view/screen.ts'

declare module '../lib/view/views.ts' {
  interface ViewKinds {
    'my-desk': object
  }
}

export const screens = [
  defineScreen('rooms', () => import('./RoomsIndexView.tsx'), { warm: true }),
  defineScreen('desks', () => import('./DesksIndexView.tsx'), { warm: true }),
  defineScreen('my-desk', () => import('./MyDesk.tsx')),
  defineScreen('all-tasks', () => import('./allDesks/AllDesksView.tsx')),
  defineScreen('attention', () => import('./attention/AttentionView.tsx')),
  defineScreen('shared', () => import('./shared/SharedIndexView.tsx')),
  defineScreen('trash', () => import('./trash/TrashView.tsx')),
]
