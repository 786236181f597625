import { formatTimeAgo } from '../../../../shared/timeAgo.ts'
import { useNow } from '../../focusLists/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Empty, HomeCard } from '../cards/HomeCard.tsx'
import { PlaceRow } from '../cards/PlaceRow.tsx'
import { openNode, useLiveNode, useNodesLoaded } from './openNode.ts'

interface Props {
  deskId: string | null
  onChoose: () => unknown
  onAddAnother?: () => unknown
}

export function PinnedDeskCard({ deskId, onChoose, onAddAnother }: Props) {
  const node = useLiveNode(deskId)
  const loaded = useNodesLoaded()
  const now = useNow()
  return (
    <HomeCard title="Pinned desk" icon="push_pin" tone="sky">
      {node && (
        <PlaceRow
          icon={node.kind === 'folder' ? 'folder' : 'desk'}
          tone="sky"
          title={node.title || 'Untitled desk'}
          detail={`Edited ${formatTimeAgo(node.updatedAt, now)}`}
          onClick={() => openNode(node)}
        />
      )}
      {node && onAddAnother && (
        <Button tone="plain" icon="add" style={{ margin: 'auto auto 0 -8px' }} onClick={onAddAnother}>
          Add desk
        </Button>
      )}
      {!node && loaded && (
        <>
          <Empty>{deskId ? 'This desk is gone. Remove the widget or pin another.' : 'A desk you open every day belongs here.'}</Empty>
          <Button style={{ margin: 'auto auto 0 0' }} onClick={onChoose}>
            Choose a desk
          </Button>
        </>
      )}
    </HomeCard>
  )
}
