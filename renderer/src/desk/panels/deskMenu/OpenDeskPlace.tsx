// In the top bar: the menu of the desk that is open.
import { useOpenDeskId } from '../../../lib/services/openDesk.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { DeskContextMenu } from './DeskContextMenu.tsx'

export function OpenDeskPlace() {
  const deskId = useOpenDeskId()
  const task = useNodeStore((state) => (deskId ? state.nodes.find(({ id }) => id === deskId) : undefined))
  return task && <DeskContextMenu key={task.id} task={task} />
}
