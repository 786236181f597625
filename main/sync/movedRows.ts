// Rows that were moved to another desk, table or organisation, here or elsewhere: which place holds, and who may take them there.
import type { SyncItem, SyncItemType } from '../../shared/sync/items.ts'
import { OWNERS, SYNC_TABLES } from '../db/schema/sync.ts'
import { sql } from '../db/statements.ts'
import { PLACES } from './neededRows.ts'
import { isPlacedByPerson } from './ownPlacings.ts'
import { noteGone, plausibleTimes, type Row, readTimes } from './rows.ts'
import type { Scope } from './scopes.ts'

/**
 * Others may only write rows of what they share with this person, and what the person moved there on another device. That is taken from the
 * person's own first, which nobody else can do: who has once seen a row knows its id and its times. What was only deleted looks the same, so
 * something goes to a shared desk only where the service or the person's other device says that they have brought it there, and to an
 * organisation where the service does not say that somebody else has.
 */
export function mayMove(to: Scope, item: SyncItem, ours: Row): boolean {
  if (item.values.created_at !== ours.created_at) return false
  if (!to.startsWith('desk:')) return ours.trashed_at !== null && item.isOwn !== false
  return item.isOwn === true || (ours.trashed_at !== null && item.itemType === 'document' && isPlacedByPerson(item.id, to))
}

/**
 * Another device of this person still had it as their own, as after a shared desk was private again, when it was given to an organisation
 * here. The later move holds, and that copy goes.
 */
export function wasMovedSince({ itemType, id, edited, values }: SyncItem, ours: Row): boolean {
  const times = readTimes(itemType, id)
  const column = (itemType !== 'timeblock' && OWNERS[itemType]?.column) || MOVED
  return values.created_at === ours.created_at && !times[BY_OTHERS] && (times[column] ?? 0) > (edited[column] ?? 0)
}
/** The column does not travel, but the time of its last change does. Widgets and rows move to another desk or table. */
export const MOVED = 'org_id'
/** Also among the times: somebody else has brought the row to a shared desk. It is never taken from others. */
export const BY_OTHERS = 'by_others'

/** It only came along with the desk or table that was given away: the person had carried it elsewhere, which was not known here yet. */
export function wasCarriedBefore({ itemType, id, edited, values }: SyncItem, ours: Row): boolean {
  const times = readTimes(itemType, id)
  const column = itemType !== 'timeblock' && OWNERS[itemType]?.column
  return (
    !!column &&
    ours.sync_rev === 0 &&
    values.created_at === ours.created_at &&
    !times[BY_OTHERS] &&
    (edited[column] ?? 0) > (times[column] ?? 0)
  )
}

/** What belongs to a moved desk or table came along. What was changed here meanwhile has to be sent to the new place. */
export function settleMove(type: SyncItemType, id: string, from: Scope, ours: Row): void {
  // What was deleted here and not sent yet, the old place does not know.
  const isUnsent = ours.trashed_at !== null && ours.needs_sync === 1
  noteGone(type, id, from, { base_rev: ours.sync_rev, sent: Number(!isUnsent) })
  for (const [ownedType, owner] of Object.entries(OWNERS))
    if (owner.type === type && ownedType !== 'timeblock')
      sql(`UPDATE ${SYNC_TABLES[ownedType as SyncItemType]} SET sync_rev = 0, needs_sync = 1 WHERE ${owner.column} = ?`).run(id)
}

/** It stands on another desk or below another task here by now, and stays there: whether the one it comes from is here does not matter. */
export function wasPlacedSince({ itemType, id, edited }: SyncItem, ours: Row): boolean {
  const column = itemType !== 'timeblock' && (OWNERS[itemType]?.column ?? PLACES[itemType])
  return !!column && (plausibleTimes(readTimes(itemType, id), ours)[column] ?? 0) > (edited[column] ?? 0)
}
