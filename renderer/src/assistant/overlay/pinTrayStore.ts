// What the user keeps at hand from anywhere, until it has a place on a desk. It is kept on this computer.
import { isObject } from '../../../../shared/records/common.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

export interface PinnedItem {
  id: string
  /** "desk", "room", "document", "widget", "activity", "link" or another word. */
  kind: string
  /** The desk, room or document. */
  refId?: string
  /** Where a widget or an activity is. */
  deskId?: string
  url?: string
  title: string
  /** Where it came from, in a word or two. */
  source?: string
  /** The desks it was put on. */
  placedOn: readonly string[]
}
interface PinTray {
  /** The latest last. */
  items: readonly PinnedItem[]
  /** Pinned already, it stays as it is. */
  pin(item: Omit<PinnedItem, 'placedOn'>): void
  unpin(id: string): void
  markPlaced(id: string, deskId: string): void
}

const KEY = 'zv.pins'
const MOST_PINS = 100
const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

function readPins(): PinnedItem[] {
  const stored = readStored(KEY)
  return (Array.isArray(stored) ? stored : []).filter(isObject).flatMap(({ id, kind, refId, deskId, url, title, source, placedOn }) => {
    if (!isText(id) || !isText(kind)) return []
    return {
      id,
      kind,
      title: isText(title) ? title : 'Untitled',
      ...(isText(refId) && { refId }),
      ...(isText(deskId) && { deskId }),
      ...(isText(url) && { url }),
      ...(isText(source) && { source }),
      placedOn: Array.isArray(placedOn) ? placedOn.filter(isText) : [],
    }
  })
}

export const usePinTrayStore = createWindowStore<PinTray>((set, get) => {
  const keep = (items: readonly PinnedItem[]) => {
    set({ items })
    writeStored(KEY, items)
  }
  return {
    items: readPins(),
    pin(item) {
      if (!get().items.some(({ id }) => id === item.id)) keep([...get().items, { ...item, placedOn: [] }].slice(-MOST_PINS))
    },
    unpin: (id) => keep(get().items.filter((item) => item.id !== id)),
    markPlaced: (id, deskId) =>
      keep(get().items.map((item) => (item.id === id ? { ...item, placedOn: [...new Set([...item.placedOn, deskId])] } : item))),
  }
})
