// The energy levels that the user noted. Kept on this device only.
import { newId } from '../../shared/newId.ts'
import type { EnergyEntry, EnergyLevel } from '../../shared/records/focus.ts'
import { sql } from './statements.ts'

const HOUR = 3_600_000
const LEVELS: readonly EnergyLevel[] = ['low', 'medium', 'high']

export function logEnergy(level: string): EnergyEntry {
  const known = LEVELS.find((name) => name === level)
  if (!known) throw new Error(`There is no energy level "${level}".`)
  const entry = { id: newId(), ts: Date.now(), level: known }
  sql('INSERT INTO energy_log (id, ts, level) VALUES (@id, @ts, @level)').run(entry)
  return entry
}

/** Newest first. */
export function recentEnergy(hours = 24): EnergyEntry[] {
  return sql<[number], EnergyEntry>('SELECT id, ts, level FROM energy_log WHERE ts >= ? ORDER BY ts DESC, rowid DESC').all(
    Date.now() - hours * HOUR,
  )
}

/** What was noted hours ago says little about now. */
export const currentEnergy = (maxAgeHours = 6): EnergyEntry | null => recentEnergy(maxAgeHours)[0] ?? null
