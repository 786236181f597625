// Every room with its desks, one beside the other.

import { useMemo, useState } from 'react'
import type { Node } from '../../../../shared/records/node.ts'
import { formatTimeAgo } from '../../../../shared/timeAgo.ts'
import { useNow } from '../../focusLists/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { startNewDeskFlow } from '../../lib/services/newDesk.ts'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { Empty, HomeCard } from './HomeCard.tsx'
import styles from './NavigatorCard.module.css'

const MOST_DESKS = 30
const TOP = null

/** Desks by the room they are in. A task below a desk is no desk of its own. */
function desksByRoom(nodes: readonly Node[]) {
  const kinds = new Map(nodes.map(({ id, kind }) => [id, kind]))
  const byRoom = new Map<string | null, Node[]>()
  for (const node of nodes) {
    if (node.kind !== 'task' || node.archived || kinds.get(node.parentId ?? '') === 'task') continue
    const room = node.parentId && kinds.has(node.parentId) ? node.parentId : TOP
    const desks = byRoom.get(room)
    if (desks) desks.push(node)
    else byRoom.set(room, [node])
  }
  for (const desks of byRoom.values()) desks.sort((a, b) => b.updatedAt - a.updatedAt)
  return byRoom
}
const counted = (count: number) => `${count} ${count === 1 ? 'desk' : 'desks'}`

export function NavigatorCard() {
  const { nodes, loaded } = useNodeStore()
  const now = useNow()
  const [selected, setSelected] = useState<string | null>()
  const byRoom = useMemo(() => desksByRoom(nodes), [nodes])
  const rooms = useMemo(() => nodes.filter(({ kind, archived }) => kind === 'folder' && !archived), [nodes])
  const hasTop = byRoom.has(TOP) || !rooms.length
  // Until one is chosen: the first with something in it.
  const first = hasTop ? TOP : rooms.find(({ id }) => byRoom.has(id))?.id
  const room = rooms.find(({ id }) => id === (selected === undefined ? first : selected))?.id ?? TOP
  const desks = byRoom.get(room) ?? []
  const view = useViewStore.getState()
  const place = (id: string | null, title: string) => (
    <Row
      key={id ?? 'top'}
      label={title}
      end={counted(byRoom.get(id)?.length ?? 0)}
      current={id === room}
      onClick={() => (id && id === room ? view.goRoom(id) : setSelected(id))}
    />
  )
  return (
    <HomeCard title="Rooms and desks" icon="meeting_room" tone="teal" action={{ label: 'All rooms', run: view.goRooms }}>
      {rooms.length > 0 && (
        <div className={styles.rooms}>
          {hasTop && place(TOP, 'Top level')}
          {rooms.map(({ id, title }) => place(id, title || 'Untitled room'))}
        </div>
      )}
      <div className={styles.desks}>
        {desks.slice(0, MOST_DESKS).map((desk) => (
          <Row
            key={desk.id}
            icon="desk"
            tone="sky"
            label={desk.title || 'Untitled desk'}
            detail={`Edited ${formatTimeAgo(desk.updatedAt, now)}`}
            onClick={() => openDeskById(desk.id)}
          />
        ))}
        {desks.length > MOST_DESKS && (
          <Row
            icon="more_horiz"
            label={`${desks.length - MOST_DESKS} more`}
            onClick={() => (room ? view.goRoom(room) : view.goAllTasks())}
          />
        )}
        {!desks.length && loaded && <Empty>No desks in here yet.</Empty>}
      </div>
      <Button tone="plain" icon="add" className={styles.add} onClick={() => startNewDeskFlow(room)}>
        {room ? 'New desk in this room' : 'New desk'}
      </Button>
    </HomeCard>
  )
}
