// All rooms, plans among them. Opening one shows the desks in it.

import { useMemo } from 'react'
import { counted } from '../../../shared/counted.ts'
import type { Node } from '../../../shared/records/node.ts'
import { formatTimeAgo } from '../../../shared/timeAgo.ts'
import { startNewRoom } from '../focusLists/index.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { IndexView } from './list/IndexView.tsx'
import type { IndexItemAction, IndexViewColumn, IndexViewFilter, IndexViewGroup } from './list/types.ts'
import {
  ArchiveToggle,
  bulkActions,
  nodeMenu,
  openRoom,
  placeDropped,
  quickActions,
  titleOfRoom,
  useArchived,
  useSharedOut,
} from './nodeList.tsx'
import { contentsOf } from './roomContents.ts'
import { badgeOf } from './SharedBadge.tsx'
import { RoomPicture } from './Thumbnails.tsx'

/**
 * The list's storage and the archive switch both go by this key, which differs from that of the
 * desks so that the two lists keep their settings apart.
 */
const KEY = 'rooms-index'
const searchText = ({ title, description }: Node) => `${title} ${description}`
/**
 * Places a room on the timeline by the day it was made, so later changes do not move it.
 */
const createdAt = (room: Node) => room.createdAt
/**
 * A plan is a room with isPlan set, so the first two filters split the list without overlap. The
 * third cuts across both.
 */
const filters: IndexViewFilter<Node>[] = [
  { key: 'rooms', label: 'Rooms only', predicate: (room) => !room.isPlan },
  { key: 'plans', label: 'Plans only', predicate: (room) => room.isPlan },
  { key: 'top', label: 'Top level', predicate: (room) => !room.parentId },
]

/**
 * A function and not a fixed list, because the last entry depends on the room. Both forms of it
 * have the key 'plan': it is one switch, and the label says which way it would go.
 */
const actions = (room: Node): Omit<IndexItemAction, 'onClick'>[] => [
  { key: 'share-team', icon: 'group_add', label: 'Share with team or group', title: 'Share with your team or a group' },
  { key: 'share', icon: 'link', label: 'Create public link', title: 'Create a public link — anyone with it can view this room' },
  { key: 'chat', icon: 'forum', label: 'Chat about this room' },
  { key: 'rename', icon: 'edit', label: 'Rename room' },
  room.isPlan
    ? { key: 'plan', icon: 'account_tree', label: 'Remove from Plans', title: 'Make this a plain room (removes it from Plans)' }
    : { key: 'plan', icon: 'account_tree', label: 'Make this a plan', title: 'Make this a plan (adds it to the Plans timeline)' },
]

/**
 * Shows either the live or the archived rooms of the whole tree, not just those at the top level;
 * where a room lies is told by a column and a grouping.
 */
export default function RoomsIndexView() {
  const nodes = useNodeStore((state) => state.nodes)
  // Counts among all nodes and not among the rooms shown, so the number stays right on both sides
  // of the switch.
  const archivedCount = useMemo(() => nodes.filter((node) => node.kind === 'folder' && node.archived).length, [nodes])
  const [archived, setArchived] = useArchived(KEY, archivedCount)
  const sharedOut = useSharedOut()
  // Looked up for pictures, columns and the line of facts alike, and built again only when the
  // nodes change.
  const { desksOf, subRoomsOf } = useMemo(() => contentsOf(nodes), [nodes])
  // filter keeps the order of the store and makes a new array, which is why it is remembered until
  // the nodes or the switch change.
  const rooms = useMemo(() => nodes.filter((node) => node.kind === 'folder' && node.archived === archived), [nodes, archived])
  const names = useMemo(() => new Map(rooms.map((room) => [room.id, titleOfRoom(room)])), [rooms])

  const groups = useMemo<IndexViewGroup<Node>[]>(
    () => [
      {
        key: 'type',
        label: 'Type',
        // The order puts plain rooms before plans.
        groupOf: ({ isPlan }) => (isPlan ? { id: 'plan', label: 'Plans', order: 1 } : { id: 'room', label: 'Rooms', order: 0 }),
      },
      {
        key: 'parent',
        label: 'Parent room',
        // Top level comes first with order 0. The other groups share order 1 and go by the
        // parent's id, so parents of the same name are not merged.
        groupOf: ({ parentId }) =>
          parentId ? { id: parentId, label: names.get(parentId) ?? 'Unknown room', order: 1 } : { id: 'top', label: 'Top level', order: 0 },
      },
    ],
    [names],
  )
  // desksOf gives a list of ids, hence the length, while subRoomsOf gives the number itself.
  const columns: IndexViewColumn<Node>[] = [
    { key: 'desks', label: 'Desks', align: 'right', render: ({ id }) => desksOf(id).length },
    { key: 'rooms', label: 'Sub-rooms', align: 'right', render: ({ id }) => subRoomsOf(id) },
    { key: 'type', label: 'Type', render: ({ isPlan }) => (isPlan ? 'Plan' : 'Room') },
    { key: 'parent', label: 'In room', render: ({ parentId }) => (parentId ? (names.get(parentId) ?? '—') : 'Top level') },
    { key: 'updated', label: 'Updated', align: 'right', render: ({ updatedAt }) => formatTimeAgo(updatedAt) },
  ]

  // In the line of facts the desks are stated even when there are none, but a count of 0 sub-rooms
  // is falsy and is filtered out. A plan with two desks and no sub-room thus shows the desks and
  // "Plan". The picture of a room is made from its desks, and the small icon is that same picture
  // at 32 by 32.
  return (
    <IndexView<Node>
      storageKey={KEY}
      title={archived ? 'Archived rooms' : 'All rooms'}
      subtitle="Rooms are where your desks live. Open a room to see the desks inside it."
      items={rooms}
      idOf={idOf}
      titleOf={titleOfRoom}
      searchText={searchText}
      thumb={({ id }, size) => <RoomPicture deskIds={desksOf(id)} size={size} />}
      smallIcon={({ id }) => <RoomPicture deskIds={desksOf(id)} size={{ width: 32, height: 32 }} />}
      metaLine={({ id, isPlan }) =>
        [counted(desksOf(id).length, 'desk'), subRoomsOf(id) && counted(subRoomsOf(id), 'sub-room'), isPlan && 'Plan']
          .filter(Boolean)
          .join(' · ')
      }
      columns={columns}
      groups={groups}
      filters={filters}
      timelineDate={createdAt}
      onOpen={openRoom}
      onNew={startNewRoom}
      {...(archived && { nothingYet: 'No room is archived. “Live rooms” shows the others.' })}
      newLabel="New room"
      onReorder={placeDropped}
      itemActions={(room) => quickActions(room, actions(room))}
      itemMenu={nodeMenu}
      badge={(room) => badgeOf(room, sharedOut)}
      bulkActions={(ids, done) => bulkActions(ids, done, { archived, desks: false })}
      headerActions={<ArchiveToggle archived={archived} count={archivedCount} things="rooms" onChange={setArchived} />}
    />
  )
}

/**
 * May stand below the component, since it is read when the component renders and the whole module
 * has run by then. Used at the top level further up, it would throw.
 */
const idOf = (node: Node) => node.id
