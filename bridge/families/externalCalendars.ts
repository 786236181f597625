// Calendars of other services, and the user's own.
import type {
  AccountProvider,
  CalendarDraft,
  CalendarPatch,
  CalendarSyncResult,
  ExternalAccount,
  ExternalCalendar,
  ExternalEvent,
  PushResult,
  RemoteCalendar,
} from '../../shared/records/calendar.ts'
import type { Result } from '../../shared/records/common.ts'
import { any, call, event, nullable, number, object, optional, type Page, string } from '../family.ts'

export const externalCalendars = {
  list: call<() => ExternalCalendar[]>(null, { channel: 'extcal:list' }),
  addInternal: call<(name: string, color: string | null) => ExternalCalendar>([string, nullable(string)], {
    channel: 'extcal:addInternal',
  }),
  setDefaultInternal: call<(id: string) => ExternalCalendar[]>([string], { channel: 'extcal:setDefaultInternal' }),
  pushNow: call<(id: string) => PushResult>([string], { channel: 'extcal:pushNow' }),
  onEventsChanged: event<[]>('extcal:eventsChanged'),
  listEvents: call<(fromMs: number, toMs: number) => ExternalEvent[]>([number, number], { channel: 'extcal:listEvents' }),
  /** Created also when its first reading fails; the failure is then in the result. */
  add: call<(draft: CalendarDraft) => Result<{ calendar: ExternalCalendar; result: CalendarSyncResult }>>([object], {
    channel: 'extcal:add',
  }),
  update: call<(id: string, patch: CalendarPatch) => ExternalCalendar | null>([string, object], { channel: 'extcal:update' }),
  remove: call<(id: string) => boolean>([string], { channel: 'extcal:remove' }),
  sync: call<(id: string) => CalendarSyncResult>([string], { channel: 'extcal:sync' }),
  accounts: call<() => ExternalAccount[]>(null, { channel: 'extcal:accounts' }),
  getProviderConfig: call<(provider: AccountProvider) => { configured: boolean; clientId: string; hasSecret: boolean }>(null, {
    channel: 'extcal:getProviderConfig',
  }),
  /** Without a secret the stored one is kept; without a client id the settings are removed. */
  setProviderConfig: call<(provider: AccountProvider, clientId: string, clientSecret?: string) => Result>([any, string, optional(string)], {
    channel: 'extcal:setProviderConfig',
  }),
  /** Answers when the sign-in in the browser has ended. */
  connect: call<(provider: AccountProvider) => Result<{ accountId: string; email: string | null }>>(null, { channel: 'extcal:connect' }),
  remoteCalendars: call<(accountId: string) => Result<{ calendars: RemoteCalendar[] }>>([string], { channel: 'extcal:remoteCalendars' }),
}

declare module '../api.ts' {
  interface Api {
    readonly externalCalendars: Page<typeof externalCalendars>
  }
}
