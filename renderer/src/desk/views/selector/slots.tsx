import type { Slot } from '../../../lib/view/slot.ts'
import { OpenDeskView } from './OpenDeskView.tsx'

export const slots: Slot[] = [{ name: 'desk-view', place: 'top-middle', order: 20, component: OpenDeskView }]
