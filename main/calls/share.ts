import type { share } from '../../bridge/families/share.ts'
import { shareTokens } from '../links/router.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof share> = { getPending: shareTokens.take }
