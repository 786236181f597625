// How an area fills a place of the window's frame. Its slots.tsx exports `slots`; these load with the first paint, so keep them light.
import type { ComponentType } from 'react'

export type SlotPlace =
  'top-start' | 'top-middle' | 'top-end' | 'sidebar' | 'beside-sidebar' | 'assistant' | 'tray' | 'footer-start' | 'footer-end'

export interface Slot {
  name: string
  place: SlotPlace
  /** Lower comes first. */
  order: number
  component: ComponentType<{ fullBleed: boolean }>
}
