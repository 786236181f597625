// What is in each room: its desks in their order, and how many rooms.
import type { Node } from '../../../shared/records/node.ts'

export function contentsOf(nodes: readonly Node[]) {
  const desks = new Map<string, string[]>()
  const rooms = new Map<string, number>()
  for (const { id, kind, parentId, archived } of nodes) {
    if (archived || !parentId) continue
    if (kind === 'task') {
      const own = desks.get(parentId)
      if (own) own.push(id)
      else desks.set(parentId, [id])
    }
    if (kind === 'folder') rooms.set(parentId, (rooms.get(parentId) ?? 0) + 1)
  }
  return { desksOf: (id: string) => desks.get(id) ?? [], subRoomsOf: (id: string) => rooms.get(id) ?? 0 }
}
