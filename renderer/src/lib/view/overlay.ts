// How an area adds something that lies over every screen, exists once, and belongs to no screen. Its overlays.tsx exports `overlays`.
import type { ComponentType } from 'react'

/** The heights of tokens.css, lowest first. */
export const layers = {
  ground: 0,
  panel: 120,
  'floating-card': 125,
  popover: 130,
  'smart-stack': 170,
  build: 180,
  dialog: 200,
  picker: 260,
  overlay: 300,
  'overlay-picker': 310,
  prompt: 400,
  notice: 420,
  menu: 450,
  metrics: 500,
  celebration: 9999,
} as const
export type Layer = keyof typeof layers

export interface Overlay {
  name: string
  layer: Layer
  load: () => Promise<{ default: ComponentType }>
  /** A hook that says whether it shows. Its file loads when this first answers true; without it, soon after the start. */
  useOpen?: () => boolean
}
