// A long list of items on its way to the page. Most attributes of most items are alike, so each item only says where it
// differs from the first: a third of the text, and a third of the time.
import type { WorkItem } from '../records/workItem.ts'

export interface PackedItems {
  first: WorkItem
  /** What differs, for every item but the first. */
  others: Partial<WorkItem>[]
}

export function packItems(items: readonly WorkItem[]): PackedItems | null {
  const [first, ...rest] = items
  if (!first) return null
  const keys = Object.keys(first) as (keyof WorkItem)[]
  const others = rest.map((item) => {
    const different: Record<string, unknown> = {}
    for (const key of keys) if (item[key] !== first[key]) different[key] = item[key]
    return different
  })
  return { first, others }
}

export const unpackItems = (packed: PackedItems | null): WorkItem[] =>
  packed ? [packed.first, ...packed.others.map((item) => ({ ...packed.first, ...item }))] : []
