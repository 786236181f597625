import type { onboarding } from '../../bridge/families/onboarding.ts'
import { recordOnboarding } from '../upkeep/usage.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof onboarding> = { record: recordOnboarding }
