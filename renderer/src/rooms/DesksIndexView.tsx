// All desks, or those of one room and the rooms in it.
import { useMemo } from 'react'
import { counted } from '../../../shared/counted.ts'
import type { Node } from '../../../shared/records/node.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { formatTimeAgo } from '../../../shared/timeAgo.ts'
import { parseDueValue } from '../../../shared/workItems/due.ts'
import { isTerminalWorkItemState } from '../../../shared/workItems/states.ts'
import { renameNode } from '../focusLists/index.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { listDesks } from '../lib/services/deskNodes.ts'
import { startNewDeskFlow } from '../lib/services/newDesk.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { useWidgetCounts } from './deskWidgets.ts'
import { IndexView } from './list/IndexView.tsx'
import type { IndexItemAction, IndexViewColumn, IndexViewGroup } from './list/types.ts'
import {
  ArchiveToggle,
  bulkActions,
  labelOfStatus,
  nodeMenu,
  openDesk,
  placeDropped,
  quickActions,
  rankOfStatus,
  STATUSES,
  titleOfDesk,
  titleOfRoom,
  useArchived,
  useSharedOut,
} from './nodeList.tsx'
import { badgeOf } from './SharedBadge.tsx'
import { DeskPicture } from './Thumbnails.tsx'

/**
 * Used both for the list's own storage and for the archive switch, and the same whether one room
 * or all desks are shown.
 */
const KEY = 'desks-index'
/**
 * Two days in milliseconds.
 */
const SOON = 48 * 3_600_000
/**
 * Defined out here, as are the other small functions, so that they stay the same functions from
 * one render to the next.
 */
const idOf = (node: Node) => node.id
const searchText = ({ title, description }: Node) => `${title} ${description}`
const updatedAt = (desk: Node) => desk.updatedAt
const filters = STATUSES.map(({ status, label }) => ({ key: status, label, predicate: (desk: Node) => desk.status === status }))
/**
 * Lacks onClick, as the type says: quickActions gets this list together with the desk in question.
 */
const actions: Omit<IndexItemAction, 'onClick'>[] = [
  { key: 'share-team', icon: 'group_add', label: 'Share with team or group', title: 'Share with your team or a group' },
  { key: 'share', icon: 'link', label: 'Create public link', title: 'Create a public link — anyone with it can view this desk' },
  { key: 'rename', icon: 'edit', label: 'Rename desk' },
]

/** The room and every room below it, archived ones too. */
export function roomScope(nodes: readonly Node[], roomId: string): ReadonlySet<string> {
  const scope = new Set([roomId])
  // A Set that grows while it is looped over also visits what was added. With a room a that holds
  // b, and b holding c, the loop starts at a, adds b, then reaches b and adds c. Adding a known id
  // changes nothing, so even rooms that contain each other bring it to an end.
  for (const id of scope) for (const node of nodes) if (node.kind === 'folder' && node.parentId === id) scope.add(node.id)
  return scope
}

/** How many items of each desk are open, and how many of them are due within two days. */
export function countOpenItems(items: readonly WorkItem[], now: number): ReadonlyMap<string, { open: number; due: number }> {
  const counts = new Map<string, { open: number; due: number }>()
  for (const { parentId, workItemState, dueAt } of items) {
    // Items without a parent belong to no desk, and finished ones are not open. A desk with
    // nothing open gets no entry at all, so get() gives undefined for it.
    if (!parentId || isTerminalWorkItemState(workItemState)) continue
    const count = counts.get(parentId) ?? { open: 0, due: 0 }
    const due = parseDueValue(dueAt)
    // There is no lower bound, so what is overdue counts as due too. Seen from Monday 9:00, an
    // item due Wednesday 8:00 counts and one due at 9:00 sharp does not. An item without a
    // readable due date adds to open alone.
    counts.set(parentId, { open: count.open + 1, due: count.due + (due && due.ms < now + SOON ? 1 : 0) })
  }
  return counts
}

/**
 * Narrows the nodes in two steps, first to the desks in scope, then to the live or the archived
 * ones, and gives the rest to IndexView. Without a roomId the scope is everything.
 */
export default function DesksIndexView({ roomId }: { roomId?: string }) {
  const nodes = useNodeStore((state) => state.nodes)
  const workItems = useWorkItemStore((state) => state.items)
  const sharedOut = useSharedOut()
  // Can be undefined although a roomId was given, when no such node is there. Title, subtitle and
  // buttons below tell these cases apart.
  const room = roomId ? nodes.find(({ id }) => id === roomId) : undefined
  const inScope = useMemo(() => {
    const scope = roomId ? roomScope(nodes, roomId) : null
    // A desk at the top level has no parent and is looked up as '', which is no room's id, so it
    // drops out as soon as a room is given.
    return listDesks(nodes).filter(({ parentId }) => !scope || scope.has(parentId ?? ''))
  }, [nodes, roomId])
  // Counted before the split, so the number on the switch is the same whichever side is shown.
  const archivedCount = useMemo(() => inScope.filter((desk) => desk.archived).length, [inScope])
  const [archived, setArchived] = useArchived(KEY, archivedCount, roomId)
  const desks = useMemo(() => inScope.filter((desk) => desk.archived === archived), [inScope, archived])
  // Takes in archived rooms too, since a live desk may lie in one.
  const names = useMemo(
    () => new Map(nodes.filter(({ kind }) => kind === 'folder').map((folder) => [folder.id, titleOfRoom(folder)])),
    [nodes],
  )
  // The clock is read when the work items change, not at every render.
  const open = useMemo(() => countOpenItems(workItems, Date.now()), [workItems])
  // The inner useMemo keeps the list of ids the same array until the desks change; a plain map
  // would hand the hook a new one at every render.
  const widgetCounts = useWidgetCounts(useMemo(() => desks.map(idOf), [desks]))

  const groups = useMemo<IndexViewGroup<Node>[]>(
    () => [
      {
        key: 'status',
        label: 'Status',
        // The rank puts the groups in the order of the statuses and not of their labels.
        groupOf: ({ status }) => ({ id: status, label: labelOfStatus(status), order: rankOfStatus(status) }),
      },
      {
        key: 'room',
        label: 'Room',
        // Grouped by id, so two rooms of the same name stay apart. Desks whose room is not among
        // the nodes still get a heading.
        groupOf: ({ parentId }) => ({
          id: parentId ?? 'top',
          label: parentId ? (names.get(parentId) ?? 'Unknown room') : 'Top level',
          order: 0,
        }),
      },
    ],
    [names],
  )
  // With ?? a count of 0 is shown as 0, and the dash is left for a count that is not known.
  const columns: IndexViewColumn<Node>[] = [
    { key: 'room', label: 'Room', render: ({ parentId }) => (parentId ? (names.get(parentId) ?? '—') : 'Top level') },
    { key: 'status', label: 'Status', render: ({ status }) => labelOfStatus(status) },
    { key: 'items', label: 'Items', align: 'right', render: ({ id }) => widgetCounts[id] ?? '—' },
    { key: 'updated', label: 'Updated', align: 'right', render: (desk) => formatTimeAgo(desk.updatedAt) },
  ]
  // Puts together the line under a title. What does not apply becomes undefined, false or 0 and is
  // filtered out before joining, so a desk with two open items and none due says "2 open" and
  // nothing about due dates. An unknown widget count is left out, while a known 0 reads "empty".
  const describe = ({ id, parentId, status }: Node) => {
    const count = widgetCounts[id]
    const items = open.get(id)
    const facts = [
      labelOfStatus(status),
      count !== undefined && (count ? counted(count, 'item') : 'empty'),
      items && `${items.open} open`,
      items?.due && `${items.due} due`,
    ]
    // The heading of a room has said its name already.
    const where = !room && parentId && names.get(parentId)
    return (
      <>
        {where && (
          <span>
            {where}
            <i> · </i>
          </span>
        )}
        {facts.filter(Boolean).join(' · ')}
      </>
    )
  }

  const where = room ? ` in ${titleOfRoom(room)}` : ''
  // Asks for roomId and not for room, so the title does not promise all desks when the room cannot
  // be found.
  const first = archived ? 'Archived desks' : roomId ? 'Desks' : 'All desks'
  // An empty list of nodes says nothing about one room, as it may simply not be filled yet. Only
  // when other nodes are there is the room taken to be gone.
  const isGone = !!roomId && !room && nodes.length > 0
  // The text for an empty list is passed only in the archive; otherwise the property is absent and
  // IndexView uses its own. A new desk is put into the room shown, or at the top level when there
  // is none.
  return (
    <IndexView<Node>
      storageKey={KEY}
      title={first + where}
      subtitle={
        isGone
          ? 'This room is not here any more. If it is in the Trash, it comes back from there with its desks.'
          : `Every canvas ${room ? 'that lives in this room' : 'across your rooms'}. Open one to bring its notes, files and tools to the surface.`
      }
      items={desks}
      idOf={idOf}
      titleOf={titleOfDesk}
      searchText={searchText}
      thumb={({ id }, size) => <DeskPicture deskId={id} size={size} />}
      smallIcon={() => <SymbolIcon name="desk" size={18} />}
      metaLine={describe}
      longMeta={!room}
      columns={columns}
      groups={groups}
      filters={filters}
      timelineDate={updatedAt}
      onOpen={(desk) => openDesk(desk.id)}
      onNew={() => startNewDeskFlow(room?.id ?? null)}
      newLabel="New desk"
      {...(archived && { nothingYet: 'No desk is archived here. “Live desks” shows the others.' })}
      onReorder={placeDropped}
      itemActions={(desk) => quickActions(desk, actions)}
      itemMenu={nodeMenu}
      badge={(desk) => badgeOf(desk, sharedOut)}
      bulkActions={(ids, done) => bulkActions(ids, done, { archived, desks: true })}
      headerActions={
        <>
          {room && (
            <>
              <Button tone="plain" icon="arrow_back" onClick={() => useViewStore.getState().goRooms()}>
                All rooms
              </Button>
              <Button tone="plain" icon="edit" onClick={() => renameNode(room)}>
                Rename
              </Button>
            </>
          )}
          <ArchiveToggle archived={archived} count={archivedCount} things="desks" onChange={setArchived} />
        </>
      }
    />
  )
}
