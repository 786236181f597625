import { defineScreen } from '../lib/view/screen.ts'

export const screens = [
  defineScreen('search', () => import('./search/SearchAskView.tsx')),
  defineScreen('knowledge', () => import('./base/KnowledgeBaseView.tsx')),
]
