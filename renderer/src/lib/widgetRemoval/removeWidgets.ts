// Taking work widgets off a desk or deleting them everywhere. Each flow asks first and writes afterwards, as one step to undo.
import type { Widget } from '../../../../shared/records/widget.ts'
import { bodyKeptElsewhere, FILE_KINDS, fileIdFromContent } from '../../../../shared/widgetContent/names.ts'
import { fromWidgetFileRef, isWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { api } from '../api/index.ts'
import {
  countOtherDesks,
  DELETE_HINT,
  DELETE_MANY_HINT,
  deleteEverywhereBody,
  describeRemovalOfMany,
  REMOVE_MANY_HINT,
  REMOVE_ONE_HINT,
  type RemovalScope,
  removeFromDeskHint,
  splitByWidgetFile,
} from '../deskGeometry/removalWording.ts'
import { flushDrafts } from '../drafts.ts'
import { askToChoose, askToConfirm } from '../prompt/prompts.ts'
import { fileOfWidget, useWidgetFileStore } from '../stores/widgetFiles.ts'
import { useWidgetStore } from '../stores/widgets.ts'
import { useUndoStore } from '../undo/undo.ts'
import { widgetDisplayTitle } from '../widgetFrame/lookups.ts'
import { givenTitle } from '../widgetKinds.ts'

/** "removed" from the desk, "deleted" everywhere, or null when nothing happened. */
export type RemovalOutcome = 'removed' | 'deleted' | null

export async function removeOrDeleteWidget(widget: Widget): Promise<RemovalOutcome> {
  const { remove } = useWidgetStore.getState()
  if (isWidgetFileRef(widget.id)) return (await confirmTrashWidgetFile(fromWidgetFileRef(widget.id) ?? '')) ? 'deleted' : null
  const file = await fileOfWidget(widget)
  if (!file) {
    if (!(await askToConfirm({ title: 'Delete this work widget?', confirmLabel: 'Delete', danger: true }))) return null
    await remove(widget.id, { scope: 'delete' })
    return 'removed'
  }
  const instances = await api.widgetFiles.instances(file.id).catch(() => null)
  const stays = instances ? removeFromDeskHint(countOtherDesks(instances, widget.taskId)) : REMOVE_ONE_HINT
  const choice = await askToChoose({
    // The file is named anew some time after the first words were written.
    title: `Remove or delete “${widgetDisplayTitle({ ...widget, title: givenTitle(widget.title) || file.title })}”?`,
    choices: [
      { value: 'remove', label: 'Remove from this desk', hint: stays },
      { value: 'delete', label: 'Delete work widget', hint: DELETE_HINT, danger: true },
    ],
  })
  if (choice === 'remove') {
    await remove(widget.id, { scope: 'desk' })
    return 'removed'
  }
  return choice === 'delete' && (await trashFile(file.id, [widget.id])) ? 'deleted' : null
}

/** Neither Files nor the Trash has it once it is off the desk. */
const isOnlyHere = ({ kind, content }: Widget) =>
  kind !== 'section' && !bodyKeptElsewhere(kind, content) && !(FILE_KINDS.has(kind) && fileIdFromContent(content))

function exceptFor([first, ...more]: readonly Widget[]): string {
  if (!first) return ''
  if (more.length) return ` ${more.length + 1} of them are in no file: only Undo brings them back.`
  return ` “${widgetDisplayTitle(first)}” is in no file: only Undo brings it back.`
}

/** `prepare` runs with the removal, as part of the same step: for what stands in a section that goes. */
export async function removeOrDeleteWidgets(widgets: readonly Widget[], prepare?: () => Promise<unknown>): Promise<RemovalOutcome> {
  const [first] = widgets
  if (!first) return null
  if (widgets.length === 1 && !prepare) return removeOrDeleteWidget(first)
  const files = new Map(await Promise.all(widgets.map(async (widget) => [widget.id, (await fileOfWidget(widget))?.id ?? null] as const)))
  const { fileIds, deskOnlyIds } = splitByWidgetFile(widgets, ({ id }) => files.get(id) ?? null)
  const ids = widgets.map(({ id }) => id)
  const many = `${widgets.length} work ${widgets.length === 1 ? 'widget' : 'widgets'}`
  if (!fileIds.length) {
    const title = widgets.length === 1 ? 'Delete this work widget?' : `Delete these ${many}?`
    if (!(await askToConfirm({ title, confirmLabel: 'Delete', danger: true }))) return null
    await inOneStep(ids, 'delete', async () => {
      await prepare?.()
      await removeAll(ids, 'delete')
    })
    return 'removed'
  }
  const except = exceptFor(widgets.filter((widget) => !files.get(widget.id) && isOnlyHere(widget)))
  const choice = await askToChoose({
    title: `Remove or delete ${many}?`,
    choices: [
      { value: 'remove', label: 'Remove from this desk', hint: REMOVE_MANY_HINT + except },
      { value: 'delete', label: `Delete ${many}`, hint: DELETE_MANY_HINT + except, danger: true },
    ],
  })
  if (!choice) return null
  await inOneStep(ids, choice === 'remove' ? 'desk' : 'delete', async () => {
    await prepare?.()
    if (choice === 'remove') return removeAll(ids, 'desk')
    await useWidgetFileStore.getState().trashMany(fileIds)
    await removeAll(deskOnlyIds, 'delete')
  })
  return choice === 'remove' ? 'removed' : 'deleted'
}

async function removeAll(ids: readonly string[], scope: RemovalScope) {
  for (const id of ids) await useWidgetStore.getState().remove(id, { scope })
}

/** A failure on the way still closes the step over what was done, or all that the user does next would join it. */
async function inOneStep(ids: readonly string[], scope: RemovalScope, run: () => Promise<unknown>) {
  await Promise.all(ids.map((id) => flushDrafts(id)))
  const { beginBatch, endBatch } = useUndoStore.getState()
  const { label, toast } = describeRemovalOfMany(ids.length, scope)
  beginBatch()
  try {
    await run()
  } finally {
    endBatch(label, toast)
  }
}

async function trashFile(id: string, widgetIds: readonly string[] = []) {
  await Promise.all(widgetIds.map((widgetId) => flushDrafts(widgetId)))
  return useWidgetFileStore.getState().trash(id)
}

/** For a work widget that is shown as a file. One that is on no desk goes without a question. */
export async function confirmTrashWidgetFile(fileId: string): Promise<boolean> {
  const [file, instances] = await Promise.all([
    api.widgetFiles.get(fileId).catch(() => null),
    api.widgetFiles.instances(fileId).catch(() => null),
  ])
  const desks = instances && new Set(instances.map(({ taskId }) => taskId)).size
  if (desks !== 0) {
    const sure = await askToConfirm({
      title: `Delete ${file?.title ? `“${file.title}”` : 'this work widget'}?`,
      body: desks === null ? DELETE_HINT : (deleteEverywhereBody(desks) ?? undefined),
      confirmLabel: 'Delete work widget',
      danger: true,
    })
    if (!sure) return false
  }
  return trashFile(fileId)
}
