// Widgets that arrive on the open desk together: shown, and taken away again by one Undo.
import type { Spot } from '../../../../../shared/placement/types.ts'
import type { Widget, WidgetDraft } from '../../../../../shared/records/widget.ts'
import type { WidgetSize } from '../../../../../shared/widgetSizes.ts'
import { api } from '../../../lib/api/index.ts'
import { chooseNewWidgetSpot } from '../../../lib/deskGeometry/newWidget.ts'
import { emitFileCreate, emitFileDelete } from '../../../lib/storeKit/syncEmitter.ts'
import { stepOfAdding } from '../../../lib/stores/addedWidgets.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { recordUndo, type UndoEntry } from '../../../lib/undo/undo.ts'

/** Around the point where something was put down: the middle of its upper edge. */
export const spotUnder = (at: Spot, { width }: Pick<WidgetSize, 'width'>): Spot => ({
  x: Math.round(at.x - width / 2),
  y: Math.round(at.y - 20),
})

export const spotFor = (size: WidgetSize, kind?: string, at?: Spot): Spot =>
  at ? spotUnder(at, size) : chooseNewWidgetSpot(size.width, size.height, kind)

/** Fails when the desk is gone. Records nothing. */
export async function addArrival(draft: WidgetDraft): Promise<Widget> {
  const widget = await useWidgetStore.getState().createOptional(draft)
  if (!widget) throw new Error('This desk is no longer open.')
  return widget
}

interface Arrival {
  ownsFiles?: boolean
  /** What came into Files with them. */
  stored?: readonly string[]
}
export function finishArrival(widgets: readonly Widget[], label: string, { ownsFiles = true, stored = [] }: Arrival = {}) {
  const [first] = widgets
  if (!first) return
  const steps = [...(stored.length ? [stepOfStoring(stored)] : []), ...widgets.map((widget) => stepOfAdding(widget, label, ownsFiles))]
  recordUndo({
    label,
    async undo() {
      for (const step of steps.toReversed()) await step.undo()
    },
    async redo() {
      for (const step of steps) await step.redo()
    },
  })
  selectArrivals(widgets)
}

/** Each try would leave a copy in Files. One that stands elsewhere by then stays. */
function stepOfStoring(fileIds: readonly string[]): Pick<UndoEntry, 'undo' | 'redo'> {
  const { delete: discard, get, restore, shownAmong } = api.fileManager
  let gone: string[] = []
  return {
    async undo() {
      const elsewhere = new Set(await shownAmong(fileIds))
      gone = (await Promise.all(fileIds.flatMap((id) => (elsewhere.has(id) ? [] : discard(id))))).flat()
      for (const id of gone) emitFileDelete(id)
    },
    async redo() {
      const back = gone.splice(0)
      if (back.length) await restore(back)
      for (const entry of await Promise.all(back.map((id) => get(id)))) if (entry) emitFileCreate(entry)
    },
  }
}

export function selectArrivals(widgets: readonly Widget[]) {
  const { setActive, setSelection, bumpLayoutVersion } = useWidgetStore.getState()
  setActive(widgets[0]?.id ?? null)
  // What stands in a section moves with it, and would move twice if it were selected as well.
  const loose = widgets.filter(({ parentSectionId }) => !parentSectionId)
  setSelection(loose.length > 1 ? loose.map(({ id }) => id) : [])
  bumpLayoutVersion()
}
