import type { DeskPanel } from '../panels.ts'
import { DeskSuggestionPill } from './DeskSuggestionPill.tsx'

export const panels: DeskPanel[] = [{ name: 'suggestion', component: DeskSuggestionPill }]
