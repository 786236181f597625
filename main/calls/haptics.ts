import type { haptics } from '../../bridge/families/haptics.ts'
import { fireHaptic, isHapticsAvailable } from '../localApps/haptics.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof haptics> = { available: isHapticsAvailable, fire: fireHaptic }
