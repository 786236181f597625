import type { Slot } from '../../lib/view/slot.ts'
import { Tray } from './Tray.tsx'

export const slots: Slot[] = [{ name: 'open-items', place: 'tray', order: 10, component: Tray }]
