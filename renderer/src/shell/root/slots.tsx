import type { Slot } from '../../lib/view/slot.ts'
import { Brand } from './Brand.tsx'

export const slots: Slot[] = [{ name: 'brand', place: 'top-start', order: 10, component: Brand }]
