// What a dashboard shows until the user arranges it.
import type { HomeSurface, HomeWidgetSlot } from '../types.ts'
import { homeWidgetDef } from './catalogue.ts'
import { isReady } from './offered.ts'

/**
 * In this order they fill the grid without a gap, and in a small window the one thing to do is still seen without scrolling; in a column each, the older form of the home screen. */
const HOME = {
  main: ['agenda', 'one-thing', 'continue', 'pulse', 'where-was-i', 'quick'],
  rail: ['focus-timer', 'new-desk', 'transcribe', 'new-meeting', 'discover'],
}
/** Stand in for cards that this build does not have yet, so that no hole stays. */
const STAND_INS: Readonly<Record<string, HomeWidgetSlot>> = {
  continue: { key: 'navigator', widget: 'navigator', size: 'lg' },
}
const ICONS = ['new-desk', 'transcribe', 'new-meeting', 'discover']
const OTHERS: Readonly<Record<HomeSurface, readonly string[]>> = {
  people: ['people-home', 'att-ack', 'one-thing'],
  brain: ['continue', 'pulse', 'activity'],
}

const slotOf = (widget: string): HomeWidgetSlot => ({ key: widget, widget, size: homeWidgetDef(widget).defaultSize })
const ready = (id: string) => isReady(homeWidgetDef(id))

export function defaultHomeLayout(dashboard: 'home' | HomeSurface): HomeWidgetSlot[] {
  if (dashboard !== 'home') return OTHERS[dashboard].filter(ready).map(slotOf)
  const allIcons = ICONS.every(ready)
  const ids = [...HOME.main, ...HOME.rail].filter((id) => allIcons || !ICONS.includes(id))
  const slots = ids.flatMap((id) => (ready(id) ? [slotOf(id)] : (STAND_INS[id] ?? [])))
  return allIcons ? slots : [...slots, { key: 'shortcuts', widget: 'shortcuts', size: 'sm' }]
}

export const defaultColumns = () => ({
  main: HOME.main.map((widget) => ({ key: widget, widget })),
  rail: HOME.rail.map((widget) => ({ key: widget, widget })),
})
