import type { Slot } from '../../lib/view/slot.ts'
import { FocusBell } from './FocusBell.tsx'

export const slots: Slot[] = [{ name: 'focus-bell', place: 'top-end', order: 30, component: FocusBell }]
