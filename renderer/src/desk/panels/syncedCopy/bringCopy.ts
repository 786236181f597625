// A second place for a widget of another desk: what is changed in one shows in the other.
import { newId } from '../../../../../shared/newId.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'

export const isBringable = ({ kind, pinned, parentSectionId, archived }: Widget) =>
  !archived && kind !== 'section' && kind !== 'minimap' && !pinned && !parentSectionId

/** The group of a widget that is to have copies. One that has none gets one first. */
export async function syncGroupOf({ id, syncGroupId }: Widget): Promise<string> {
  if (syncGroupId) return syncGroupId
  const group = newId()
  await useWidgetStore.getState().update(id, { syncGroupId: group }, { record: false })
  return group
}

export async function bringSyncedCopy(source: Widget, taskId: string): Promise<void> {
  const syncGroupId = await syncGroupOf(source)
  const { widgets, create, setActive } = useWidgetStore.getState()
  // Each further copy steps aside, so that none hides the one before.
  const at = 60 + (widgets.filter(({ pinned }) => !pinned).length % 5) * 36
  const { kind, title, content, width, height, color, sourceAppId, mode } = source
  const copy = await create({ taskId, kind, title, content, width, height, color, sourceAppId, mode, syncGroupId, x: at, y: at })
  setActive(copy.id)
  useWidgetStore.getState().requestCenter()
}
