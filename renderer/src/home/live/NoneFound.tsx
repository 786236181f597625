// Stands where a search for a desk or room has found nothing: there may be none yet.
import { Button } from '../../lib/kit/Button.tsx'
import { startNewDeskFlow } from '../../lib/services/newDesk.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

interface Props {
  kind: 'task' | 'folder'
  /** The list is closed, and the way to the first one is taken. */
  onLeave: () => void
}

export function NoneFound({ kind, onLeave }: Props) {
  const isRoom = kind === 'folder'
  const isAny = useNodeStore(({ nodes }) => nodes.some((node) => node.kind === kind && !node.archived))
  if (isAny) return <p>{isRoom ? 'No rooms match.' : 'No desks match.'}</p>
  const begin = () => {
    onLeave()
    if (isRoom) useViewStore.getState().goRooms()
    else startNewDeskFlow()
  }
  return (
    <>
      <p>{isRoom ? 'There is no room yet.' : 'There is no desk yet.'}</p>
      <Button icon={isRoom ? 'meeting_room' : 'add'} onClick={begin}>
        {isRoom ? 'Open Rooms' : 'New desk'}
      </Button>
    </>
  )
}
