// A second place for a widget of another desk: what is changed in one shows in the other.
import { findFreeSpot } from '../../../../../shared/placement/overlaps.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { looseObstacles } from '../../../lib/deskGeometry/sections.ts'
import { copyOntoDesk, syncGroupOf } from '../../../lib/stores/widgetCopies.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'

export const isBringable = ({ kind, pinned, parentSectionId, archived }: Widget) =>
  !archived && kind !== 'section' && kind !== 'minimap' && !pinned && !parentSectionId

export async function bringSyncedCopy(source: Widget, taskId: string): Promise<void> {
  const { widgets, setActive, requestCenter } = useWidgetStore.getState()
  const at = 60 + (widgets.filter(({ pinned }) => !pinned).length % 5) * 36
  const { width, height } = source
  // It covers nothing that lies there.
  const spot = findFreeSpot({ x: at, y: at, width, height }, looseObstacles(widgets))
  const inStepWith = await syncGroupOf(source)
  const [copy] = await copyOntoDesk(taskId, [{ ...source, ...spot, inStepWith }], 'Bring a synced copy')
  setActive(copy?.id ?? null)
  requestCenter()
}
