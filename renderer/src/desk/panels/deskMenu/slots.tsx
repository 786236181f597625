import type { Slot } from '../../../lib/view/slot.ts'
import { OpenDeskPlace } from './OpenDeskPlace.tsx'

export const slots: Slot[] = [{ name: 'desk-place', place: 'top-middle', order: 12, component: OpenDeskPlace }]
