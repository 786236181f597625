// Every change of rooms, desks and work items is told here once, by whoever wrote it. Replication and the lists of work items listen.
import type { Node, NodePatch } from '../../../../shared/records/node.ts'
import type { WorkItemAttributes } from '../../../../shared/records/workItemColumns.ts'
import { scheduleChangeNotice } from '../storeKit/changeNotice.ts'
import { emitNodeAttrs, emitNodeCreate, emitNodeDelete, emitNodeParent, emitNodeRestore, emitNodeTitle } from '../storeKit/syncEmitter.ts'

export type NodeFields = NodePatch & Partial<WorkItemAttributes>
export type NodeChange =
  | { type: 'created'; node: Node }
  | { type: 'updated'; id: string; patch: NodeFields }
  /** `ids`: all that went, with what lay below. `nodes`: those that were deleted themselves, as the window knew them. */
  | { type: 'removed'; ids: readonly string[]; nodes?: readonly Node[] }
  | { type: 'restored'; ids: readonly string[] }
  /** A desk is shown; nothing was written. */
  | { type: 'opened'; id: string }
export type NodeChangeListener = (change: NodeChange) => void
const listeners = new Set<NodeChangeListener>()

export function onNodeChange(run: NodeChangeListener): () => void {
  listeners.add(run)
  return () => listeners.delete(run)
}

export function tellNodeChange(change: NodeChange) {
  for (const run of listeners) {
    try {
      run(change)
    } catch (error) {
      console.error('[nodes] a listener failed', error)
    }
  }
}

onNodeChange((change) => {
  if (change.type === 'created') emitNodeCreate(change.node)
  if (change.type === 'removed') emitNodeDelete([...change.ids])
  if (change.type === 'restored') emitNodeRestore([...change.ids])
  if (change.type === 'updated') {
    const { id, patch } = change
    if (patch.title !== undefined) emitNodeTitle(id, patch.title)
    if ('parentId' in patch) emitNodeParent(id, patch.parentId ?? null)
    emitNodeAttrs(id, patch)
  }
  if (change.type !== 'opened') scheduleChangeNotice()
})
