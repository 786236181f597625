// What a frame offers to the menu of its widget.
import type { Widget } from '../../../../shared/records/widget.ts'
import { PRIVATE_WIDGET_KINDS } from '../../../../shared/sharing/privateKinds.ts'
import { fromWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { isStandaloneWidgetKind } from '../../../../shared/widgetFileTypes.ts'
import { api } from '../../lib/api/index.ts'
import { flushPage } from '../../lib/link/flush.ts'
import { openShareDialog } from '../../lib/services/shareDialog.ts'
import { playDismissCue } from '../../lib/sound/sounds.ts'
import { placementsOfFile, useWidgetFileStore } from '../../lib/stores/widgetFiles.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { recordUndo } from '../../lib/undo/undo.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { docTypeOfKind } from '../../lib/widgetFrame/bodyHelpers.ts'
import { widgetDisplayTitle } from '../../lib/widgetFrame/lookups.ts'
import type { InsertTarget } from '../../lib/widgetFrame/surroundings.ts'
import { openSnippetLibrary } from '../../snippets/index.ts'
import { offerSnippetPlace, saveWidgetAsSnippet, snippetPlaceOf } from '../canvas/intake/pasteSnippet.ts'
import { toDesk } from '../canvas/surface.ts'
import type { FrameMenuHooks } from '../menus/types.ts'
import { openMakeDesk } from '../panels/deskMenu/makeDesk.ts'
import { duplicateWidget } from './frameActions.ts'
import { setRenaming } from './frameState.ts'
import { tellNotSaved } from './moveWidgets.ts'
import { placeOf } from './places.ts'

const insertTargets = new Map<string, InsertTarget>()
/** How the body of that widget takes what is pasted, for menus that its frame does not open. */
export const insertTargetOf = (id: string): InsertTarget | null => insertTargets.get(id) ?? null
const snippetPlaces = new Map<string, () => void>()
export function keepInsertTarget(id: string, target: InsertTarget | null) {
  if (target) insertTargets.set(id, target)
  else insertTargets.delete(id)
  snippetPlaces.get(id)?.()
  snippetPlaces.delete(id)
  const widget = target?.snippets && widgetById(id)
  if (widget && target?.snippets) snippetPlaces.set(id, offerSnippetPlace(widget, target.snippets))
}

/** The whole selection when the pressed widget belongs to it. */
export function selectionAround(id: string): Widget[] | null {
  const { selectedIds } = useWidgetStore.getState()
  if (selectedIds.length < 2 || !selectedIds.includes(id)) return null
  return selectedIds.flatMap((one) => widgetById(one) ?? [])
}

/** A child of a pinned section is on the screen, not on the desk. */
function pinnedPlace(id: string) {
  const box = document.querySelector(`[data-pinned-layer] [data-widget-id="${CSS.escape(id)}"]`)?.getBoundingClientRect()
  return box && toDesk({ clientX: box.left, clientY: box.top })
}

/** Puts a widget where it is shown, outside its section. */
export async function ejectFromSection(id: string) {
  const place = placeOf(id) ?? pinnedPlace(id)
  if (!place || !widgetById(id)?.parentSectionId) return
  const { update, bumpLayoutVersion } = useWidgetStore.getState()
  playDismissCue()
  await update(id, { parentSectionId: null, x: Math.round(place.x), y: Math.round(place.y) })
  bumpLayoutVersion()
}

export function frameMenuHooks(widget: Widget, insertTarget: InsertTarget | null): FrameMenuHooks {
  const { id } = widget
  return {
    onRename: () => setRenaming(id),
    onDuplicateIndependent: () => void duplicateWidget(id).catch(tellNotSaved),
    onDuplicateSynced: () => void duplicateWidget(id, true).catch(tellNotSaved),
    onMakeTask: () => openMakeDesk(widget, widgetDisplayTitle(widget)),
    ...(!PRIVATE_WIDGET_KINDS.has(widget.kind) && {
      onShare: () => openShareDialog({ kind: 'widget', id, title: widgetDisplayTitle(widget) }),
    }),
    ...(widget.kind !== 'section' && { onSaveAsSnippet: () => void saveWidgetAsSnippet(id).catch(tellNotSaved) }),
    ...(insertTarget?.onPaste && { onPaste: () => void insertTarget.onPaste?.() }),
    ...(insertTarget?.snippets && { onInsertSnippet: () => openSnippetLibrary({ targetId: snippetPlaceOf(id) }) }),
    ...(widget.parentSectionId && { onEjectFromSection: () => void ejectFromSection(id).catch(tellNotSaved) }),
    ...(documentOf(widget) && { onOpenFile: () => useViewStore.getState().goDocument(documentOf(widget) ?? '') }),
    // New widgets are filed by themselves: this is for one whose filing failed.
    ...(!widget.syncGroupId &&
      isStandaloneWidgetKind(widget.kind) && {
        onSaveAsFile: () => void useWidgetFileStore.getState().promote(id).catch(tellNotSaved),
      }),
    ...(hasSyncedCopies(widget) && { onUnlinkSynced: () => void unlinkFromCopies(id).catch(tellNotSaved) }),
  }
}

/** The document that an office widget shows, or the file of any other. */
const documentOf = ({ kind, content, syncGroupId }: Widget): string | null =>
  docTypeOfKind(kind) ? content.trim() || null : fromWidgetFileRef(syncGroupId)

/** Every filed widget has a group from the start: it has copies only when other places show the file too. */
function hasSyncedCopies({ id, syncGroupId }: Widget): boolean {
  if (!syncGroupId) return false
  const fileId = fromWidgetFileRef(syncGroupId)
  if (!fileId) return true
  const isHereToo = useWidgetStore.getState().widgets.some((other) => other.id !== id && other.syncGroupId === syncGroupId)
  return isHereToo || placementsOfFile(fileId).length > 1
}

/** What it shows stays, and is its own from now on: with a file, and a table or document, that nobody else has. */
async function unlinkFromCopies(id: string) {
  await flushPage()
  const before = widgetById(id)
  const separated = await api.widgets.separate(id)
  if (!before || !separated) return
  const { made, widget } = separated
  // What was written meanwhile into the others, or into its own file, is there to stay.
  const showAs = async ({ content, syncGroupId }: Widget) => {
    const file = await api.widgetFiles.get(fromWidgetFileRef(syncGroupId) ?? '')
    const shared = file ? { title: file.title, content: file.content, color: file.color } : { content }
    await useWidgetStore.getState().update(id, { ...shared, syncGroupId }, { record: false })
  }
  await showAs(widget)
  let taken = made
  recordUndo({
    label: 'Unlink from synced copies',
    async undo() {
      await showAs(before)
      taken = await api.widgets.takeBack(made)
    },
    async redo() {
      await api.widgets.bringBack(taken)
      await showAs(widget)
    },
  })
}
