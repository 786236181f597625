import { defineScreen } from '../../lib/view/screen.ts'

// Shown where no page of the segment is named: each of these has a screen of its own.
export const screens = [
  defineScreen('ombridesk', () => import('./DeskSegment.tsx')),
  defineScreen('ombripeople', () => import('./PeopleSegment.tsx')),
  defineScreen('zuderuvoze', () => import('./BrainSegment.tsx')),
]
