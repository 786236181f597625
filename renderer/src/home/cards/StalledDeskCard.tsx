import type { Node } from '../../../../shared/records/node.ts'
import { formatTimeAgo } from '../../../../shared/timeAgo.ts'
import { useNow } from '../../focusLists/index.ts'
import { listOpenDesks } from '../../lib/services/deskNodes.ts'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { Empty, HomeCard } from './HomeCard.tsx'
import { PlaceRow } from './PlaceRow.tsx'

const QUIET_MS = 259_200_000

export function mostStalled(nodes: readonly Node[], now: number): Node | null {
  const stalled = listOpenDesks(nodes).filter(({ status, updatedAt }) => status === 'in_progress' && now - updatedAt > QUIET_MS)
  return stalled.reduce<Node | null>((oldest, node) => (oldest && oldest.updatedAt <= node.updatedAt ? oldest : node), null)
}

export function StalledDeskCard() {
  const { nodes, loaded } = useNodeStore()
  const now = useNow()
  const desk = mostStalled(nodes, now)
  return (
    <HomeCard title="Stalled desk" icon="hourglass_bottom" tone="orange">
      {desk ? (
        <PlaceRow
          icon="desk"
          tone="sky"
          title={desk.title || 'Untitled desk'}
          detail={`in progress, untouched since ${formatTimeAgo(desk.updatedAt, now)}`}
          onClick={() => openDeskById(desk.id)}
          testid="home-stalled-open"
        />
      ) : (
        loaded && <Empty testid="home-stalled-empty">Nothing stalled. Everything in progress has been touched this week.</Empty>
      )}
    </HomeCard>
  )
}
