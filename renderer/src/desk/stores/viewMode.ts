// How each desk is shown: on its canvas, or as one of the other views of the same widgets.
import type { Spot } from '../../../../shared/placement/types.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

export const DESK_VIEW_MODES = ['canvas', 'focus', 'workcentre', 'columns', 'list', 'table', 'gallery', 'compact'] as const
export type DeskViewMode = (typeof DESK_VIEW_MODES)[number]
type ByDesk<T> = Readonly<Record<string, T>>

interface ViewModes {
  modes: ByDesk<DeskViewMode>
  /** The view a desk begins with at each start of the application. */
  defaults: ByDesk<DeskViewMode>
  /** Desks whose view is fixed by whoever shared them. */
  locked: ByDesk<true>
  /** Where a widget that was dropped into the tiles is to appear there. */
  pendingTileAt: ByDesk<Spot>
  get(deskId: string): DeskViewMode
  set(deskId: string, mode: DeskViewMode): void
  setDefault(deskId: string, mode: DeskViewMode): void
  setLocked(deskId: string, locked: boolean): void
  setPendingTile(widgetId: string, cell: Spot): void
  clearPendingTiles(widgetIds: readonly string[]): void
}

const KEY = 'zv:desk-views'
const isMode = (value: unknown): value is DeskViewMode => DESK_VIEW_MODES.some((mode) => mode === value)
const readModes = (value: unknown): Record<string, DeskViewMode> =>
  isObject(value) ? Object.fromEntries(Object.entries(value).filter((entry): entry is [string, DeskViewMode] => isMode(entry[1]))) : {}
const without = <T>(map: ByDesk<T>, ids: readonly string[]) => Object.fromEntries(Object.entries(map).filter(([id]) => !ids.includes(id)))

function restore(): Pick<ViewModes, 'modes' | 'defaults'> {
  const stored = readStored(KEY)
  const { modes, defaults } = isObject(stored) ? stored : {}
  const pinned = readModes(defaults)
  return { modes: without(readModes(modes), Object.keys(pinned)), defaults: pinned }
}

const modeOf = ({ modes, defaults }: Pick<ViewModes, 'modes' | 'defaults'>, deskId: string): DeskViewMode =>
  modes[deskId] ?? defaults[deskId] ?? 'canvas'

export const useDeskViewModeStore = createWindowStore<ViewModes>((set, get) => {
  const save = () => writeStored(KEY, { modes: get().modes, defaults: get().defaults })
  return {
    ...restore(),
    locked: {},
    pendingTileAt: {},
    get: (deskId) => modeOf(get(), deskId),
    set(deskId, mode) {
      if (modeOf(get(), deskId) === mode) return
      set(({ modes }) => ({ modes: { ...modes, [deskId]: mode } }))
      save()
    },
    setDefault(deskId, mode) {
      // What is shown now stays, whatever the desk will begin with.
      set((state) => ({
        modes: { ...state.modes, [deskId]: modeOf(state, deskId) },
        defaults: { ...state.defaults, [deskId]: mode },
      }))
      save()
    },
    setLocked: (deskId, on) => set(({ locked }) => ({ locked: on ? { ...locked, [deskId]: true } : without(locked, [deskId]) })),
    setPendingTile: (widgetId, cell) => set(({ pendingTileAt }) => ({ pendingTileAt: { ...pendingTileAt, [widgetId]: cell } })),
    clearPendingTiles(ids) {
      if (ids.some((id) => id in get().pendingTileAt)) set(({ pendingTileAt }) => ({ pendingTileAt: without(pendingTileAt, ids) }))
    },
  }
})

export const useDeskViewMode = (deskId: string): DeskViewMode => useDeskViewModeStore((state) => modeOf(state, deskId))

Object.assign(globalThis, { __zvDeskViews: useDeskViewModeStore })
