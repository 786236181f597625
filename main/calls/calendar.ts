import type { calendar } from '../../bridge/families/calendar.ts'
import { readCalendarFile } from '../calendar/calendarFile.ts'
import { addMeetingIcs } from '../calendar/invite.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof calendar> = { addMeetingIcs, readFile: (text) => readCalendarFile(text) }
