// What a frame offers to the menu of its widget.
import type { Widget } from '../../../../shared/records/widget.ts'
import { playDismissCue } from '../../lib/sound/sounds.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { widgetDisplayTitle } from '../../lib/widgetFrame/lookups.ts'
import type { InsertTarget } from '../../lib/widgetFrame/surroundings.ts'
import { toDesk } from '../canvas/surface.ts'
import type { FrameMenuHooks } from '../menus/types.ts'
import { openMakeDesk } from '../panels/deskMenu/makeDesk.ts'
import { duplicateWidget } from './frameActions.ts'
import { setRenaming } from './frameState.ts'
import { tellNotSaved } from './moveWidgets.ts'
import { placeOf } from './places.ts'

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
    ...(insertTarget?.onPaste && { onPaste: () => void insertTarget.onPaste?.() }),
    ...(widget.parentSectionId && { onEjectFromSection: () => void ejectFromSection(id).catch(tellNotSaved) }),
    ...(widget.syncGroupId &&
      !widget.syncGroupId.startsWith('wf:') && {
        onUnlinkSynced: () => void useWidgetStore.getState().update(id, { syncGroupId: null }).catch(tellNotSaved),
      }),
  }
}
