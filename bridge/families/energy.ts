// How much energy the user has.
import type { EnergyEntry, EnergyLevel } from '../../shared/records/focus.ts'
import { call, number, type Page, string } from '../family.ts'

export const energy = {
  log: call<(level: EnergyLevel) => EnergyEntry>([string]),
  /** What was noted in the last hours, or null. */
  current: call<() => EnergyEntry | null>(null),
  recent: call<(hours: number) => EnergyEntry[]>([number]),
}

declare module '../api.ts' {
  interface Api {
    readonly energy: Page<typeof energy>
  }
}
