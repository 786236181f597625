import type { meet } from '../../bridge/families/meet.ts'
import { meetingRooms } from '../links/router.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof meet> = { getPending: meetingRooms.take }
