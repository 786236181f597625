// Where the services that calendars can be linked with are reached. Tests point these at a server of their own.
import type { AccountProvider } from '../../shared/records/calendar.ts'

interface Provider {
  name: string
  authorise: string
  token: string
  /** Tells who signed in. */
  whoami: string
  calendars: string
  /** Of one calendar, without its events. */
  calendar: (id: string) => string
  scopes: readonly string[]
  extra: Readonly<Record<string, string>>
}

const google = 'https://www.googleapis.com'
const graph = 'https://graph.microsoft.com/v1.0'
const microsoft = 'https://login.microsoftonline.com/common/oauth2/v2.0'

export const providers: Record<AccountProvider, Provider> = {
  google: {
    name: 'Google',
    authorise: 'https://accounts.google.com/o/oauth2/v2/auth',
    token: 'https://oauth2.googleapis.com/token',
    whoami: `${google}/oauth2/v2/userinfo`,
    calendars: `${google}/calendar/v3/users/me/calendarList`,
    calendar: (id) => `${google}/calendar/v3/calendars/${encodeURIComponent(id)}`,
    scopes: ['calendar.events', 'calendar.readonly', 'userinfo.email'].map((scope) => `${google}/auth/${scope}`),
    extra: { access_type: 'offline', prompt: 'consent' },
  },
  microsoft: {
    name: 'Microsoft',
    authorise: `${microsoft}/authorize`,
    token: `${microsoft}/token`,
    whoami: `${graph}/me`,
    calendars: `${graph}/me/calendars`,
    calendar: (id) => `${graph}/me/calendars/${encodeURIComponent(id)}`,
    scopes: ['Calendars.ReadWrite', 'offline_access', 'User.Read'],
    extra: {},
  },
}

export const isAccountProvider = (value: unknown): value is AccountProvider => value === 'google' || value === 'microsoft'
