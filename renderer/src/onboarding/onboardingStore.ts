// Which tour runs, and which were seen.
import { isObject } from '../../../shared/records/common.ts'
import { api } from '../lib/api/index.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../lib/storeKit/stored.ts'
import { FIRST_TOUR, findTour, TOURS } from './tours.ts'

interface Onboarding {
  activeModuleId: string | null
  activeStep: number
  /** By tour: the version that was seen. */
  completed: Readonly<Record<string, number>>
  /** Announced as new, until it is taken or put away. */
  pendingFeatureId: string | null
  isHubOpen: boolean
  start(moduleId: string): void
  next(): void
  prev(): void
  skip(): void
  dismissPending(): void
}

const KEY = 'zv:onboarding'
function readCompleted(): Record<string, number> {
  const stored = readStored(KEY)
  const completed = isObject(stored) && isObject(stored.completed) ? stored.completed : {}
  return Object.fromEntries(Object.entries(completed).filter((entry): entry is [string, number] => typeof entry[1] === 'number'))
}

export const useOnboardingStore = createWindowStore<Onboarding>((set, get) => {
  /** Who leaves a tour has seen enough of it. */
  const finish = (id: string | null) => {
    const tour = findTour(id)
    set({ activeModuleId: null, activeStep: 0 })
    if (!tour) return
    const completed = { ...get().completed, [tour.id]: tour.version }
    set({ completed })
    writeStored(KEY, { completed })
    const progress = { modules: TOURS.filter((one) => (completed[one.id] ?? 0) >= one.version).length }
    void api.onboarding.record({ ...progress, ...(tour.id === FIRST_TOUR && { coreCompleted: true }) }).catch(() => {})
  }
  return {
    activeModuleId: null,
    activeStep: 0,
    completed: readCompleted(),
    pendingFeatureId: null,
    isHubOpen: false,
    start: (activeModuleId) => set({ activeModuleId, activeStep: 0, pendingFeatureId: null, isHubOpen: false }),
    next() {
      const { activeModuleId, activeStep } = get()
      const steps = findTour(activeModuleId)?.steps.length ?? 0
      if (activeStep + 1 < steps) set({ activeStep: activeStep + 1 })
      else finish(activeModuleId)
    },
    prev: () => set(({ activeStep }) => ({ activeStep: Math.max(0, activeStep - 1) })),
    skip: () => finish(get().activeModuleId),
    dismissPending() {
      const tour = findTour(get().pendingFeatureId)
      set({ pendingFeatureId: null })
      if (tour) finish(tour.id)
    },
  }
})
