// How slides and their elements come in while presenting.
export const SLIDE_TRANSITIONS = [
  { value: 'none', label: 'No transition' },
  { value: 'morph', label: 'Morph' },
  { value: 'fade', label: 'Fade' },
  { value: 'push', label: 'Push' },
  { value: 'wipe', label: 'Wipe' },
] as const
export const ENTRANCES = [
  { value: 'none', label: 'No animation' },
  { value: 'fade', label: 'Fade in' },
  { value: 'rise', label: 'Rise' },
  { value: 'zoom', label: 'Zoom in' },
] as const

export const MORPH_MS = 600
export const ENTRANCE_MS = 450
/** From one place in the order to the next. */
export const STAGGER_MS = 350
