import type { calendar } from '../../bridge/families/calendar.ts'
import { addMeetingIcs } from '../calendar/invite.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof calendar> = { addMeetingIcs }
