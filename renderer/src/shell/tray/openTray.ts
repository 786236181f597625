// The places opened lately, as the tabs along the bottom show them. Navigation itself fills the list.
import { isObject } from '../../../../shared/records/common.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { readStoredView, type View } from '../../lib/view/views.ts'
import { trayKeyOf } from './trayKeys.ts'

export interface OpenTrayEntry {
  key: string
  view: View
  at: number
  pinned?: boolean
}
interface OpenTray {
  entries: OpenTrayEntry[]
  open(view: View): void
  close(key: string): void
  /** Keeps that one and the pinned ones. */
  closeOthers(key: string): void
  togglePin(key: string): void
  clear(): void
}

const storageKey = 'ombri.openTray.v1'
const most = 12

export function withVisit(entries: readonly OpenTrayEntry[], visited: View, now: number): OpenTrayEntry[] {
  const key = trayKeyOf(visited)
  // Mail is found as it was left, not with the letter that a link once led to.
  const view: View = visited.kind === 'mail' ? { kind: 'mail' } : visited
  if (!key) return [...entries]
  const known = entries.findIndex((entry) => entry.key === key)
  if (known >= 0) return entries.map((entry, index) => (index === known ? { ...entry, view, at: now } : entry))
  const next = [...entries, { key, view, at: now }]
  if (next.length <= most) return next
  const [oldest] = entries.filter((entry) => !entry.pinned).sort((a, b) => a.at - b.at)
  return next.filter((entry) => entry !== oldest)
}

function readEntry(value: unknown): OpenTrayEntry[] {
  if (!isObject(value) || typeof value.key !== 'string' || !isObject(value.view) || typeof value.at !== 'number') return []
  const entry = { key: value.key, view: value.view as unknown as View, at: value.at, ...(value.pinned === true && { pinned: true }) }
  // Places of an earlier layout are kept under where they are now.
  const view = readStoredView(JSON.stringify(value.view))
  const moved = view.kind !== entry.view.kind && 'app' in view && view.app
  return [moved ? { ...entry, view, key: `${view.kind}:${moved}` } : entry]
}

export function readEntries(stored: unknown): OpenTrayEntry[] {
  const list = isObject(stored) && Array.isArray(stored.entries) ? stored.entries.flatMap(readEntry) : []
  return list.filter((entry, index) => list.findIndex((other) => other.key === entry.key) === index)
}

export const useOpenTrayStore = createWindowStore<OpenTray>((set, get) => {
  const change = (entries: OpenTrayEntry[]) => {
    const old = get().entries
    if (entries.length === old.length && entries.every((entry, index) => entry === old[index])) return
    set({ entries })
    writeStored(storageKey, { entries })
  }
  return {
    entries: readEntries(readStored(storageKey)),
    open: (view) => change(withVisit(get().entries, view, Date.now())),
    close: (key) => change(get().entries.filter((entry) => entry.key !== key)),
    closeOthers: (key) => change(get().entries.filter((entry) => entry.key === key || entry.pinned)),
    togglePin: (key) =>
      change(
        get().entries.map(({ pinned, ...entry }) =>
          entry.key !== key ? (pinned ? { ...entry, pinned } : entry) : pinned ? entry : { ...entry, pinned: true },
        ),
      ),
    clear: () => change([]),
  }
})

Object.assign(globalThis, { __zvOpenTray: useOpenTrayStore })
