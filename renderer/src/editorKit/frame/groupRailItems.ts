// The order of a tool rail, and which items share a button.
import type { RailEntry, RailItem } from './types.ts'

export const resolve = <Context, Value>(value: Value | ((context: Context) => Value), context: Context): Value =>
  typeof value === 'function' ? (value as (context: Context) => Value)(context) : value

export function groupRailItems<Context>(
  items: readonly RailItem<Context>[],
  context: Context,
  lastUsed: Readonly<Record<string, string>>,
): RailEntry<Context>[] {
  const shown = items.filter((item) => !resolve(item.hidden ?? false, context))
  shown.sort((a, b) => Number(!!a.pinned) - Number(!!b.pinned) || a.group - b.group || a.order - b.order || a.id.localeCompare(b.id))
  const entries = new Map<string, { group: number; pinned: boolean; members: RailItem<Context>[] }>()
  for (const item of shown) {
    const key = item.flyout === undefined ? item.id : `flyout:${item.flyout}`
    const entry = entries.get(key)
    if (entry) entry.members.push(item)
    else entries.set(key, { group: item.group, pinned: !!item.pinned, members: [item] })
  }
  return [...entries].map(([key, entry]) => {
    const first = entry.members[0] as RailItem<Context>
    const last = first.flyout === undefined ? undefined : lastUsed[first.flyout]
    return { key, ...entry, shown: entry.members.find((member) => member.id === last) ?? first }
  })
}
