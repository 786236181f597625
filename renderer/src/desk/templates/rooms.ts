// The rooms a desk can go into, each below the one that holds it.
import type { Node } from '../../../../shared/records/node.ts'
import type { SelectOption } from '../../lib/kit/Field.tsx'

export function listRoomOptions(nodes: readonly Node[]): SelectOption[] {
  const rooms = nodes.filter((node) => node.kind === 'folder' && !node.archived)
  const ids = new Set(rooms.map(({ id }) => id))
  const below = (parentId: string | null, path: string): SelectOption[] =>
    rooms
      // A room in an archived one is listed at the top, so that it stays within reach.
      .filter((room) => (room.parentId && ids.has(room.parentId) ? room.parentId : null) === parentId)
      .flatMap((room) => {
        const label = path + (room.title || 'Untitled room')
        return [{ value: room.id, label, icon: room.isPlan ? 'account_tree' : 'meeting_room' }, ...below(room.id, `${label} › `)]
      })
  return below(null, '')
}
