import { defineScreen } from '../lib/view/screen.ts'

export const screens = [
  defineScreen('projects', () => import('./PlansView.tsx')),
  // A room that is no plan shows its desk here, which runs on behind the sidebar.
  defineScreen('project-dashboard', () => import('./PlanPlace.tsx'), { fullBleed: true }),
]
