import { defineScreen } from '../lib/view/screen.ts'

declare module '../lib/view/views.ts' {
  interface ViewKinds {
    decisions: object
    assemble: object
    'brain-map': object
    agents: object
    connect: object
    recent: object
    ops: object
  }
}

export const screens = [
  defineScreen('search', () => import('./search/SearchAskView.tsx')),
  defineScreen('knowledge', () => import('./base/KnowledgeBaseView.tsx')),
  defineScreen('decisions', () => import('./decisions/DecisionsView.tsx')),
  defineScreen('assemble', () => import('./assemble/AssembleDeskView.tsx')),
  defineScreen('brain-map', () => import('./map/BrainMapView.tsx')),
  defineScreen('agents', () => import('./lists/AgentsView.tsx')),
  defineScreen('connect', () => import('./lists/ConnectView.tsx')),
  defineScreen('recent', () => import('./lists/RecentView.tsx')),
  defineScreen('ops', () => import('./lists/OpsConsoleView.tsx')),
]
