// Copied work widgets come back with content of their own, in the same order to each other.
import type { Spot } from '../../../../../shared/placement/types.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { showNotice } from '../../../lib/notice/notices.ts'
import type { CopiedWidget } from '../../../lib/pastePayload/copiedWidgets.ts'
import { copyTableForWidget } from '../../../lib/widgetRemoval/specContent.ts'
import { addArrival, finishArrival, spotFor } from './arrivals.ts'

/** `corner`: the upper left one of them all; without it they go to `at`, or to where there is room. */
export async function pasteWidgets(copied: readonly CopiedWidget[], taskId: string, at?: Spot, corner?: Spot) {
  const loose = copied.filter(({ section }) => section === null)
  const width = Math.max(...loose.map((one) => one.x + one.width))
  const height = Math.max(...loose.map((one) => one.y + one.height))
  const start = corner ?? spotFor({ width, height }, undefined, at)
  const made: (Widget | null)[] = []
  const failed: string[] = []
  for (const { section, x, y, ...one } of copied) {
    const parent = section === null ? null : (made[section]?.id ?? null)
    const place = parent ? { x, y, parentSectionId: parent } : { x: start.x + x, y: start.y + y }
    try {
      const content = await copyTableForWidget(one.kind, one.content, taskId)
      made.push(await addArrival({ ...one, ...place, taskId, content }))
    } catch (error) {
      made.push(null)
      failed.push((error as Error).message)
    }
  }
  const widgets = made.filter((widget) => widget !== null)
  finishArrival(widgets, widgets.length === 1 ? 'Paste work widget' : `Paste ${widgets.length} work widgets`)
  const [reason] = failed
  if (!reason) return
  const count = failed.length
  showNotice({ text: `${count} of ${copied.length} work widgets could not be pasted: ${reason}`, icon: 'warning' }, 8000)
}
