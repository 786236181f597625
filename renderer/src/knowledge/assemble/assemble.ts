// Copies widgets of other desks onto a new one. After a failure the same call goes on where it stopped.
import type { Node } from '../../../../shared/records/node.ts'
import type { Widget, WidgetCopy } from '../../../../shared/records/widget.ts'
import { api } from '../../lib/api/index.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { copyOntoDesk, looseCopy, syncGroupOf } from '../../lib/stores/widgetCopies.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'

/** Sections and other furniture of one desk mean nothing on another. */
export const isWorkWidget = ({ kind, archived }: Widget): boolean => !archived && findWidgetKind(kind)?.category !== 'Layout'

const PER_ROW = 3
const START = 40
const GAP = 20

/** Three in a row, 380 apart and 320 to the next row. What is larger moves the others on. */
export function placesOf(widgets: readonly Pick<Widget, 'id' | 'width' | 'height'>[]): { id: string; x: number; y: number }[] {
  let [x, y, nextRow] = [START, START, START]
  return widgets.map(({ id, width, height }, at) => {
    if (at % PER_ROW === 0) [x, y] = [START, nextRow]
    const place = { id, x, y }
    x += Math.max(380, width + GAP)
    nextRow = Math.max(nextRow, y + Math.max(320, height + GAP))
    return place
  })
}

/** What exists already. */
export interface Assembled {
  desk?: Node
  copied: Set<string>
}
export async function assembleDesk(title: string, widgets: readonly Widget[], synced: boolean, made: Assembled): Promise<Node> {
  await flushDrafts()
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    made.desk ??= await useNodeStore.getState().create({ parentId: null, kind: 'task', title: title.trim() || 'Assembled desk' })
    const copies: WidgetCopy[] = []
    for (const { id, ...place } of placesOf(widgets)) {
      // Its text may have changed since it was picked.
      const source = made.copied.has(id) ? null : await api.widgets.get(id)
      if (!source) continue
      copies.push({ ...looseCopy(source, place), inStepWith: synced ? await syncGroupOf(source) : undefined })
    }
    if (copies.length) await copyOntoDesk(made.desk.id, copies, 'Copy to a new desk')
    for (const { id } of widgets) made.copied.add(id)
    return made.desk
  } finally {
    endBatch('Assemble a desk')
  }
}
