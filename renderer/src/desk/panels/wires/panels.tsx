import type { DeskPanel } from '../panels.ts'
import { AutomationsPanel } from './AutomationsPanel.tsx'
import { DeskSuggestionPill } from './DeskSuggestionPill.tsx'

export const panels: DeskPanel[] = [
  { name: 'automations', component: AutomationsPanel },
  { name: 'suggestion', component: DeskSuggestionPill },
]
