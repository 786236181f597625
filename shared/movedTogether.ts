/** What is lined up or spread: things of one group go together. Of a group alone, its members. */
export function movedTogether<Item extends { id: string; groupId?: string }>(items: readonly Item[]): Item[][] {
  const units = new Map<string, Item[]>()
  for (const item of items) {
    const name = item.groupId ? `group ${item.groupId}` : item.id
    units.set(name, [...(units.get(name) ?? []), item])
  }
  return units.size > 1 ? [...units.values()] : items.map((item) => [item])
}
