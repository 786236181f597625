// Turns something on a desk into a piece of work of its own. After a failure the same call goes on where it stopped.
import { newId } from '../../../../../shared/newId.ts'
import type { Node } from '../../../../../shared/records/node.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { flushDrafts } from '../../../lib/drafts.ts'
import { createWindowStore } from '../../../lib/storeKit/createWindowStore.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { useWidgetStore, widgetById } from '../../../lib/stores/widgets.ts'
import { useUndoStore } from '../../../lib/undo/undo.ts'
import { copyTableForWidget } from '../../../lib/widgetRemoval/specContent.ts'

export interface MakeDeskRequest {
  seedTitle: string
  source: Widget | null
}
export const useMakeDeskStore = createWindowStore<{ request: MakeDeskRequest | null }>(() => ({ request: null }))
export const openMakeDesk = (source: Widget, seedTitle: string) => useMakeDeskStore.setState({ request: { source, seedTitle } })
export const closeMakeDesk = () => useMakeDeskStore.setState({ request: null })

export interface MakeDeskChoice {
  title: string
  /** Null: below the desk that is open. */
  folder: { id: string } | { name: string } | null
  copy: 'synced' | 'independent' | null
}
/** What exists already. */
export interface MadeSoFar {
  folder?: Node
  desk?: Node
  copied?: boolean
}

async function copyOnto(deskId: string, id: string, isSynced: boolean) {
  await flushDrafts(id)
  const source = widgetById(id)
  if (!source) return
  const { create, update } = useWidgetStore.getState()
  let syncGroupId: string | null = null
  if (isSynced) {
    syncGroupId = source.syncGroupId ?? newId()
    if (!source.syncGroupId) await update(id, { syncGroupId })
  }
  const { kind, title, color, sourceAppId, mode, width, height } = source
  const content = isSynced ? source.content : await copyTableForWidget(kind, source.content, deskId)
  await create({ taskId: deskId, kind, title, color, sourceAppId, mode, width, height, x: 80, y: 80, content, syncGroupId })
}

export async function makeDeskFrom(source: Widget | null, openDesk: string | null, choice: MakeDeskChoice, made: MadeSoFar): Promise<Node> {
  const { create } = useNodeStore.getState()
  const { title, folder, copy } = choice
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    if (!folder) {
      made.desk ??= await create({ parentId: openDesk, kind: 'task', title })
      return made.desk
    }
    if ('name' in folder) made.folder ??= await create({ parentId: null, kind: 'folder', title: folder.name })
    const parentId = 'name' in folder ? (made.folder?.id ?? null) : folder.id
    made.desk ??= await create({ parentId, kind: 'task', title })
    if (source && copy && !made.copied) await copyOnto(made.desk.id, source.id, copy === 'synced')
    made.copied = true
    return made.desk
  } finally {
    endBatch('Make this a desk')
  }
}
