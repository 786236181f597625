// Calendars of other services, and the user's own.
import { any, call, event, nullable, number, object, optional, type Page, string } from '../family.ts'

export const externalCalendars = {
  list: call(null, { channel: 'extcal:list' }),
  addInternal: call([string, nullable(string)], { channel: 'extcal:addInternal' }),
  setDefaultInternal: call([string], { channel: 'extcal:setDefaultInternal' }),
  pushNow: call([string], { channel: 'extcal:pushNow' }),
  onEventsChanged: event('extcal:eventsChanged'),
  listEvents: call([number, number], { channel: 'extcal:listEvents' }),
  add: call([object], { channel: 'extcal:add' }),
  update: call([string, object], { channel: 'extcal:update' }),
  remove: call([string], { channel: 'extcal:remove' }),
  sync: call([string], { channel: 'extcal:sync' }),
  accounts: call(null, { channel: 'extcal:accounts' }),
  getProviderConfig: call(null, { channel: 'extcal:getProviderConfig' }),
  setProviderConfig: call([any, string, optional(string)], { channel: 'extcal:setProviderConfig' }),
  connect: call(null, { channel: 'extcal:connect' }),
  remoteCalendars: call([string], { channel: 'extcal:remoteCalendars' }),
}

declare module '../api.ts' {
  interface Api {
    readonly externalCalendars: Page<typeof externalCalendars>
  }
}
