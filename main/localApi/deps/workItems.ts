// Work items for the tools of outside agents.
import type { WorkItem } from '../../../shared/records/workItem.ts'
import type { WorkItemDraft, WorkItemPatch } from '../../../shared/workItems/items.ts'
import { moveNode } from '../../db/nodes.ts'
import { inTransaction } from '../../db/statements.ts'
import { getWorkItem as findItem, listWorkItems } from '../../workItems/reads.ts'
import {
  createWorkItem as makeItem,
  reclassifyWorkItem as reclassify,
  setWorkItemState as setState,
  snoozeWorkItem as snooze,
  updateWorkItemFields as writeFields,
} from '../../workItems/store.ts'
import { tellDesks, tellWritten } from './notices.ts'
import { isOwn } from './own.ts'

export { listWorkItems }

const AGENT = { kind: 'agent', agentRef: 'mcp' } as const

/** A desk that lists its tasks shows them too. */
function told<T>(item: WorkItem | null | undefined, result: T): T {
  tellWritten('workItems')
  if (item) tellDesks(item.parentId, item.kind === 'task' ? item.id : null)
  return result
}

export const getWorkItem = (id: string): WorkItem | null => (isOwn('nodes', id) ? findItem(id) : null)

export function createWorkItem(draft: WorkItemDraft): WorkItem {
  const item = makeItem(draft, AGENT)
  return told(item, item)
}

export const setWorkItemState = (id: string, state: string): boolean => told(findItem(id), setState(id, state, AGENT))

export const reclassifyWorkItem = (id: string, intentClass: string): WorkItem | null =>
  told(findItem(id), reclassify(id, intentClass, AGENT))

export function snoozeWorkItem(id: string, until: number | null): void {
  told(findItem(id), snooze(id, until))
}

/** `parentId` moves the item to another desk, or to none. All is written or nothing. */
export function updateWorkItemFields(id: string, { parentId, ...patch }: WorkItemPatch & { parentId?: string | null }): WorkItem | null {
  const before = findItem(id)
  const refused = Symbol('refused')
  try {
    const item = inTransaction(() => {
      const moved = parentId === undefined || moveNode(id, parentId, null)
      const hasFields = Object.keys(patch).length > 0
      const written = moved && (hasFields ? writeFields(id, patch, AGENT) : findItem(id))
      if (!written) throw refused
      return written
    })
    if (before?.parentId !== item.parentId) tellDesks(before?.parentId)
    return told(item, item)
  } catch (error) {
    if (error === refused) return null
    throw error
  }
}
