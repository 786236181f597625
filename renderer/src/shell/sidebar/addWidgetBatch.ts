// Several work widgets at once on the open desk: all placed together, then made one after the other, as one step to undo.
import { placeWidgetBatch } from '../../../../shared/placement/zones.ts'
import { looseObstacles } from '../../lib/deskGeometry/sections.ts'
import { measureCanvasViewport, measureCoveredSides } from '../../lib/deskGeometry/viewport.ts'
import { openDeskId } from '../../lib/services/openDesk.ts'
import { playConfirmCue } from '../../lib/sound/sounds.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { prepareWidgetSpecContent, type WidgetSpec } from '../../lib/widgetRemoval/specContent.ts'

const USUAL = { width: 320, height: 240 }
/** The bar of the desk floats there. */
const COVERED_TOP = 40

/** The part of the desk that is in sight, in its own units. */
function shownView() {
  const { panX, panY, zoom } = useWidgetStore.getState()
  const { width, height } = measureCanvasViewport()
  return {
    left: (measureCoveredSides().left - panX) / zoom,
    top: (COVERED_TOP - panY) / zoom,
    width: width / zoom,
    height: (height - COVERED_TOP) / zoom,
  }
}

export async function addWidgetBatch(specs: readonly WidgetSpec[]): Promise<void> {
  const taskId = openDeskId()
  if (!taskId || !specs.length) return
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    const items = []
    for (const spec of specs) {
      const kind = findWidgetKind(spec.kind)
      const { content, title, width } = await prepareWidgetSpecContent(spec, taskId, kind?.defaultContent ?? '')
      const size = { width: width ?? kind?.defaultWidth ?? USUAL.width, height: kind?.defaultHeight ?? USUAL.height }
      items.push({ kind: spec.kind, content, title, ...size })
    }
    const spots = placeWidgetBatch(items, shownView(), looseObstacles(useWidgetStore.getState().widgets))
    for (const [at, item] of items.entries()) {
      await useWidgetStore.getState().create({ taskId, ...item, ...spots[at], color: item.kind === 'sticky' ? '#fef08a' : null })
    }
    // One in full view would cover them.
    useWidgetStore.getState().setFocused(null)
    playConfirmCue()
  } finally {
    endBatch(`Add ${specs.length} work widgets`)
  }
}
