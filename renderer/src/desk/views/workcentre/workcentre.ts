// The tiles of the open desk: as they are saved, and as they are shown while something moves.
import type { Rect, Spot } from '../../../../../shared/placement/types.ts'
import { isObject } from '../../../../../shared/records/common.ts'
import { api } from '../../../lib/api/index.ts'
import { createWindowStore } from '../../../lib/storeKit/createWindowStore.ts'
import { deskViewer } from '../../../lib/stores/deskViewer.ts'
import { recordUndo } from '../../../lib/undo/undo.ts'
import { tellNotSaved } from '../../frame/moveWidgets.ts'
import type { Span, WorkcentreTile } from './grid.ts'
import type { WorkcentreLayout } from './layout.ts'

interface Workcentre {
  /** The desk whose saved layout this is. */
  loadedFor: string | null
  saved: WorkcentreLayout | null
  /** The saved layout as it fits the window now. */
  layout: WorkcentreLayout | null
  drag: { base: readonly WorkcentreTile[]; floating: (Rect & { id: string }) | null } | null
  drop: { cell: Spot; span: Span } | null
}
export const useWorkcentreStore = createWindowStore<Workcentre>(() => ({
  loadedFor: null,
  saved: null,
  layout: null,
  drag: null,
  drop: null,
}))

const DEVICE = 'desktop'
const isFigure = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

export function readWorkcentreLayout(value: unknown): WorkcentreLayout | null {
  if (!isObject(value) || !isFigure(value.cols) || value.cols < 1 || !isObject(value.items)) return null
  const items = Object.entries(value.items).flatMap(([id, tile]) => {
    if (!isObject(tile)) return []
    const { x, y, w, h, fixW, fixH } = tile
    if (!isFigure(x) || !isFigure(y) || !isFigure(w) || !isFigure(h)) return []
    const own: Omit<WorkcentreTile, 'id'> = { x, y, w, h, ...(fixW === true && { fixW }), ...(fixH === true && { fixH }) }
    return [[id, own] as const]
  })
  const hidden = Array.isArray(value.hidden) ? value.hidden.filter((id): id is string => typeof id === 'string') : []
  return { cols: Math.round(value.cols), items: Object.fromEntries(items), ...(hidden.length && { hidden }) }
}

/** Desks whose layout could not be read: what is arranged there holds for now, and is not saved over the user's own. */
const unread = new Set<string>()

export async function loadWorkcentre(deskId: string): Promise<void> {
  unread.delete(deskId)
  const layout = await api.deskLayout.load(deskViewer(), deskId, DEVICE).catch((error: unknown) => {
    console.error('[workcentre] the tiles were not read', error)
    unread.add(deskId)
    return null
  })
  useWorkcentreStore.setState({ loadedFor: deskId, saved: readWorkcentreLayout(layout?.workcentre), drag: null, drop: null })
}

/** Kept in memory at once; a save that fails is made up for by the next. */
export async function saveWorkcentre(deskId: string, layout: WorkcentreLayout): Promise<void> {
  if (useWorkcentreStore.getState().loadedFor === deskId) useWorkcentreStore.setState({ saved: layout })
  if (!unread.has(deskId)) await api.deskLayout.saveWorkcentre(deskViewer(), deskId, DEVICE, layout)
}

interface Left {
  deskId: string
  /** With the tiles of widgets that have gone since. */
  before: WorkcentreLayout
  /** As text: what was saved without them. */
  after: string
}
const MOST_LEFT = 20
let left: readonly Left[] = []

/** Widgets have gone, and the other tiles moved up: kept for as long as nobody moves a tile, since the widgets may come back. */
export function noteArrangementLeft(deskId: string, before: WorkcentreLayout, after: WorkcentreLayout): void {
  left = [...left, { deskId, before, after: JSON.stringify(after) }].slice(-MOST_LEFT)
}

/** What is saved, or the arrangement in which exactly these widgets stood before some of them went. */
export function arrangementFor(deskId: string, saved: WorkcentreLayout | null, ids: readonly string[]): WorkcentreLayout | null {
  const now = JSON.stringify(saved)
  const isOfThese = ({ items }: WorkcentreLayout) => Object.keys(items).length === ids.length && ids.every((id) => id in items)
  return left.findLast((one) => one.deskId === deskId && one.after === now && isOfThese(one.before))?.before ?? saved
}

/** What the user did to the tiles: one step to undo. */
export function changeWorkcentre(label: string, next: WorkcentreLayout) {
  const { loadedFor: deskId, saved } = useWorkcentreStore.getState()
  if (!deskId || !saved) return
  const after = next.hidden || !saved.hidden ? next : { ...next, hidden: saved.hidden }
  if (JSON.stringify(after) === JSON.stringify(saved)) return
  saveWorkcentre(deskId, after).catch(tellNotSaved)
  recordUndo({ label, undo: () => saveWorkcentre(deskId, saved), redo: () => saveWorkcentre(deskId, after) })
}
