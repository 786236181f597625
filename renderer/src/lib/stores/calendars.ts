// Calendars and the events of others that the days on the screen hold.
import type { ExternalCalendar, ExternalEvent } from '../../../../shared/records/calendar.ts'
import { api } from '../api/index.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { keepUnchanged } from '../storeKit/keepUnchanged.ts'
import { makeRangeClaims } from '../storeKit/rangeClaims.ts'

interface CalendarsState {
  calendars: ExternalCalendar[]
  loaded: boolean
  load(): Promise<void>
}
export const useExternalCalendarsStore = createWindowStore<CalendarsState>((set) => ({
  calendars: [],
  loaded: false,
  async load() {
    set({ calendars: await api.externalCalendars.list(), loaded: true })
  },
}))

interface EventsState {
  /** Of shown calendars, earliest first. */
  events: ExternalEvent[]
  rangeFrom: number | null
  rangeTo: number | null
  loadRange(from: number, to: number): Promise<void>
  reload(): Promise<void>
}
export const useExternalEventsStore = createWindowStore<EventsState>((set, get) => {
  let asked = 0
  return {
    events: [],
    rangeFrom: null,
    rangeTo: null,
    async loadRange(from, to) {
      const own = ++asked
      const events = await api.externalCalendars.listEvents(from, to)
      if (own === asked) set({ events: keepUnchanged(get().events, events), rangeFrom: from, rangeTo: to })
    },
    async reload() {
      const { rangeFrom, rangeTo } = get()
      if (rangeFrom !== null && rangeTo !== null) await get().loadRange(rangeFrom, rangeTo)
    },
  }
})

export const claimEventRange = makeRangeClaims((from, to) => useExternalEventsStore.getState().loadRange(from, to), '[calendar] events:')

let watchers = 0
let stop: (() => void) | null = null
/** While anything shows events, what the core reads anew is read anew here: once, however many grids there are. */
export function watchCalendars(): () => void {
  if (watchers++ === 0) {
    const read = () => {
      const failed = (error: unknown) => console.error('[calendar]', error)
      useExternalCalendarsStore.getState().load().catch(failed)
      useExternalEventsStore.getState().reload().catch(failed)
    }
    stop = api.externalCalendars.onEventsChanged(read)
    read()
  }
  return () => {
    if (--watchers === 0) stop?.()
  }
}

/** A stored colour of a calendar that is gone, or has none. */
export const CALENDAR_COLOUR = '#2563eb'
