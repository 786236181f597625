// Items gathered in groups form a small tree. These functions lay it out as rows, and work out what a drag changes.
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { isLiveWorkItem } from '../../../shared/workItems/items.ts'
import { MAX_GROUP_DEPTH } from '../../../shared/workItems/states.ts'

export interface ItemTreeRow {
  item: WorkItem
  /** 0 to 2. */
  depth: number
  /**
   * Follows from the depth: true for every row that is not at the top level.
   */
  isChild: boolean
  /** Directly under it. */
  childCount: number
  /**
   * Rows drawn below this one at any depth, so a collapsed row knows how many follow it.
   */
  descendants: number
}
export interface ItemPatch {
  id: string
  /**
   * Counted from 1. 0 means that the item was never placed by hand.
   */
  sortOrder?: number
  /** null: the top level. */
  groupId?: string | null
  /**
   * The queue the item belongs to. Left out where the queue stays as it is.
   */
  intentClass?: string
}
export type DropPosition = 'into' | 'before' | 'after'

type Members = ReadonlyMap<string, WorkItem[]>

/**
 * An item that names itself, or a leader outside the list, is under nobody here and so counts as
 * top level. The members keep the order of the list.
 */
function membersByLeader(items: readonly WorkItem[]): Members {
  const known = new Set(items.map(({ id }) => id))
  const members = new Map<string, WorkItem[]>()
  for (const item of items) {
    const leader = item.groupId && item.groupId !== item.id && known.has(item.groupId) ? item.groupId : null
    if (!leader) continue
    const own = members.get(leader)
    if (own) own.push(item)
    else members.set(leader, [item])
  }
  return members
}

/**
 * Lays out leaders before their members, depth first. Each item gets one row, whatever its groupId
 * says.
 */
export function flattenItemTree(items: readonly WorkItem[], score: (item: WorkItem) => number): ItemTreeRow[] {
  const members = membersByLeader(items)
  const scores = new Map(items.map((item) => [item.id, score(item)]))
  const inOrder = (list: readonly WorkItem[]) =>
    [...list].sort((a, b) => {
      // Only a drag ever writes another order than 0.
      if (a.sortOrder && b.sortOrder) return a.sortOrder - b.sortOrder
      // Items placed by hand stand before those ordered by score, even if a score is higher.
      if (a.sortOrder || b.sortOrder) return a.sortOrder ? -1 : 1
      return (scores.get(b.id) ?? 0) - (scores.get(a.id) ?? 0)
    })
  const rows: ItemTreeRow[] = []
  const shown = new Set<string>()
  const add = (item: WorkItem, depth: number) => {
    // Without this guard a circle of groups would recurse for ever.
    if (shown.has(item.id)) return
    shown.add(item.id)
    const row: ItemTreeRow = { item, depth, isChild: depth > 0, childCount: 0, descendants: 0 }
    // push gives the new length, which is the index just after this row. The rows added from there
    // on are the descendants: a at index 0 gives 1, and with b and c below it the length is 3, so
    // 2.
    const at = rows.push(row)
    for (const member of inOrder(members.get(item.id) ?? [])) {
      // In a circle the member that leads back to a drawn row is not counted as a child.
      if (shown.has(member.id)) continue
      row.childCount++
      // Members nested deeper than the limit are still drawn, at the deepest indent.
      add(member, Math.min(depth + 1, MAX_GROUP_DEPTH - 1))
    }
    row.descendants = rows.length - at
  }
  // Compares the item objects themselves, which works because the members are taken from the same
  // list.
  const led = new Set([...members.values()].flat())
  for (const item of inOrder(items.filter((one) => !led.has(one)))) add(item, 0)
  // Whoever is left leads in a circle.
  if (rows.length < items.length) for (const item of inOrder(items)) add(item, 0)
  return rows
}

/** The item and everybody below it. */
export function subtreeOf(id: string, items: readonly WorkItem[], members = membersByLeader(items)): Set<string> {
  const found = new Set([id])
  // A Set also visits what is added during the loop, so this reaches every level. An id that is
  // already in it is not visited again, which ends circles.
  for (const one of found) for (const member of members.get(one) ?? []) found.add(member.id)
  return found
}

/** What is still to be done for an item: the steps of a task stand below it, the members of a group name it. */
export function openStepsOf(id: string, items: readonly WorkItem[]): WorkItem[] {
  const found = new Set([id])
  // Grows while it is read, as in subtreeOf, but follows parentId as well as groupId. Closed items
  // are passed through too, so an open step below a closed one is still found; the filter drops
  // the closed ones afterwards.
  for (const above of found) for (const item of items) if (item.parentId === above || item.groupId === above) found.add(item.id)
  return items.filter((item) => item.id !== id && found.has(item.id) && isLiveWorkItem(item))
}

/**
 * Levels the item takes up, itself included: 1 when alone, 2 with members. The seen ids are copied
 * for each path, and a circle adds 0.
 */
function heightOf(id: string, members: Members, seen = new Set<string>()): number {
  if (seen.has(id)) return 0
  const below = new Set(seen).add(id)
  return 1 + Math.max(0, ...(members.get(id) ?? []).map((member) => heightOf(member.id, members, below)))
}

/**
 * Nearest leader first: for c under b under a it gives b, a. Stops at a leader that is not in the
 * map and at the first repetition.
 */
function leadersOf(id: string, byId: ReadonlyMap<string, WorkItem>): string[] {
  const leaders: string[] = []
  for (let at = byId.get(id)?.groupId; at && byId.has(at) && !leaders.includes(at) && at !== id; at = byId.get(at)?.groupId)
    leaders.push(at)
  return leaders
}

/** An empty list: the drop is refused, and nothing is written. */
export function planItemMove(
  item: WorkItem,
  targetId: string,
  position: DropPosition,
  rows: readonly ItemTreeRow[],
  queue?: string,
  allItems: readonly WorkItem[] = [...rows.map((row) => row.item).filter((one) => one.id !== item.id), item],
): ItemPatch[] {
  return item.id === targetId ? [] : planItemsMove([item.id], targetId, position, rows, queue, allItems)
}

/**
 * Gives only the patches that are needed for the new order; nothing is written here. Refuses by an
 * empty list if the target has no row, if nothing is left to move, if the target lies inside what
 * moves, or if the result would be nested too deeply.
 */
export function planItemsMove(
  ids: readonly string[],
  targetId: string,
  position: DropPosition,
  rows: readonly ItemTreeRow[],
  queue?: string,
  allItems: readonly WorkItem[] = rows.map((row) => row.item),
): ItemPatch[] {
  const target = rows.find((row) => row.item.id === targetId)?.item
  const byId = new Map(allItems.map((item) => [item.id, item]))
  const members = membersByLeader(allItems)
  const movers = topmost(
    ids.filter((id) => id !== targetId),
    byId,
  )
  if (!target || !movers.length) return []
  const moved = new Set(movers.flatMap((id) => [...subtreeOf(id, allItems, members)]))
  // A group dropped inside itself would become a circle.
  if (moved.has(targetId)) return []

  // The target's own level, counted from 1.
  const level = leadersOf(targetId, byId).length + 1
  const height = Math.max(...movers.map((id) => heightOf(id, members)))
  // Dropped into the target, the block starts one level below it; beside it, on the same level.
  // With a limit of 3, a block of height 2 fits beside a target on level 2 (1 + 2) but not into it
  // (2 + 2).
  if ((position === 'into' ? level : level - 1) + height > MAX_GROUP_DEPTH) return []
  const leader = position === 'into' ? targetId : (target.groupId ?? null)

  const isMover = new Set(movers)
  const shown = rows.map((row) => row.item)
  // The block keeps the order on screen, not the order of selecting. Movers without a row here, as
  // from another queue, follow at its end.
  const block = [...shown.filter(({ id }) => isMover.has(id)).map(({ id }) => id)]
  block.push(...movers.filter((id) => !block.includes(id)))
  const order = shown.map(({ id }) => id).filter((id) => !isMover.has(id))
  // The movers are taken out first, so the index of the target is already the one in the remaining
  // list.
  order.splice(order.indexOf(targetId) + (position === 'before' ? 0 : 1), 0, ...block)

  const patches = new Map<string, ItemPatch>()
  for (const [at, id] of order.entries()) {
    const item = byId.get(id)
    const changesLeader = isMover.has(id) && (item?.groupId ?? null) !== leader
    const changesQueue = isMover.has(id) && queue !== undefined
    // Rows that already have their number need no patch. Movers are patched regardless when the
    // leader or the queue changes.
    if (item?.sortOrder === at + 1 && !changesLeader && !changesQueue) continue
    patches.set(id, {
      id,
      sortOrder: at + 1,
      ...((changesLeader || changesQueue) && { groupId: leader }),
      ...(changesQueue && { intentClass: queue }),
    })
  }
  // Who follows its leader into another queue belongs there too, selected or not.
  if (queue !== undefined) for (const id of moved) patches.set(id, { id, ...patches.get(id), intentClass: queue })
  return [...patches.values()]
}

/** A selection dropped on the heading of a queue stands at its end. */
export function planItemsToQueue(
  ids: readonly string[],
  intentClass: string,
  queueRows: readonly ItemTreeRow[],
  allItems: readonly WorkItem[],
): ItemPatch[] {
  const movers = topmost(ids, new Map(allItems.map((item) => [item.id, item])))
  const members = membersByLeader(allItems)
  // With 2 rows in the queue the first mover gets 3, the next 4. The items below a mover keep
  // their leader and change only the queue.
  return movers.flatMap((id, at) => [
    { id, groupId: null, sortOrder: queueRows.length + 1 + at, intentClass },
    ...[...subtreeOf(id, allItems, members)].filter((one) => one !== id).map((one) => ({ id: one, intentClass })),
  ])
}

/** A selected member travels with its selected leader. */
function topmost(ids: readonly string[], byId: ReadonlyMap<string, WorkItem>): string[] {
  // Drops unknown ids and duplicates, which would otherwise be patched twice.
  const selected = new Set(ids.filter((id) => byId.has(id)))
  return [...selected].filter((id) => !leadersOf(id, byId).some((leader) => selected.has(leader)))
}
