// How much a desk asks of the eye: its work widgets, weighed by their kind.

const WEIGHTS: Readonly<Record<string, number>> = {
  webview: 2,
  table: 1.5,
  sheet: 1.5,
  slides: 1.5,
  map: 1.5,
  doc: 1.5,
  calendar: 1.5,
  inbox: 1.5,
  'task-list': 1.25,
  gallery: 1.25,
  sticky: 0.5,
  field: 0.5,
  timer: 0.5,
  color: 0.5,
  calculator: 0.5,
  'task-link': 0.5,
  section: 0,
  minimap: 0,
}
export const weighWidgets = (kinds: readonly string[]): number => kinds.reduce((sum, kind) => sum + (WEIGHTS[kind] ?? 1), 0)

export interface LoadTier {
  label: string
  tone: 'good' | 'info' | 'warn' | 'bad'
  from: number
}
const TIERS: readonly LoadTier[] = [
  { label: 'Overloaded', tone: 'bad', from: 14 },
  { label: 'Busy', tone: 'warn', from: 9 },
  { label: 'Comfortable', tone: 'info', from: 5 },
]
const CALM: LoadTier = { label: 'Calm', tone: 'good', from: 0 }
export const tierOf = (load: number): LoadTier => TIERS.find(({ from }) => load >= from) ?? CALM

/** How the dot beats: not at all while the desk is calm, then quicker. */
export function pulseOf(load: number): { rings: 0 | 1 | 2; seconds: number; loud: boolean } {
  if (load >= 14) return { rings: 2, seconds: 2, loud: true }
  return load >= 9 ? { rings: 1, seconds: 4, loud: false } : { rings: 0, seconds: 0, loud: false }
}
