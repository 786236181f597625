// What a received row stands below or belongs to, and what becomes of it where that is not here.
import type { StoredValue, SyncItem, SyncItemType } from '../../shared/sync/items.ts'
import type { MergedRow } from '../../shared/sync/mergeRows.ts'
import { OWNERS } from '../db/schema/sync.ts'
import { readGone, timesAfterRepair } from './rows.ts'
import { type Scope, scopeOfRow } from './scopes.ts'

/** What has to be here first. A desk or table may also come back from the trash of another device. */
export function needOf(item: SyncItem, scope: Scope): string | null {
  const owner = OWNERS[item.itemType]
  const ownerId = owner && item.values[owner.column]
  if (owner && typeof ownerId === 'string') {
    const ownerScope = scopeOfRow(owner.type, ownerId)
    if (ownerScope === null) return `${owner.type}:${ownerId}`
    return item.itemType === 'timeblock' || ownerScope === scope ? null : elsewhere(owner.type, ownerId, scope)
  }
  const above = placeAbove(item)
  if (!above || item.id === item.rootId) return null
  const aboveScope = scopeOfRow('node', above)
  if (aboveScope === scope || (aboveScope && item.itemType === 'table')) return null
  // It can do without a folder that left this scope.
  if (readGone('node', above, scope)) return null
  return aboveScope === null ? `node:${above}` : elsewhere('node', above, scope)
}

/** Strangers reach for what is not shared; one's own desk may just be on its way there. */
const elsewhere = (type: SyncItemType, id: string, scope: Scope) => (scope.startsWith('desk:') ? 'foreign' : `${type}:${id}`)

/** The node that a node or table stands below, which it can do without. */
export const PLACES: Partial<Record<SyncItemType, string>> = { node: 'parent_id', table: 'task_id' }
const placeAbove = ({ itemType, values }: SyncItem): string | null => {
  const above = values[PLACES[itemType] ?? '']
  return typeof above === 'string' ? above : null
}

export const isGone = (need: string, scope: Scope): boolean => {
  const colon = need.indexOf(':')
  return readGone(need.slice(0, colon) as SyncItemType, need.slice(colon + 1), scope) !== null
}

/** What somebody moved into a folder that is deleted goes to the top level, for everyone. */
export function liftFromGone(item: SyncItem, scope: Scope, values: Record<string, StoredValue>, times: MergedRow['times']): boolean {
  const column = PLACES[item.itemType]
  const above = column && values[column]
  if (!column || typeof above !== 'string' || item.id === item.rootId) return false
  const aboveScope = scopeOfRow('node', above)
  if (aboveScope === scope || (aboveScope && item.itemType === 'table')) return false
  values[column] = null
  Object.assign(times, timesAfterRepair(times, column))
  return true
}
