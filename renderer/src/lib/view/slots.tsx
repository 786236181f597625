import { HistoryControls } from './HistoryControls.tsx'
import type { Slot } from './slot.ts'

export const slots: Slot[] = [{ name: 'history', place: 'top-start', order: 20, component: HistoryControls }]
