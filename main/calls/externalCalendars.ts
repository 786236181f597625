import type { externalCalendars } from '../../bridge/families/externalCalendars.ts'
import {
  createCalendar,
  deleteCalendar,
  ensureDefaultInternalCalendar,
  listCalendars,
  listEvents,
  setDefaultInternalCalendar,
  updateCalendar,
} from '../calendar/calendars.ts'
import type { Handlers } from './handlers.ts'

const later = { ok: false, error: 'Linked calendars are not available in this version.' } as const

export const handlers: Handlers<typeof externalCalendars> = {
  list() {
    ensureDefaultInternalCalendar()
    return listCalendars()
  },
  addInternal: (name, color) => createCalendar({ provider: 'internal', name: name || 'Calendar', color, sourceRef: '' }),
  setDefaultInternal(id) {
    setDefaultInternalCalendar(id)
    return listCalendars()
  },
  listEvents,
  update: updateCalendar,
  remove: deleteCalendar,
  pushNow: () => ({ ...later, created: 0, updated: 0 }),
  add: () => later,
  sync: (id) => ({ ...later, calendarId: id, events: 0 }),
  accounts: () => [],
  getProviderConfig: () => ({ configured: false, clientId: '', hasSecret: false }),
  setProviderConfig: () => later,
  connect: () => later,
  remoteCalendars: () => later,
}
