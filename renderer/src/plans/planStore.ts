// The plan that is open. It is read anew after every change, since one date can move all others.
import type { ProjectPlan } from '../../../shared/plans/types.ts'
import { api } from '../lib/api/index.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'

interface PlanStore {
  planId: string | null
  plan: ProjectPlan | null
  error: string | null
}
export const usePlanStore = createWindowStore<PlanStore>(() => ({ planId: null, plan: null, error: null }))

let reading: Promise<void> | null = null
let held = 0
let newest = 0

/** Several calls within one step of the program read once. An older answer never replaces a newer one. */
export function reloadPlan(): Promise<void> {
  if (held) return Promise.resolve()
  reading ??= Promise.resolve().then(async () => {
    reading = null
    const { planId } = usePlanStore.getState()
    if (!planId) return
    const own = ++newest
    const isCurrent = () => own === newest && usePlanStore.getState().planId === planId
    try {
      const plan = await api.projects.plan(planId)
      if (isCurrent()) usePlanStore.setState({ plan, error: null })
    } catch (error) {
      if (isCurrent()) usePlanStore.setState({ error: messageOf(error) })
    }
  })
  return reading
}

/** Shows the plan once more only after all of these writes. */
export async function withoutReloading<T>(write: () => Promise<T>): Promise<T> {
  held++
  try {
    return await write()
  } finally {
    held--
    await reloadPlan()
  }
}

export function showPlan(plan: ProjectPlan) {
  newest++
  if (usePlanStore.getState().planId === plan.projectId) usePlanStore.setState({ plan, error: null })
}

/** Returns what closes it again. */
export function openPlan(planId: string): () => void {
  usePlanStore.setState({ planId, plan: null, error: null })
  void reloadPlan()
  return () => {
    if (usePlanStore.getState().planId === planId) usePlanStore.setState({ planId: null, plan: null, error: null })
  }
}

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))
