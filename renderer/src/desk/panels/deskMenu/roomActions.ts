// Putting a desk into a room, or making a room around it. Each is one step to undo.
import { playConfirmCue } from '../../../lib/sound/sounds.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { useUndoStore } from '../../../lib/undo/undo.ts'
import { useViewStore } from '../../../lib/view/viewStore.ts'

export async function createFreeDesk(): Promise<void> {
  const desk = await useNodeStore.getState().create({ kind: 'task', title: 'Untitled', parentId: null })
  useNodeStore.getState().setActive(desk.id)
  useViewStore.getState().goTask(desk.id)
  playConfirmCue()
}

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
