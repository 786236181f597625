// Which things a list shows, and in which order and groups.
import { formatMonth } from '../../lib/dates.ts'
import { findWords } from '../../lib/page/FindField.tsx'
import type { IndexViewConfig, IndexViewFilter, IndexViewGroup } from './types.ts'

export interface Bucket<T> {
  id: string
  /** Empty when nothing is grouped. */
  label: string
  items: T[]
}

export function selectVisible<T>(
  { items, filters, searchText }: Pick<IndexViewConfig<T>, 'items' | 'filters' | 'searchText'>,
  filterKey: string,
  search: string,
): T[] {
  const filter: IndexViewFilter<T> | undefined = filters.find(({ key }) => key === filterKey)
  const isSought = findWords(search)
  return items.filter((item) => (!filter || filter.predicate(item)) && isSought(searchText(item)))
}

export function groupItems<T>(items: readonly T[], group: IndexViewGroup<T> | undefined): Bucket<T>[] {
  if (!group) return [{ id: '', label: '', items: [...items] }]
  const buckets = new Map<string, Bucket<T> & { order: number }>()
  for (const item of items) {
    const { id, label, order } = group.groupOf(item)
    const bucket = buckets.get(id)
    if (bucket) bucket.items.push(item)
    else buckets.set(id, { id, label, order, items: [item] })
  }
  return [...buckets.values()].sort((a, b) => a.order - b.order || a.label.localeCompare(b.label))
}

/** By local calendar month, the newest first; things without a date come last. */
export function groupByMonth<T>(items: readonly T[], dateOf: (item: T) => number | null): Bucket<T>[] {
  const dated = items.flatMap((item) => {
    const time = dateOf(item)
    return time === null ? [] : [{ item, time }]
  })
  const buckets = new Map<string, Bucket<T>>()
  for (const { item, time } of dated.sort((a, b) => b.time - a.time)) {
    const date = new Date(time)
    const id = `${date.getFullYear()}-${date.getMonth()}`
    const label = formatMonth(time)
    const bucket = buckets.get(id)
    if (bucket) bucket.items.push(item)
    else buckets.set(id, { id, label, items: [item] })
  }
  const undated = items.filter((item) => dateOf(item) === null)
  return [...buckets.values(), ...(undated.length ? [{ id: 'none', label: 'No date', items: undated }] : [])]
}

/** The order after a drop: behind a later one, before an earlier one. Null when nothing changes. */
export function reorder(ids: readonly string[], movedId: string, targetId: string): string[] | null {
  const target = ids.indexOf(targetId)
  if (movedId === targetId || target < 0 || !ids.includes(movedId)) return null
  const rest = ids.filter((id) => id !== movedId)
  rest.splice(target, 0, movedId)
  return rest
}
