// How much room rows, controls and cards take.
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { DENSITIES, type Density, oneOf } from './values.ts'

const KEY = 'zv.density'

export function applyDensity(density: Density) {
  document.documentElement.dataset.density = density
  dispatchEvent(new CustomEvent('ombri:density', { detail: density }))
}

export const useDensity = createWindowStore<{ density: Density; setDensity(density: Density): void }>((set) => ({
  density: oneOf<Density>(DENSITIES, readStored(KEY), 'comfortable'),
  setDensity(density) {
    set({ density })
    writeStored(KEY, density)
    applyDensity(density)
  },
}))
