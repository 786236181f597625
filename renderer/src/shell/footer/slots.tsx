import type { Slot } from '../../lib/view/slot.ts'
import { FooterEnd, FooterStart } from './Footer.tsx'

export const slots: Slot[] = [
  { name: 'footer-start', place: 'footer-start', order: 10, component: FooterStart },
  { name: 'footer-end', place: 'footer-end', order: 10, component: FooterEnd },
]
