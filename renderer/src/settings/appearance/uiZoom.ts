// The size of the whole interface, in steps of a tenth.
import { api } from '../../lib/api/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

const KEY = 'zv.uiZoom'
export const UI_ZOOM = { least: 0.8, most: 2, step: 0.1 } as const

/** Rounded, since tenths added up would miss their value by a hair. */
const inSteps = (factor: number) => Math.min(UI_ZOOM.most, Math.max(UI_ZOOM.least, Math.round(factor * 10) / 10))

function readZoom(): number {
  const stored = readStored(KEY)
  return typeof stored === 'number' && Number.isFinite(stored) ? inSteps(stored) : 1
}

export const useUiZoom = createWindowStore<{ factor: number }>(() => ({ factor: readZoom() }))

export const applyZoom = (factor: number) => document.documentElement.style.setProperty('--zv-zoom', String(factor))

export function setUiZoom(factor: number): number {
  const next = inSteps(factor)
  useUiZoom.setState({ factor: next })
  writeStored(KEY, next)
  // Comes back to every window, this one included: two ways at once would let quick steps jump to and fro.
  api.app.setZoomFactor(next).catch(() => applyZoom(next))
  return next
}

export function stepUiZoom(direction: 'in' | 'out' | 'reset'): number {
  if (direction === 'reset') return setUiZoom(1)
  return setUiZoom(useUiZoom.getState().factor + (direction === 'in' ? UI_ZOOM.step : -UI_ZOOM.step))
}
