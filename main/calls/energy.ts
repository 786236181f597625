import type { energy } from '../../bridge/families/energy.ts'
import { currentEnergy, logEnergy, recentEnergy } from '../db/energy.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof energy> = {
  log: logEnergy,
  current: () => currentEnergy(),
  recent: recentEnergy,
}
