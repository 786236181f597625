import { formatTimeAgo } from '../../../../shared/timeAgo.ts'
import { useNow } from '../../focusLists/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { Empty, HomeCard } from '../cards/HomeCard.tsx'
import { PlaceRow, Rows } from '../cards/PlaceRow.tsx'
import type { HomeSize } from '../types.ts'
import { openNode, useLiveNode } from './openNode.ts'

interface Props {
  roomId: string | null
  size?: HomeSize
  onChoose: () => unknown
}

export function RoomPortalCard({ roomId, size = 'lg', onChoose }: Props) {
  const { nodes, loaded } = useNodeStore()
  const room = useLiveNode(roomId)
  const now = useNow()
  const desks = nodes
    .filter(({ kind, archived, parentId }) => kind === 'task' && !archived && parentId === roomId)
    .sort((a, b) => b.updatedAt - a.updatedAt)
    .slice(0, size === 'md' ? 2 : 6)
  return (
    <HomeCard
      title={room ? room.title || 'Untitled room' : 'Room portal'}
      icon="door_open"
      tone="teal"
      action={room && { label: 'Open', run: () => openNode(room) }}
    >
      {room && (
        <Rows>
          {desks.map(({ id, title, updatedAt }) => (
            <PlaceRow
              key={id}
              icon="desk"
              tone="sky"
              title={title || 'Untitled desk'}
              detail={`Edited ${formatTimeAgo(updatedAt, now)}`}
              onClick={() => openDeskById(id)}
            />
          ))}
        </Rows>
      )}
      {room && !desks.length && <Empty>No desks in this room yet.</Empty>}
      {!room && loaded && (
        <>
          <Empty>{roomId ? 'This room is gone. Remove the widget or open another.' : 'The latest desks of one room belong here.'}</Empty>
          <Button style={{ margin: 'auto auto 0 0' }} onClick={onChoose}>
            Choose a room
          </Button>
        </>
      )}
    </HomeCard>
  )
}
