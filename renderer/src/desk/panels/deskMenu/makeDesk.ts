// Turns something on a desk into a piece of work of its own. After a failure the same call goes on where it stopped.
import type { Node } from '../../../../../shared/records/node.ts'
import type { Widget, WidgetCopy } from '../../../../../shared/records/widget.ts'
import { childrenOf } from '../../../lib/deskGeometry/sections.ts'
import { flushDrafts } from '../../../lib/drafts.ts'
import { createWindowStore } from '../../../lib/storeKit/createWindowStore.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { copyOntoDesk, looseCopy, syncGroupOf } from '../../../lib/stores/widgetCopies.ts'
import { useWidgetStore, widgetById } from '../../../lib/stores/widgets.ts'
import { useUndoStore } from '../../../lib/undo/undo.ts'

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

/** A section brings what stands in it. */
async function copyOnto(deskId: string, id: string, isSynced: boolean) {
  await flushDrafts()
  const source = widgetById(id)
  if (!source) return
  const children = childrenOf(id, useWidgetStore.getState().widgets)
  const copies: WidgetCopy[] = [looseCopy(source, { x: 80, y: 80 }), ...children]
  const groups = isSynced ? await Promise.all([source, ...children].map(syncGroupOf)) : []
  const kept = copies.map((copy, at) => ({ ...copy, inStepWith: groups[at] }))
  await copyOntoDesk(deskId, kept, 'Copy to a new desk')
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
