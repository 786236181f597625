// The light of the hour: a few values that the paper of the desk turns into a faint tint.

export interface TimeOfDayTint {
  /** The share of the day that has passed. */
  phase: number
  hue: number
  warmth: number
  /** Per cent from the left. */
  sunX: number
  sunOpacity: number
  label: string
}

/** From an hour on: hue and warmth there, and how far both go until the next one. */
const SPANS = [
  { from: 6, to: 9, hue: [210, 100], warmth: [0.25, 0.65], label: 'Morning' },
  { from: 9, to: 12, hue: [100, 50], warmth: [0.65, 0.9], label: 'Late morning' },
  { from: 12, to: 15, hue: [50, 40], warmth: [0.9, 0.9], label: 'Midday' },
  { from: 15, to: 18, hue: [40, 25], warmth: [0.85, 0.75], label: 'Afternoon' },
  { from: 18, to: 20, hue: [25, 15], warmth: [0.75, 0.4], label: 'Dusk' },
] as const
const between = ([start, end]: readonly [number, number], share: number) => start + (end - start) * share

export function timeOfDayTint(date = new Date()): TimeOfDayTint {
  const hour = date.getHours() + date.getMinutes() / 60
  const phase = hour / 24
  const span = SPANS.findLast(({ from }) => hour >= from)
  if (!span || hour > 20) {
    const label = hour > 20 && hour < 23 ? 'Evening' : hour < 5 ? 'Late night' : 'Night'
    return { phase, hue: 250, warmth: 0.05, sunX: 50, sunOpacity: 0, label }
  }
  const share = (hour - span.from) / (span.to - span.from)
  const course = (hour - 6) / 14
  return {
    phase,
    hue: between(span.hue, share),
    warmth: between(span.warmth, share),
    sunX: 100 * course,
    sunOpacity: 0.45 * (1 - (2 * course - 1) ** 2),
    label: hour < 7.5 ? 'Dawn' : span.label,
  }
}

export function applyTimeOfDayTint({ hue, warmth, phase, sunX, sunOpacity }: TimeOfDayTint) {
  if (typeof document === 'undefined') return
  const values = {
    '--tod-hue': String(Math.round(hue)),
    '--tod-warmth': warmth.toFixed(3),
    '--tod-phase': phase.toFixed(4),
    '--tod-sun-x': `${sunX.toFixed(1)}%`,
    '--tod-sun-opacity': sunOpacity.toFixed(3),
  }
  for (const [name, value] of Object.entries(values)) document.documentElement.style.setProperty(name, value)
}
