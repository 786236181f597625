// What the rows of the desk's menus do with widgets. Each is one step to undo.
import type { Widget, WidgetPatch } from '../../../../shared/records/widget.ts'
import { fromWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { api } from '../../lib/api/index.ts'
import { countOtherDesks } from '../../lib/deskGeometry/removalWording.ts'
import { childrenOf } from '../../lib/deskGeometry/sections.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useWidgetFileStore } from '../../lib/stores/widgetFiles.ts'
import type { WidgetChangeOfMany } from '../../lib/stores/widgetState.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { currentStep, recordUndo, recordUndoWithToast, useUndoStore } from '../../lib/undo/undo.ts'
import { findWidgetKind, widgetName } from '../../lib/widgetKinds.ts'
import { confirmTrashWidgetFile, removeOrDeleteWidgets } from '../../lib/widgetRemoval/removeWidgets.ts'
import { freedChildren } from '../frame/sectionActions.ts'

const store = useWidgetStore.getState

/** For fields that the store changes without a step of its own, such as a pin or a layout. */
export async function changeWidget(id: string, patch: WidgetPatch, label: string) {
  const widget = widgetById(id)
  if (!widget) return
  const before = Object.fromEntries(Object.keys(patch).map((key) => [key, widget[key as keyof Widget]])) as WidgetPatch
  const write = async (values: WidgetPatch) => {
    await store().update(id, values, { record: false })
    store().bumpLayoutVersion()
  }
  await write(patch)
  recordUndo({ label, undo: () => write(before), redo: () => write(patch) })
}

/** All that is stored of a name while it is typed is one step. */
export async function renameWidget(id: string, title: string) {
  const step = currentStep()
  const widget = widgetById(id)
  // One without a name gives its new one to the document that it shows, and Undo gives that its old one back.
  const documentName = () => useDocumentsStore.getState().list.find((document) => document.id === widget?.content)?.title
  const before = widget?.title || documentName() || widget?.title
  if (before === title) return
  const write = (name: string) => () => store().update(id, { title: name }, { record: false })
  await write(title)()
  // The last letters arrive when its desk has been left.
  if (before === undefined) return
  recordUndo({ label: 'Rename work widget', step, undo: write(before), redo: write(title) })
}

const PLACE = ['pinned', 'pinnedZone', 'pinnedScreenX', 'pinnedScreenY', 'x', 'y', 'width', 'height'] as const
const placeOfWidget = (widget: Widget) => Object.fromEntries(PLACE.map((key) => [key, widget[key]])) as WidgetPatch

/** Null takes the pin out. */
export const pinWidget = (id: string, zone: string | null) =>
  changePin(id, !!zone, () => (zone ? store().pinToZone(id, zone) : store().unpinWidget(id)))
/** To where it is seen now, and back to the desk. */
export const togglePin = (id: string) => changePin(id, !widgetById(id)?.pinned, () => store().togglePin(id))

async function changePin(id: string, pins: boolean, run: () => Promise<void>) {
  const before = widgetById(id)
  if (!before) return
  await run()
  const after = widgetById(id) ?? before
  const write = async (widget: Widget) => {
    await store().update(id, placeOfWidget(widget), { record: false })
    store().bumpLayoutVersion()
  }
  recordUndo({ label: pins ? 'Pin work widget' : 'Unpin work widget', undo: () => write(before), redo: () => write(after) })
}

/** `moved`: widgets that leave a section before it goes. */
export async function archiveWidgets(widgets: readonly Widget[], moved: readonly WidgetChangeOfMany[] = []) {
  const [first] = widgets
  if (!first) return
  const name = widgets.length > 1 ? `${widgets.length} work widgets` : `“${widgetName(first)}”`
  const each = async (run: (id: string) => Promise<void>) => {
    for (const { id } of widgets) await run(id)
  }
  await flushDrafts()
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    if (moved.length) await store().updateMany(moved)
    await each(store().archive)
    recordUndoWithToast({
      label: `Archive ${name}`,
      toastIcon: 'archive',
      undo: () => each(store().restore),
      redo: () => each(store().archive),
    })
  } finally {
    endBatch(`Archive ${name}`, `Archived ${name}`)
  }
}

/** Takes the file to the Trash, with every place that shows it. Only when other desks show it too is there a question. */
export async function moveToTrash({ id, taskId, syncGroupId }: Widget) {
  const fileId = fromWidgetFileRef(syncGroupId) ?? fromWidgetFileRef(id)
  if (!fileId) return store().remove(id, { scope: 'delete' })
  await flushDrafts(id)
  const instances = await api.widgetFiles.instances(fileId).catch(() => null)
  if (instances && !countOtherDesks(instances, taskId)) await useWidgetFileStore.getState().trash(fileId)
  else await confirmTrashWidgetFile(fileId)
}

/** What is on the clipboard needs no question: it comes back by pasting, or by Undo. */
export async function cutFromDesk(widgets: readonly Widget[]) {
  const inside = widgets.filter(({ kind }) => kind === 'section').flatMap(({ id }) => childrenOf(id, store().widgets))
  const going = [...new Map([...inside, ...widgets].map((widget) => [widget.id, widget])).values()]
  const name = widgets.length === 1 && widgets[0] ? `“${widgetName(widgets[0])}”` : `${widgets.length} work widgets`
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    for (const { id } of going) await store().remove(id)
  } finally {
    endBatch(`Cut ${name}`, `Cut ${name}`)
  }
}

/** The widgets of a section that goes stay on the desk, unless they go too. */
export async function removeSelection(widgets: readonly Widget[]) {
  const going = new Set(widgets.map(({ id }) => id))
  const freed = () =>
    widgets
      .filter(({ kind }) => kind === 'section')
      .flatMap((section) => freedChildren(section, store().widgets))
      .filter(({ id }) => !going.has(id))
  await removeOrDeleteWidgets(widgets, freed().length ? () => store().updateMany(freed()) : undefined)
}

export async function flagDecision(widget: Widget) {
  const { id, taskId, kind } = widget
  const draft = {
    title: widget.title.trim() || `Decision on ${findWidgetKind(kind)?.label ?? kind}`,
    relatedObjectIds: [id, taskId].filter(Boolean),
    affectedDeskIds: taskId ? [taskId] : [],
  }
  let decision = await api.decisions.create(draft)
  if (!decision?.id) return
  recordUndoWithToast({
    label: 'Flagged as a decision',
    toastIcon: 'gavel',
    undo: () => api.decisions.cancel(decision.id),
    redo: async () => {
      decision = await api.decisions.create(draft)
    },
  })
}
