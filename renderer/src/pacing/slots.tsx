import type { Slot } from '../lib/view/slot.ts'
import { CognitiveLoadMeter } from './load/CognitiveLoadMeter.tsx'
import { SessionPlace } from './session/SessionPlace.tsx'

export const slots: Slot[] = [
  { name: 'focus-session', place: 'top-end', order: 2, component: SessionPlace },
  { name: 'cognitive-load', place: 'top-end', order: 5, component: CognitiveLoadMeter },
]
