import type { Slot } from '../lib/view/slot.ts'
import { BodyDoubleButton } from './bodyDouble/BodyDoubleButton.tsx'

export const slots: Slot[] = [{ name: 'body-double', place: 'top-end', order: 35, component: BodyDoubleButton }]
