// A long list of items on its way to the page. Most attributes are alike in all items, so only the others go along, each as
// one list of values: half the text, and half the time.
import type { WorkItem } from '../records/workItem.ts'

export interface PackedItems {
  first: WorkItem
  count: number
  /** The values of every item, for the attributes in which any differs from the first. */
  columns: { [attribute: string]: unknown[] }
}

export function packItems(items: readonly WorkItem[]): PackedItems | null {
  const [first] = items
  if (!first) return null
  const names = Object.keys(first)
  const values: unknown[] = Object.values(first)
  const columns: (unknown[] | null)[] = names.map(() => null)
  for (const [row, item] of items.entries()) {
    let next = 0
    // Attributes by name would be searched for in each item; in the order in which they stand they are at hand.
    for (const name in item) {
      const at = names[next] === name ? next : names.indexOf(name)
      next++
      const value = item[name as keyof WorkItem]
      const column = columns[at]
      if (column) column[row] = value
      else if (column === null && value !== values[at]) columns[at] = [...Array(row).fill(values[at]), value]
    }
  }
  return {
    first,
    count: items.length,
    columns: Object.fromEntries(names.flatMap((name, at) => (columns[at] ? [[name, columns[at]]] : []))),
  }
}

export function unpackItems(packed: PackedItems | null): WorkItem[] {
  if (!packed) return []
  const { first, count, columns } = packed
  const differing = Object.entries(columns)
  return Array.from({ length: count }, (_, row) => {
    const item: Record<string, unknown> = { ...first }
    for (const [name, values] of differing) item[name] = values[row]
    return item as unknown as WorkItem
  })
}
