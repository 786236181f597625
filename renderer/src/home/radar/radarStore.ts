// The suggestions of the radar, and what the user did with them.
import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { othersEvents, ownBlocks } from '../cards/timeBlocks.ts'
import {
  collectMeetingRadarSuggestions,
  collectReplyRadarSuggestions,
  collectTaskRadarSuggestions,
  type RadarSuggestion,
} from './suggestions.ts'

interface Radar {
  suggestions: readonly RadarSuggestion[]
  /** Until the window is loaded anew. */
  dismissed: ReadonlySet<string>
  /** How many of each kind were taken up. */
  accepts: Readonly<Record<string, number>>
  /** Without asking the mailbox, what it last said still holds. */
  refresh(asksMail?: boolean): Promise<void>
  dismiss(id: string): void
  accept(suggestion: RadarSuggestion): void
}
const ACCEPTS_KEY = 'zv.radar.accepts'
const MINUTE = 60_000
const MAILS = 30

function readAccepts(): Record<string, number> {
  const stored = readStored(ACCEPTS_KEY)
  return Object.fromEntries(
    Object.entries(isObject(stored) ? stored : {}).filter((entry): entry is [string, number] => typeof entry[1] === 'number'),
  )
}

export const useRadarStore = createWindowStore<Radar>((set, get) => {
  let latest = 0
  let mailbox: Promise<unknown> = Promise.resolve(null)
  const drop = (id: string) => set({ suggestions: get().suggestions.filter((one) => one.id !== id) })
  return {
    suggestions: [],
    dismissed: new Set(),
    accepts: readAccepts(),
    async refresh(asksMail = true) {
      const own = ++latest
      const now = Date.now()
      const nothing = () => null
      const none = () => []
      if (asksMail) mailbox = api.mail.list(MAILS).catch(nothing)
      const [from, to] = [now - 20 * MINUTE, now + 26 * 60 * MINUTE]
      const [blocks, events, mails] = await Promise.all([
        api.timeBlocks.list(from, to).catch(none),
        api.externalCalendars.listEvents(from, to).catch(none),
        mailbox,
      ])
      if (own !== latest) return
      const { dismissed } = get()
      const { nodes } = useNodeStore.getState()
      const found = [
        ...collectMeetingRadarSuggestions(
          [...ownBlocks(blocks, [...useWorkItemStore.getState().items, ...nodes]), ...othersEvents(events)],
          now,
        ),
        ...collectTaskRadarSuggestions(nodes, now),
        ...collectReplyRadarSuggestions(mails, now),
      ]
      set({ suggestions: found.filter(({ id }) => !dismissed.has(id)) })
    },
    dismiss(id) {
      set({ dismissed: new Set([...get().dismissed, id]) })
      drop(id)
    },
    accept({ id, kind }) {
      const accepts = { ...get().accepts, [kind]: (get().accepts[kind] ?? 0) + 1 }
      set({ accepts })
      writeStored(ACCEPTS_KEY, accepts)
      drop(id)
    },
  }
})
Object.assign(globalThis, { __zvRadar: useRadarStore })
