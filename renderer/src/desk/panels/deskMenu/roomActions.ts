// Putting a desk into a room, or making a room around it. Each is one step to undo.
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { useUndoStore } from '../../../lib/undo/undo.ts'

export const assignToRoom = (deskId: string, roomId: string): Promise<void> => useNodeStore.getState().move(deskId, roomId, null)

export async function createRoomAndAssign(deskId: string, title = 'New Room'): Promise<void> {
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    const room = await useNodeStore.getState().create({ kind: 'folder', title, parentId: null })
    await assignToRoom(deskId, room.id)
  } finally {
    endBatch('New room from this desk')
  }
}
