// Copies widgets of other desks onto a new one. After a failure the same call goes on where it stopped.
import { newId } from '../../../../shared/newId.ts'
import type { Node } from '../../../../shared/records/node.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../../lib/api/index.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { tellWidgetChange } from '../../lib/stores/widgetChanges.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { clampToKindMin, findWidgetKind } from '../../lib/widgetKinds.ts'
import { copyTableForWidget } from '../../lib/widgetRemoval/specContent.ts'

/** Sections and other furniture of one desk mean nothing on another. */
export const isWorkWidget = ({ kind, archived }: Widget): boolean => !archived && findWidgetKind(kind)?.category !== 'Layout'

interface Place {
  synced: boolean
  x: number
  y: number
}
export async function copyWidgetToDesk(source: Widget, taskId: string, { synced, x, y }: Place): Promise<Widget> {
  const { id, kind, title, color, sourceAppId, mode, width, height } = source
  let syncGroupId: string | null = null
  if (synced) {
    syncGroupId = source.syncGroupId ?? newId()
    if (!source.syncGroupId) await useWidgetStore.getState().update(id, { syncGroupId }, { record: false })
  }
  // A copy that holds the same table would change the original.
  const content = synced ? source.content : await copyTableForWidget(kind, source.content, taskId)
  const size = clampToKindMin(kind, { width, height })
  const copy = await api.widgets.create({ taskId, kind, title, content, x, y, ...size, color, sourceAppId, mode, syncGroupId })
  tellWidgetChange(copy, { type: 'created', isOpen: useWidgetStore.getState().deskId === taskId })
  return copy
}

const PER_ROW = 3
export const placeOf = (at: number) => ({ x: 40 + (at % PER_ROW) * 380, y: 40 + Math.floor(at / PER_ROW) * 320 })

/** What exists already. */
export interface Assembled {
  desk?: Node
  copied: Set<string>
}
export async function assembleDesk(title: string, widgets: readonly Widget[], synced: boolean, made: Assembled): Promise<Node> {
  await flushDrafts()
  made.desk ??= await useNodeStore.getState().create({ parentId: null, kind: 'task', title: title.trim() || 'Assembled desk' })
  for (const [at, { id }] of widgets.entries()) {
    if (made.copied.has(id)) continue
    // Its text may have changed since it was picked.
    const source = await api.widgets.get(id)
    if (source) await copyWidgetToDesk(source, made.desk.id, { synced, ...placeOf(at) })
    made.copied.add(id)
  }
  return made.desk
}
