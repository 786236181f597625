import type { bodyDouble } from '../../bridge/families/bodyDouble.ts'
import { generatePresenceNarration } from '../ai/features/presence.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof bodyDouble> = { tick: generatePresenceNarration }
