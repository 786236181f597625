import type { Slot } from '../../lib/view/slot.ts'
import { PlaceTitle } from './PlaceTitle.tsx'
import { TeamPresence } from './TeamPresence.tsx'

export const slots: Slot[] = [
  { name: 'place-title', place: 'top-middle', order: 10, component: PlaceTitle },
  { name: 'team-presence', place: 'top-end', order: 40, component: TeamPresence },
]
