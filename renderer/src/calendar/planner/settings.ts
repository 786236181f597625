// How the user wants days to be planned, kept on this computer.
import { DEFAULT_PLANNER_SETTINGS, type PlannerSettings, readPlannerSettings } from '../../../../shared/planner/settings.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

const KEY = 'zv.planner'

export const usePlannerSettings = createWindowStore<PlannerSettings>(() => ({
  ...DEFAULT_PLANNER_SETTINGS,
  ...readPlannerSettings(readStored(KEY)),
}))
export const getPlannerSettings = (): PlannerSettings => usePlannerSettings.getState()

export function changePlannerSettings(part: Partial<PlannerSettings>): void {
  const next = readPlannerSettings({ ...getPlannerSettings(), ...part })
  usePlannerSettings.setState(next)
  writeStored(KEY, next)
}
