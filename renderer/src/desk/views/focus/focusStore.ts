// What the focus view shows of each desk, and its groups. Several panes side by side are a group, which is kept as it stands.

import { newId } from '../../../../../shared/newId.ts'
import type { ClusterLayout, PaneSource } from '../../../../../shared/records/focus.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { api } from '../../../lib/api/index.ts'
import { showNotice } from '../../../lib/notice/notices.ts'
import { createWindowStore } from '../../../lib/storeKit/createWindowStore.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import {
  addPaneToCluster,
  EMPTY_LAYOUT,
  MOST_PANES,
  removePaneFromCluster,
  sameSource,
  setPaneSource,
  settle,
  singlePane,
} from './layout.ts'

export interface FocusGroup extends ClusterLayout {
  id: string
}
interface FocusState {
  /** Null until its groups have been read. */
  deskId: string | null
  groups: readonly FocusGroup[]
  layout: ClusterLayout
  /** The group that is open. */
  groupId: string | null
}
export const useFocusStore = createWindowStore<FocusState>(() => ({ deskId: null, groups: [], layout: EMPTY_LAYOUT, groupId: null }))
const get = useFocusStore.getState
const set = useFocusStore.setState

export const activeSource = ({ panes, activePaneId }: ClusterLayout): PaneSource | null =>
  panes.find(({ id }) => id === activePaneId)?.source ?? null
const showsWidget = ({ panes }: ClusterLayout, widgetId: string) =>
  panes.find(({ source }) => source.type === 'widget' && source.widgetId === widgetId)

/** Whoever asks for the active widget, such as the assistant, means the one in the active pane. */
function show(next: Partial<FocusState>) {
  set(next)
  const source = activeSource(get().layout)
  const { activeWidgetId, setActive } = useWidgetStore.getState()
  if (source?.type === 'widget' && source.widgetId !== activeWidgetId) setActive(source.widgetId)
}

// ── keeping the groups ───────────────────────────────────────────────────────
/** The core gives each new group an id of its own. */
const storedIds = new Map<string, string>()
let writing: Promise<unknown> = Promise.resolve()

function write(run: () => Promise<unknown>) {
  writing = writing.then(run).catch((error: unknown) => {
    console.warn('[focus] a group was not kept', error)
    showNotice({
      text: 'This group could not be kept. Your work widgets are safe; it is tried again with its next change.',
      icon: 'warning',
    })
  })
}

function keep({ id, ...layout }: FocusGroup, taskId: string) {
  write(async () => {
    const stored = await api.clusters.save({ ...layout, id: storedIds.get(id) ?? id, taskId })
    storedIds.set(id, stored.id)
  })
}

/** Shows the layout and keeps it, as a group while there is more than one pane in it. */
function change(layout: ClusterLayout) {
  const { deskId, groups, groupId } = get()
  if (!deskId || layout === get().layout) return
  if (layout.panes.length < 2) {
    show({ layout, groupId: null, groups: groups.filter(({ id }) => id !== groupId) })
    if (groupId) write(() => api.clusters.delete(storedIds.get(groupId) ?? groupId))
    return
  }
  const group: FocusGroup = { ...layout, id: groupId ?? newId() }
  show({ layout, groupId: group.id, groups: groupId ? groups.map((one) => (one.id === groupId ? group : one)) : [...groups, group] })
  keep(group, deskId)
}

// ── what is shown ────────────────────────────────────────────────────────────
export const closeFocus = () => set({ deskId: null })

export async function openFocus(deskId: string, widgets: readonly Widget[]): Promise<void> {
  set({ deskId: null, groups: [], layout: EMPTY_LAYOUT, groupId: null })
  let groups: FocusGroup[] = []
  try {
    // A change that is still on its way belongs to what is read.
    await writing
    groups = (await api.clusters.list(deskId)).map((stored) => ({ ...settle(stored), id: stored.id }))
  } catch (error) {
    console.warn('[focus] the groups of a desk were not read', error)
    showNotice({ text: 'The groups of this desk could not be read. They are kept and show at the next opening.', icon: 'warning' })
  }
  if (useWidgetStore.getState().deskId !== deskId) return
  set({ deskId, groups: groups.filter(({ panes }) => panes.length > 1) })
  const { activeWidgetId } = useWidgetStore.getState()
  if (widgets.some(({ id }) => id === activeWidgetId)) showWidget(activeWidgetId as string)
  else showFirst(widgets)
}

/** The first tile of the dock; on an empty desk, what fills it. */
export function showFirst(widgets: readonly Widget[]) {
  const [group] = get().groups
  const [first] = widgets
  if (group && first) openCluster(group)
  else if (first) showWidget(first.id)
  else showSource({ type: 'chrome', tab: 'add' })
}

export const openCluster = ({ id, ...layout }: FocusGroup) => show({ layout, groupId: id })

export function showSource(source: PaneSource) {
  const { layout, groupId } = get()
  const [only] = layout.panes
  if (!groupId && only && sameSource(only.source, source)) return
  show({ layout: singlePane(source, newId()), groupId: null })
}

/** Where it stands: in the panes that are open, in its group, or alone. */
export function showWidget(widgetId: string) {
  const { layout, groups } = get()
  const shown = showsWidget(layout, widgetId)
  if (shown) return activatePane(shown.id)
  const group = groups.find((one) => showsWidget(one, widgetId))
  if (group) openCluster({ ...group, activePaneId: showsWidget(group, widgetId)?.id ?? '' })
  else showSource({ type: 'widget', widgetId })
}

export function activatePane(id: string) {
  const { layout } = get()
  if (layout.activePaneId !== id) change({ ...layout, activePaneId: id })
}

export const closePane = (id: string) => change(removePaneFromCluster(get().layout, id))

/** Puts something beside what is shown. With four panes it takes the place of the one in that cell, which goes back to the dock. */
export function addPane(source: PaneSource, cell?: string) {
  const { layout } = get()
  const shown = layout.panes.find((pane) => sameSource(pane.source, source))
  if (shown) return activatePane(shown.id)
  if (layout.panes.length < MOST_PANES) return change(addPaneToCluster(layout, source, newId(), cell))
  const taken = layout.panes.find((pane) => pane.cell === cell)
  if (taken) change(setPaneSource(layout, taken.id, source))
}

/** What was made or chosen in the Add panel opens in the same pane. */
export function openInPane(paneId: string, widgetId: string) {
  const { layout } = get()
  const isThere = layout.panes.some(({ id }) => id === paneId)
  if (isThere && !showsWidget(layout, widgetId)) change(setPaneSource(layout, paneId, { type: 'widget', widgetId }))
  else showWidget(widgetId)
}

/** The groups and the widgets outside them, as the dock shows them. */
export function dockTiles(widgets: readonly Widget[], groups: readonly FocusGroup[]) {
  const grouped = new Set(groups.flatMap(({ panes }) => panes.map(({ source }) => source.type === 'widget' && source.widgetId)))
  return { groups, loose: widgets.filter(({ id }) => !grouped.has(id)) }
}

/** To the next tile of the dock or the one before it. */
export function stepTile(by: 1 | -1, widgets: readonly Widget[]) {
  const { groups, layout, groupId } = get()
  const tiles = [...groups, ...dockTiles(widgets, groups).loose]
  const source = activeSource(layout)
  const current = groupId ?? (source?.type === 'widget' ? source.widgetId : null)
  const at = tiles.findIndex(({ id }) => id === current)
  const next = tiles[at < 0 ? 0 : at + by]
  if (!next) return
  if ('panes' in next) openCluster(next)
  else showSource({ type: 'widget', widgetId: next.id })
}
