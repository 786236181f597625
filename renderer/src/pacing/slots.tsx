import type { Slot } from '../lib/view/slot.ts'
import { CognitiveLoadMeter } from './load/CognitiveLoadMeter.tsx'

export const slots: Slot[] = [{ name: 'cognitive-load', place: 'top-end', order: 5, component: CognitiveLoadMeter }]
