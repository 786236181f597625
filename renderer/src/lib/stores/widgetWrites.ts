// Every write of a widget: shown at once, sent to the core, and undone as one step.
import type { Spot } from '../../../../shared/placement/types.ts'
import type { Widget, WidgetDraft, WidgetPatch } from '../../../../shared/records/widget.ts'
import { fromWidgetFileRef, isWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { clampToKindMin } from '../../../../shared/widgetSizes.ts'
import { api } from '../api/index.ts'
import { hasGeometry, isFreeStanding, splitGeometry } from '../deskGeometry/deviceLayout.ts'
import { describeWidgetRemoval } from '../deskGeometry/removalWording.ts'
import { fitToView } from '../deskGeometry/viewport.ts'
import { endWriting, flushDrafts } from '../drafts.ts'
import { useNoticeStore } from '../notice/notices.ts'
import { recordUndo, recordUndoWithToast } from '../undo/undo.ts'
import { findWidgetKind } from '../widgetKinds.ts'
import { noteBroughtBack, noteMadeHere } from './madeHere.ts'
import { beginWrite, endWrite, unlessSame, withOwnFields } from './pendingWrites.ts'
import { otherTargetOf, tellWidgetChange } from './widgetChanges.ts'
import type { GetWidgets, SetWidgets, WidgetState } from './widgetState.ts'

type Writes = Pick<
  WidgetState,
  | 'create'
  | 'createOptional'
  | 'update'
  | 'updateMany'
  | 'remove'
  | 'archive'
  | 'restore'
  | 'parkAll'
  | 'bringToFront'
  | 'pinToZone'
  | 'unpinWidget'
  | 'togglePin'
  | 'endGroupDrag'
>

const UNDOABLE = ['x', 'y', 'width', 'height', 'color', 'status', 'parentSectionId'] as const
const SHARED = ['content', 'title', 'color'] as const
const GEOMETRY = ['x', 'y', 'width', 'height'] as const

const pick = <K extends keyof Widget>(from: WidgetPatch, keys: readonly K[]): Partial<Pick<Widget, K>> =>
  Object.fromEntries(
    keys.filter((key) => key in from && (from as Widget)[key] !== undefined).map((key) => [key, (from as Widget)[key]]),
  ) as Partial<Pick<Widget, K>>
const isEmpty = (value: object) => Object.keys(value).length === 0
const kindLabel = (kind: string) => findWidgetKind(kind)?.label ?? null
const defaultSize = (kind: string) => {
  const entry = findWidgetKind(kind)
  return entry && { width: entry.defaultWidth, height: entry.defaultHeight }
}

function labelOf(patch: WidgetPatch): string {
  if ('status' in patch) return 'Change status'
  if ('color' in patch) return 'Recolour work widget'
  return 'width' in patch || 'height' in patch ? 'Resize work widget' : 'Move work widget'
}

export function widgetWrites(set: SetWidgets, get: GetWidgets): Writes {
  const find = (id: string) => get().widgets.find((widget) => widget.id === id)
  const isOpen = (deskId: string) => get().deskId === null || get().deskId === deskId
  const put = (record: Widget) => {
    const own = find(record.id)
    const next = unlessSame(record, own)
    if (own && next !== own) set(({ widgets }) => ({ widgets: widgets.map((widget) => (widget.id === record.id ? next : widget)) }))
  }
  const append = (record: Widget) => {
    noteMadeHere(record.id)
    if (isOpen(record.taskId) && !find(record.id)) set(({ widgets }) => ({ widgets: [...widgets, record] }))
  }
  /** A widget that is no longer shown must not stay in full view, active or selected. */
  const leaveView = (id: string) => {
    const { focusedWidgetId, activeWidgetId, selectedIds } = get()
    if (focusedWidgetId === id) set({ focusedWidgetId: null })
    if (activeWidgetId === id) set({ activeWidgetId: null })
    if (selectedIds.includes(id)) set({ selectedIds: selectedIds.filter((one) => one !== id) })
  }
  const drop = (id: string) => {
    leaveView(id)
    set(({ widgets }) => ({ widgets: widgets.filter((widget) => widget.id !== id) }))
  }

  const deleteAndDrop = async (widget: Widget) => {
    endWriting(widget.id)
    await api.widgets.delete(widget.id)
    drop(widget.id)
    tellWidgetChange(widget, { type: 'removed', isOpen: isOpen(widget.taskId) })
  }
  const restoreAndAppend = async (widget: Widget) => {
    await api.widgets.restore(widget.id)
    // What was written meanwhile into its file or another copy is its content too: the old one would be saved over it.
    const stored = (await api.widgets.get(widget.id).catch(() => null)) ?? widget
    const device = get().customLayout && isFreeStanding(widget) ? pick(widget, GEOMETRY) : {}
    const restored = { ...stored, ...device }
    append(restored)
    noteBroughtBack(restored.id)
    tellWidgetChange(restored, { type: 'restored', isOpen: isOpen(widget.taskId) })
  }

  /** Shows the patch and sends it; the core's record, or null when the widget is gone. */
  async function write(id: string, patch: WidgetPatch, began = find(id)?.content): Promise<Widget | null> {
    const before = find(id)
    const keepsGeometry = get().customLayout && !!before && isFreeStanding(before) && !('parentSectionId' in patch) && hasGeometry(patch)
    const { geometry, rest } = keepsGeometry ? splitGeometry(patch) : { geometry: {}, rest: patch }
    if (before) put({ ...before, ...patch, updatedAt: Date.now() })
    if (isEmpty(rest)) return find(id) ?? null
    const number = beginWrite(id, rest)
    let answer: Widget | null
    try {
      answer = await (rest.content === undefined ? api.widgets.update(id, rest) : api.widgets.update(id, rest, undefined, began))
    } catch (error) {
      endWrite(id, number)
      throw error
    }
    const isCurrent = endWrite(id, number)
    if (!answer) return null
    const own = find(id)
    const device = own && get().customLayout && isFreeStanding(own) ? pick(own, GEOMETRY) : geometry
    const result: Widget = { ...withOwnFields(answer, own), ...device }
    if (isCurrent) put(result)
    const shared = pick(rest, SHARED)
    if (result.syncGroupId && !isEmpty(shared)) {
      if (shared.content !== undefined) shared.content = result.content
      // A file may take its name from its words, or keep the one it has.
      if (isWidgetFileRef(result.syncGroupId)) shared.title = result.title
      set(({ widgets }) => ({
        widgets: widgets.map((widget) =>
          widget.id !== id && widget.syncGroupId === result.syncGroupId ? unlessSame({ ...widget, ...shared }, widget) : widget,
        ),
      }))
    }
    tellWidgetChange(result, { type: 'updated', patch: rest, before, isOpen: !!own })
    return result
  }

  /** The values that undoing the patch brings back; null when there is nothing to undo. */
  function stepFor(id: string, patch: WidgetPatch) {
    const widget = find(id)
    const after = Object.fromEntries(UNDOABLE.filter((key) => key in patch).map((key) => [key, patch[key]])) as WidgetPatch
    if (!widget) return null
    const before = Object.fromEntries(Object.keys(after).map((key) => [key, widget[key as keyof Widget]])) as WidgetPatch
    // What is put back on its own place has not moved.
    if (Object.entries(after).every(([key, value]) => value === before[key as keyof WidgetPatch])) return null
    // Positions that only this device keeps mean nothing on another desk, nor to the shared record.
    const isLocal = get().customLayout && isFreeStanding(widget) && !('parentSectionId' in patch)
    // Others may have written on since: only what this step did is taken back.
    const replay = async (values: WidgetPatch, { content }: WidgetPatch) => {
      const wanted = isLocal && !(get().customLayout && find(id)) ? splitGeometry(values).rest : values
      if (!isEmpty(wanted)) await write(id, wanted, content)
    }
    return { undo: () => replay(before, after), redo: () => replay(after, before), label: labelOf(after) }
  }

  const sized = (id: string, patch: WidgetPatch): WidgetPatch => {
    const widget = find(id)
    return widget && ('width' in patch || 'height' in patch) ? clampToKindMin(widget.kind, patch) : patch
  }

  const pin = async (id: string, patch: WidgetPatch) => {
    // The body is drawn anew in the other layer: what was typed goes first.
    await flushDrafts(id)
    if (await write(id, patch)) get().bumpLayoutVersion()
  }
  const canvasGeometry = (widget: Widget): WidgetPatch => {
    const { zoom, panX, panY } = get()
    if (widget.pinnedZone || widget.pinnedScreenX === null) return {}
    return {
      x: Math.round((widget.pinnedScreenX - panX) / zoom),
      y: Math.round(((widget.pinnedScreenY ?? 0) - panY) / zoom),
      width: Math.round(widget.width / zoom),
      height: Math.round(widget.height / zoom),
    }
  }
  const setArchived = async (id: string, archived: boolean) => {
    if (archived) await flushDrafts(id)
    const answer = await api.widgets.update(id, { archived })
    const own = find(id)
    if (own) put({ ...own, archived })
    if (archived) leaveView(id)
    if (answer) tellWidgetChange(answer, { type: 'updated', patch: { archived }, before: own, isOpen: !!own })
  }

  return {
    async create({ taskId, ...given }) {
      if (!taskId) {
        useNoticeStore.getState().show({ text: 'Place this file on a desk to add work widgets beside it.', icon: 'info' })
        throw new Error('No desk to create the work widget on')
      }
      const draft: WidgetDraft = fitToView({ ...given, taskId }, defaultSize(given.kind), get().zoom)
      const widget = await api.widgets.create(draft)
      append(widget)
      const fileId = draft.syncGroupId ? null : fromWidgetFileRef(widget.syncGroupId)
      const label = kindLabel(widget.kind)
      let trashedFile = false
      let latest = widget
      recordUndo({
        label: label ? `Add ${label} work widget` : 'Add a work widget',
        undo: async () => {
          await flushDrafts(widget.id)
          latest = find(widget.id) ?? latest
          // Its file goes with it unless somebody has put that on another desk since.
          trashedFile = !!fileId && (await api.widgetFiles.instances(fileId)).every((instance) => instance.id === widget.id)
          if (!trashedFile || !fileId) return deleteAndDrop(latest)
          endWriting(widget.id)
          await api.widgetFiles.trash(fileId)
          drop(widget.id)
          tellWidgetChange(latest, { type: 'removed', isOpen: isOpen(taskId) })
        },
        redo: async () => {
          if (!trashedFile || !fileId) return restoreAndAppend(latest)
          await api.documents.restore(fileId)
          const restored = (await api.widgets.get(widget.id)) ?? widget
          append(restored)
          noteBroughtBack(restored.id)
          tellWidgetChange(restored, { type: 'restored', isOpen: isOpen(taskId) })
        },
      })
      tellWidgetChange(widget, { type: 'created', byHand: true, isOpen: isOpen(taskId) })
      return widget
    },

    async createOptional(given) {
      const widget = await api.widgets.createOptional(fitToView(given, defaultSize(given.kind), get().zoom))
      if (!widget) return null
      append(widget)
      tellWidgetChange(widget, { type: 'created', isOpen: isOpen(widget.taskId) })
      return widget
    },

    async update(id, given, { record = true, began } = {}) {
      const other = otherTargetOf(id)
      if (other) return void (await other.update(given, began))
      const patch = sized(id, given)
      const step = record ? stepFor(id, patch) : null
      if ((await write(id, patch, began)) && step) recordUndo(step)
    },

    async updateMany(changes, label) {
      const steps = changes.map(({ id, patch }) => ({ id, patch: sized(id, patch), step: stepFor(id, sized(id, patch)) }))
      const results = await Promise.allSettled(steps.map(({ id, patch }) => write(id, patch)))
      // What was saved can be undone, whatever became of the rest.
      const done = steps.flatMap(({ step }, index) => {
        const result = results[index]
        return step && result?.status === 'fulfilled' && result.value ? [step] : []
      })
      const [first] = done
      if (first) {
        recordUndo({
          label: label ?? (done.length > 1 ? `Move ${done.length} work widgets` : first.label),
          undo: () => Promise.all(done.map((step) => step.undo())),
          redo: () => Promise.all(done.map((step) => step.redo())),
        })
      }
      const failed = results.find((result) => result.status === 'rejected')
      if (failed) throw failed.reason
    },

    async endGroupDrag() {
      const { groupDrag, groupStart } = get()
      set({ groupDrag: null, groupStart: null })
      if (!groupDrag || !groupStart || (!groupDrag.dx && !groupDrag.dy)) return
      const { dx, dy } = groupDrag
      const moved = Object.entries(groupStart).map(([id, { x, y }]: [string, Spot]) => ({
        id,
        patch: { x: Math.round(x + dx), y: Math.round(y + dy) },
      }))
      await get().updateMany(moved, `Move ${moved.length} work widgets`)
    },

    async remove(id, options = {}) {
      const other = isWidgetFileRef(id) ? otherTargetOf(id) : null
      if (other) return void (await other.remove())
      await flushDrafts(id)
      const widget = find(id)
      if (!widget) {
        const elsewhere = await api.widgets.get(id)
        if (elsewhere) await deleteAndDrop(elsewhere)
        return
      }
      await deleteAndDrop(widget)
      const scope = options.scope ?? (isWidgetFileRef(widget.syncGroupId) ? 'desk' : 'delete')
      recordUndoWithToast({
        ...describeWidgetRemoval(widget, scope, kindLabel(widget.kind)),
        undo: () => restoreAndAppend(widget),
        redo: () => deleteAndDrop(widget),
      })
    },

    archive: (id) => setArchived(id, true),
    restore: (id) => setArchived(id, false),
    async parkAll(keepActive = false) {
      const { widgets, activeWidgetId } = get()
      const parked = widgets.filter((widget) => isFreeStanding(widget) && !widget.archived && !(keepActive && widget.id === activeWidgetId))
      await Promise.all(parked.map((widget) => setArchived(widget.id, true)))
      return parked.length
    },

    async bringToFront(id) {
      const answer = await api.widgets.bringToFront(id)
      const own = find(id)
      if (!answer) return
      if (own) put({ ...own, zIndex: answer.zIndex })
      tellWidgetChange(answer, { type: 'updated', patch: { zIndex: answer.zIndex }, before: own, isOpen: !!own })
    },

    pinToZone: (id, pinnedZone) => pin(id, { pinned: true, pinnedZone, pinnedScreenX: null, pinnedScreenY: null }),
    async unpinWidget(id) {
      const widget = find(id)
      if (!widget) return
      await pin(id, { pinned: false, pinnedZone: null, pinnedScreenX: null, pinnedScreenY: null, ...canvasGeometry(widget) })
    },
    async togglePin(id) {
      const widget = find(id)
      if (!widget) return
      if (widget.pinned) return get().unpinWidget(id)
      const { zoom, panX, panY } = get()
      await pin(id, {
        pinned: true,
        pinnedZone: null,
        pinnedScreenX: Math.round(widget.x * zoom + panX),
        pinnedScreenY: Math.round(widget.y * zoom + panY),
        width: Math.round(widget.width * zoom),
        height: Math.round(widget.height * zoom),
      })
    },
  }
}
