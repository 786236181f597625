// The widgets of the desk that is open, how it is seen, and what is selected on it. Every change of a widget goes through here.
import { useShallow } from 'zustand/react/shallow'
import type { Widget } from '../../../../shared/records/widget.ts'
import { sortWidgetsInReadingOrder } from '../deskGeometry/readingOrder.ts'
import { clampZoom } from '../deskGeometry/view.ts'
import { pageZoom } from '../kit/place.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { IdWatchers, useWatched } from '../storeKit/idWatchers.ts'
import { deskLoading, scheduleViewSave } from './deskLoading.ts'
import { followWidgetChanges } from './widgetFollowers.ts'
import type { GetWidgets, SetWidgets, WidgetState } from './widgetState.ts'
import { widgetWrites } from './widgetWrites.ts'

export type { WidgetState } from './widgetState.ts'

type View = Omit<WidgetState, keyof ReturnType<typeof widgetWrites> | keyof ReturnType<typeof deskLoading>>

function viewAndSelection(set: SetWidgets, get: GetWidgets): View {
  const step = (by: 1 | -1) => {
    const order = sortWidgetsInReadingOrder(get().widgets)
    if (order.length < 2) return
    const at = order.findIndex((widget) => widget.id === get().focusedWidgetId)
    const next = at < 0 ? (by > 0 ? 0 : order.length - 1) : (at + by + order.length) % order.length
    const id = order[next]?.id ?? null
    set({ focusedWidgetId: id, activeWidgetId: id })
  }
  return {
    deskId: null,
    widgets: [],
    loadingFor: null,
    loadError: null,
    layoutHydratedFor: null,
    loadToken: 0,
    customLayout: false,
    focusedWidgetId: null,
    activeWidgetId: null,
    hoveredSectionId: null,
    dragOverride: null,
    layoutVersion: 0,
    centerToken: 0,
    zoom: 1,
    panX: 0,
    panY: 0,
    dockInset: 0,
    selectedIds: [],
    groupDrag: null,
    groupStart: null,

    setDragOverride: (dragOverride) => set({ dragOverride }),
    setFocused: (focusedWidgetId) => set({ focusedWidgetId }),
    setActive: (activeWidgetId) => set({ activeWidgetId }),
    setHoveredSection: (hoveredSectionId) => get().hoveredSectionId !== hoveredSectionId && set({ hoveredSectionId }),
    setSelection: (ids) => set({ selectedIds: [...ids] }),
    toggleSelection: (id) =>
      set(({ selectedIds }) => ({
        selectedIds: selectedIds.includes(id) ? selectedIds.filter((one) => one !== id) : [...selectedIds, id],
      })),
    clearSelection: () => get().selectedIds.length > 0 && set({ selectedIds: [] }),
    setPan: (panX, panY) => set({ panX, panY }),
    panBy: (dx, dy) => set(({ panX, panY }) => ({ panX: panX + dx, panY: panY + dy })),
    setZoom: (zoom) => set({ zoom: clampZoom(zoom) }),
    zoomTowardPoint(wanted, x, y) {
      const { zoom: old, panX, panY } = get()
      const zoom = clampZoom(wanted)
      if (zoom === old) return
      set({ zoom, panX: x - ((x - panX) / old) * zoom, panY: y - ((y - panY) / old) * zoom })
    },
    setDockInset(dockInset) {
      const { dockInset: old, panX } = get()
      if (dockInset !== old) set({ dockInset, panX: panX + dockInset - old })
    },
    resetView: () => set(({ dockInset }) => ({ zoom: pageZoom(), panX: dockInset, panY: 0 })),
    requestCenter: () => set(({ centerToken }) => ({ centerToken: centerToken + 1 })),
    bumpLayoutVersion: () => set(({ layoutVersion }) => ({ layoutVersion: layoutVersion + 1 })),
    focusOn: (id) => set(({ centerToken }) => ({ activeWidgetId: id, centerToken: centerToken + 1 })),
    zoomToWidget: (id) => set(({ centerToken }) => ({ activeWidgetId: id, centerToken: centerToken + 1, zoom: 1 })),
    focusNext: () => step(1),
    focusPrev: () => step(-1),
    beginGroupDrag(leaderId) {
      const { widgets, selectedIds } = get()
      const moving = widgets.filter((widget) => selectedIds.includes(widget.id))
      set({ groupStart: Object.fromEntries(moving.map(({ id, x, y }) => [id, { x, y }])), groupDrag: { leaderId, dx: 0, dy: 0 } })
    },
    setGroupDelta: (dx, dy) => set(({ groupDrag }) => (groupDrag ? { groupDrag: { ...groupDrag, dx, dy } } : {})),
  }
}

export const useWidgetStore = createWindowStore<WidgetState>((set, get) => ({
  ...viewAndSelection(set, get),
  ...deskLoading(set, get),
  ...widgetWrites(set, get),
}))

followWidgetChanges()

useWidgetStore.subscribe((state, before) => {
  const { zoom, panX, panY, selectedIds, customLayout, widgets } = state
  if (!state.layoutHydratedFor || state.layoutHydratedFor !== before.layoutHydratedFor) return
  const isSeenAnew = zoom !== before.zoom || panX !== before.panX || panY !== before.panY || selectedIds !== before.selectedIds
  if (isSeenAnew || (customLayout && widgets !== before.widgets)) scheduleViewSave()
})

// A widget on the screen listens to its own record alone, so that neither panning nor its neighbours make it draw.
let indexed: readonly Widget[] = []
let byId = new Map<string, Widget>()
const watchers = new IdWatchers()

export function widgetById(id: string): Widget | undefined {
  const { widgets } = useWidgetStore.getState()
  if (widgets !== indexed) {
    indexed = widgets
    byId = new Map(widgets.map((widget) => [widget.id, widget]))
  }
  return byId.get(id)
}

useWidgetStore.subscribe((state, before) => {
  if (state.widgets === before.widgets) return
  const old = new Map(before.widgets.map((widget) => [widget.id, widget]))
  watchers.tellWhere((id) => widgetById(id) !== old.get(id))
})

export const useWidget = (id: string): Widget | undefined => useWatched(watchers, id, () => widgetById(id))

/** What a component needs of all widgets. It is worked out anew when one of them has changed, not at every step of the view. */
export function useOfWidgets<Read>(read: (widgets: readonly Widget[]) => Read): Read {
  let seen: readonly Widget[] | null = null
  let known: Read
  return useWidgetStore(
    useShallow(({ widgets }) => {
      if (widgets !== seen) known = read(widgets)
      seen = widgets
      return known
    }),
  )
}

Object.assign(globalThis, { __zvWidgets: useWidgetStore })
