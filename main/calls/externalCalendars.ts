import type { externalCalendars } from '../../bridge/families/externalCalendars.ts'
import { describeProviderConfig, listAccounts, listRemoteCalendars, setProviderConfig } from '../calendar/accounts.ts'
import {
  createCalendar,
  deleteCalendar,
  ensureDefaultInternalCalendar,
  listCalendars,
  listEvents,
  setDefaultInternalCalendar,
  updateCalendar,
} from '../calendar/calendars.ts'
import { isAccountProvider } from '../calendar/providers.ts'
import { connectCalendarAccount } from '../calendar/signIn.ts'
import { addCalendar, pushNow, syncCalendar } from '../calendar/sync.ts'
import type { Handlers } from './handlers.ts'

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
  add: addCalendar,
  sync: syncCalendar,
  pushNow,
  accounts: () => listAccounts(),
  getProviderConfig: describeProviderConfig,
  setProviderConfig: (provider, clientId, clientSecret) =>
    isAccountProvider(provider) ? setProviderConfig(provider, clientId, clientSecret) : { ok: false, error: 'That provider is not known.' },
  connect: (provider) => connectCalendarAccount(provider),
  remoteCalendars: listRemoteCalendars,
}
