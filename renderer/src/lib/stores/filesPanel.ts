// Where the Files panel shows: beside the work or floating over it. Remembered for each account on this device; the choices that
// suit a person rather than a screen also follow the account.
import { isObject } from '../../../../shared/records/common.ts'
import { readAccountPreference, writeAccountPreference } from '../cloud/accountService.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../storeKit/stored.ts'

export interface PanelRect {
  x: number
  y: number
  w: number
  h: number
}
export interface FilesPanelPrefs {
  open: boolean
  mode: 'beside' | 'float'
  /** Keeps its place beside the content instead of covering it. */
  pinned: boolean
  width: number
  view: 'grid' | 'list'
  float: PanelRect | null
  /** When the choices that follow the account changed last. */
  updatedAt: number
}
export interface PanelAnchor {
  left: number
  top: number
  bottom: number
  contentRight: number
  overCanvas: boolean
}
interface FilesPanelState extends FilesPanelPrefs {
  accountId: string | null
  token: string | null
  anchor: PanelAnchor | null
  dragging: boolean
  openBeside(): void
  openFloating(): void
  close(): void
  toggle(): void
  toggleBeside(): void
  setPinned(pinned: boolean): void
  setWidth(width: number): void
  setView(view: FilesPanelPrefs['view']): void
  setFloatRect(rect: PanelRect): void
  setAnchor(anchor: PanelAnchor | null): void
  setDragging(dragging: boolean): void
  switchAccount(accountId: string | null, token: string | null): void
  hydrateRemote(): Promise<void>
}

const defaults: FilesPanelPrefs = { open: false, mode: 'beside', pinned: true, width: 320, view: 'list', float: null, updatedAt: 0 }
const preference = 'filesPanel'
const storageKey = (accountId: string | null) => `zv.filesPanel.${accountId ?? 'none'}`

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)
const clampWidth = (width: unknown) => (isNumber(width) ? Math.round(Math.min(560, Math.max(260, width))) : defaults.width)

function readRect(value: unknown): PanelRect | null {
  if (!isObject(value)) return null
  const { x, y, w, h } = value
  return isNumber(x) && isNumber(y) && isNumber(w) && isNumber(h) && w >= 200 && h >= 160 ? { x, y, w, h } : null
}

export function normaliseFilesPanelPrefs(value: unknown): FilesPanelPrefs {
  if (!isObject(value)) return { ...defaults }
  const either = <T>(given: unknown, choices: readonly T[], otherwise: T) => (choices.includes(given as T) ? (given as T) : otherwise)
  return {
    open: either(value.open, [true, false], defaults.open),
    mode: either(value.mode, ['beside', 'float'], defaults.mode),
    pinned: either(value.pinned, [true, false], defaults.pinned),
    width: clampWidth(value.width),
    view: either(value.view, ['grid', 'list'], defaults.view),
    float: readRect(value.float),
    updatedAt: isNumber(value.updatedAt) ? value.updatedAt : 0,
  }
}

const prefsOf = ({ open, mode, pinned, width, view, float, updatedAt }: FilesPanelPrefs): FilesPanelPrefs => ({
  open,
  mode,
  pinned,
  width,
  view,
  float,
  updatedAt,
})
const sharedOf = ({ mode, pinned, width, view, updatedAt }: FilesPanelPrefs) => ({ mode, pinned, width, view, updatedAt })

/** The pixels the panel takes from the content beside it. */
export const reservedFilesWidth = ({ open, mode, pinned, width }: FilesPanelPrefs) => (open && mode === 'beside' && pinned ? width : 0)

export const useFilesPanelStore = createWindowStore<FilesPanelState>((set, get) => {
  const save = () => writeStored(storageKey(get().accountId), prefsOf(get()))
  const share = () => {
    const { token } = get()
    if (token) void writeAccountPreference(token, preference, sharedOf(get())).catch(() => {})
  }
  const commit = (patch: Partial<FilesPanelPrefs>, shared: boolean) => {
    set(shared ? { ...patch, updatedAt: Date.now() } : patch)
    save()
    if (shared) share()
  }
  const show = (mode: FilesPanelPrefs['mode']) => commit({ open: true, mode }, get().mode !== mode)
  return {
    ...normaliseFilesPanelPrefs(readStored(storageKey(null))),
    accountId: null,
    token: null,
    anchor: null,
    dragging: false,
    openBeside: () => show('beside'),
    openFloating: () => show('float'),
    close: () => commit({ open: false }, false),
    toggle: () => commit({ open: !get().open }, false),
    toggleBeside: () => (get().open && get().mode === 'beside' ? get().close() : get().openBeside()),
    setPinned(pinned) {
      if (!get().dragging && get().pinned !== pinned) commit({ pinned, mode: 'beside' }, true)
    },
    setWidth(wanted) {
      const width = clampWidth(wanted)
      if (get().width !== width) commit({ width }, true)
    },
    setView(view) {
      if (get().view !== view) commit({ view }, true)
    },
    setFloatRect: (float) => commit({ float }, false),
    setAnchor(anchor) {
      if (JSON.stringify(get().anchor) !== JSON.stringify(anchor)) set({ anchor })
    },
    setDragging(dragging) {
      if (get().dragging !== dragging) set({ dragging })
    },
    switchAccount(accountId, token) {
      if (get().accountId !== accountId) set({ accountId, ...normaliseFilesPanelPrefs(readStored(storageKey(accountId))) })
      if (get().token === token) return
      set({ token })
      if (token) void get().hydrateRemote()
    },
    async hydrateRemote() {
      const { token } = get()
      if (!token) return
      let found: unknown
      try {
        found = await readAccountPreference(token, preference)
      } catch {
        // What another device has chosen since must not be written over unseen.
        return
      }
      // Somebody else has signed in meanwhile: the answer is not theirs.
      if (get().token !== token) return
      const remote = normaliseFilesPanelPrefs(found)
      if (isObject(found) && remote.updatedAt > get().updatedAt) {
        set(sharedOf(remote))
        save()
      } else if (get().updatedAt > remote.updatedAt) share()
    },
  }
})
