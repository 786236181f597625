// Copied work widgets come back with content of their own, in the same order to each other.
import type { Spot } from '../../../../../shared/placement/types.ts'
import type { WidgetCopy } from '../../../../../shared/records/widget.ts'
import type { CopiedWidget } from '../../../lib/pastePayload/copiedWidgets.ts'
import { copyOntoDesk } from '../../../lib/stores/widgetCopies.ts'
import { selectArrivals, spotFor } from './arrivals.ts'

/** They go to `at`, or to where there is room. */
export async function pasteWidgets(copied: readonly CopiedWidget[], taskId: string, at?: Spot) {
  const loose = copied.filter(({ section }) => section === null)
  const width = Math.max(...loose.map((one) => one.x + one.width))
  const height = Math.max(...loose.map((one) => one.y + one.height))
  const start = spotFor({ width, height }, undefined, at)
  const copies = copied.map(({ section, ...one }): WidgetCopy => {
    const place = section === null ? { x: start.x + one.x, y: start.y + one.y } : { parentSectionId: copied[section]?.id ?? null }
    return { ...one, ...place, isPasted: true }
  })
  const label = copies.length === 1 ? 'Paste work widget' : `Paste ${copies.length} work widgets`
  selectArrivals(await copyOntoDesk(taskId, copies, label))
}
