// Opening a desk: its widgets, and how this device last saw them. What the user leaves behind is saved before the next desk opens.
import type { DeskLayout, DeskLayoutObject } from '../../../../shared/records/desk.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../api/index.ts'
import { scheduleDeskSnapshot } from '../deskGeometry/deskSnapshots.ts'
import { applyDeviceLayout, captureDeviceLayout } from '../deskGeometry/deviceLayout.ts'
import { clampZoom } from '../deskGeometry/view.ts'
import { pageZoom } from '../kit/place.ts'
import { onFlush } from '../link/flush.ts'
import { useAccountStore } from './account.ts'
import { deskViewer } from './deskViewer.ts'
import { keepWritten } from './keepWritten.ts'
import { unlessSame, withOwnFields } from './pendingWrites.ts'
import { tellWidgetChange } from './widgetChanges.ts'
import type { GetWidgets, SetWidgets, WidgetState } from './widgetState.ts'

const DEVICE = 'desktop'
const SAVE_AFTER = 800
const finite = (value: unknown, fallback: number) => (typeof value === 'number' && Number.isFinite(value) ? value : fallback)

let saver: ReturnType<typeof setTimeout> | undefined
let savedView = ''
/** The desk whose view could not be read: saving the one it has now would write over places that only this device keeps. */
let unreadView = ''
let current: GetWidgets | undefined
/** Whose view of the open desk is shown. */
let seenBy = ''

const MOST_AWAY = 200
/** Where this device has the free widgets of the open desk. Those in the Trash are among them, since they come back to their places. */
let places: readonly DeskLayoutObject[] = []
function placesNow(widgets: readonly Widget[]): readonly DeskLayoutObject[] {
  const here = new Set(widgets.map(({ id }) => id))
  const away = places.filter(({ objectId }) => !here.has(objectId)).slice(-MOST_AWAY)
  places = [...away, ...captureDeviceLayout(widgets)]
  return places
}

function layoutOf(state: WidgetState, deskId: string): DeskLayout {
  const { widgets, customLayout, panX, panY, dockInset, selectedIds, zoom } = state
  return {
    userId: deskViewer(),
    deskId,
    deviceClass: DEVICE,
    customLayout,
    objects: customLayout ? [...placesNow(widgets)] : [],
    scroll: { x: panX - dockInset, y: panY },
    selectedObjectIds: selectedIds,
    zoom,
  }
}

/** Saves how the open desk is seen, when that has changed. */
async function saveView() {
  clearTimeout(saver)
  saver = undefined
  const state = current?.()
  if (!state?.layoutHydratedFor || state.layoutHydratedFor === unreadView) return
  const layout = layoutOf(state, state.layoutHydratedFor)
  const text = JSON.stringify(layout)
  if (text === savedView) return
  savedView = text
  // The view is a convenience: a desk whose view could not be saved opens with the one before.
  await api.deskLayout.save(layout).catch((error: unknown) => console.warn('[desk] the view was not saved', error))
}
onFlush(saveView)

/** Call after every change of the view or of positions that only this device keeps. */
export function scheduleViewSave() {
  clearTimeout(saver)
  saver = setTimeout(() => void saveView(), SAVE_AFTER)
}

const cleared = (dockInset: number): Partial<WidgetState> => ({
  widgets: [],
  loadError: null,
  layoutHydratedFor: null,
  focusedWidgetId: null,
  activeWidgetId: null,
  hoveredSectionId: null,
  dragOverride: null,
  selectedIds: [],
  groupDrag: null,
  groupStart: null,
  // Whoever has enlarged the window wants to read the desk too.
  zoom: pageZoom(),
  panX: dockInset,
  panY: 0,
})

/** What is drawn already stays as it is, down to its identity. */
function merge(listed: readonly Widget[], own: readonly Widget[]): Widget[] {
  const byId = new Map(own.map((widget) => [widget.id, widget]))
  return listed.map((widget) => unlessSame(withOwnFields(widget, byId.get(widget.id)), byId.get(widget.id)))
}

/** Together with what was made after the core had listed the desk. */
function withNew(listed: Widget[], own: readonly Widget[]): Widget[] {
  const ids = new Set(listed.map((widget) => widget.id))
  return [...listed, ...own.filter((widget) => !ids.has(widget.id))]
}

/** The part of the desk that the window will show, with some room around it. */
function viewOf(layout: DeskLayout | null) {
  const zoom = clampZoom(finite(layout?.zoom, 1))
  const [width, height] = [innerWidth / zoom, innerHeight / zoom]
  const [x, y] = [-finite(layout?.scroll?.x, 0) / zoom, -finite(layout?.scroll?.y, 0) / zoom]
  return { x: x - width / 2, y: y - height / 2, width: width * 2, height: height * 2 }
}

function restored(layout: DeskLayout, widgets: Widget[], dockInset: number): Partial<WidgetState> {
  const customLayout = layout.customLayout === true
  const objects = Array.isArray(layout.objects) ? layout.objects : []
  return {
    widgets: customLayout && objects.length ? applyDeviceLayout(widgets, objects) : widgets,
    customLayout,
    zoom: clampZoom(finite(layout.zoom, 1)),
    panX: finite(layout.scroll?.x, 0) + dockInset,
    panY: finite(layout.scroll?.y, 0),
    selectedIds: Array.isArray(layout.selectedObjectIds) ? layout.selectedObjectIds : [],
  }
}

export function deskLoading(set: SetWidgets, get: GetWidgets): Pick<WidgetState, 'loadForTask' | 'clear' | 'setDeskCustomLayout'> {
  current = get

  const refresh = async (deskId: string, fromOthers = false) => {
    set({ loadingFor: deskId })
    try {
      const found = await api.widgets.listByTask(deskId)
      const listed = fromOthers && get().deskId === deskId ? await keepWritten(found, get().widgets) : found
      const { loadingFor, widgets, customLayout } = get()
      if (loadingFor !== deskId) return
      const merged = merge(listed, widgets)
      // Positions that only this device keeps are no part of the list.
      set({ widgets: customLayout ? applyDeviceLayout(merged, placesNow(widgets)) : merged, loadingFor: null, loadError: null })
    } catch (error) {
      if (get().loadingFor === deskId) set({ loadingFor: null })
      throw error
    }
  }

  // Another person sees it in their own way.
  useAccountStore.subscribe(() => {
    const { deskId } = get()
    if (!deskId || deskViewer() === seenBy) return
    unreadView = deskId
    void get().loadForTask(deskId)
  })

  return {
    async loadForTask(deskId, options = {}) {
      if (options.refresh) return refresh(deskId, options.fromOthers)
      void saveView()
      seenBy = deskViewer()
      const token = get().loadToken + 1
      set({ ...cleared(get().dockInset), deskId, loadToken: token, loadingFor: deskId, customLayout: false })
      const isOld = () => get().loadToken !== token
      const read = await api.deskLayout.load(seenBy, deskId, DEVICE).catch((error: unknown) => {
        console.warn('[desk] the view was not read', error)
        return 'failed' as const
      })
      if (isOld()) return
      unreadView = read === 'failed' ? deskId : ''
      const layout = read === 'failed' ? null : read
      places = layout?.customLayout === true && Array.isArray(layout.objects) ? layout.objects : []
      // What is in sight comes first, so that a desk of thousands opens as soon as one of ten.
      const seen = layout?.customLayout ? null : await api.widgets.listInView(deskId, viewOf(layout)).catch(() => null)
      if (isOld()) return
      const show = (widgets: Widget[]) =>
        set({ widgets, layoutHydratedFor: deskId, ...(layout && restored(layout, widgets, get().dockInset)) })
      if (seen) show(seen.widgets)
      if (!seen?.isWhole) {
        let listed: Widget[]
        try {
          listed = await api.widgets.listByTask(deskId)
        } catch (error) {
          if (!isOld()) set({ loadingFor: null, loadError: error instanceof Error ? error.message : String(error) })
          return
        }
        if (isOld()) return
        if (seen) set({ widgets: withNew(merge(listed, get().widgets), get().widgets) })
        else show(withNew(listed, get().widgets))
      }
      const ids = new Set(get().widgets.map((widget) => widget.id))
      set(({ selectedIds }) => ({ loadingFor: null, selectedIds: selectedIds.filter((id) => ids.has(id)) }))
      savedView = JSON.stringify(layoutOf(get(), deskId))
      scheduleDeskSnapshot(deskId)
      for (const widget of get().widgets) tellWidgetChange(widget, { type: 'loaded', isOpen: true })
    },
    clear() {
      void saveView()
      const { loadToken, dockInset } = get()
      set({ ...cleared(dockInset), deskId: null, loadToken: loadToken + 1, loadingFor: null })
    },
    async setDeskCustomLayout(on) {
      const deskId = get().layoutHydratedFor
      if (!deskId) return
      set({ customLayout: on })
      places = []
      await saveView()
      if (!on) await refresh(deskId)
    },
  }
}
