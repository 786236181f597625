// What the lists of rooms and of desks have in common.
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { Node, NodeStatus } from '../../../shared/records/node.ts'
import { archiveNodes, buildNodeMenuItems, moveDesksToRoom, moveNodesToTrash } from '../focusLists/index.ts'
import { api } from '../lib/api/index.ts'
import { Button } from '../lib/kit/Button.tsx'
import type { ContextMenuItem, MenuAction } from '../lib/menu/items.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { openShareDialog } from '../lib/services/shareDialog.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { useShareLinkStore } from '../sharing/index.ts'
import type { IndexBulkAction, IndexItemAction } from './list/types.ts'

export const titleOfRoom = (room: Pick<Node, 'title'>) => room.title || 'Untitled room'
export const titleOfDesk = (desk: Pick<Node, 'title'>) => desk.title || 'Untitled desk'

export const STATUSES: readonly { status: NodeStatus; label: string }[] = [
  { status: 'open', label: 'To do' },
  { status: 'in_progress', label: 'In progress' },
  { status: 'done', label: 'Done' },
  { status: 'parked', label: 'On hold' },
]
/** Groups stand in the order in which work moves on. */
const RANKS: Record<NodeStatus, number> = { open: 0, in_progress: 1, parked: 2, done: 3 }
export const rankOfStatus = (status: NodeStatus) => RANKS[status] ?? RANKS.open
export const labelOfStatus = (status: NodeStatus) => STATUSES.find((one) => one.status === status)?.label ?? 'To do'

export function openDesk(deskId: string) {
  useNodeStore.getState().setActive(deskId)
  useViewStore.getState().goTask(deskId)
}

export function openRoom(room: Pick<Node, 'id' | 'isPlan'>) {
  const { goProject, goRoom } = useViewStore.getState()
  if (room.isPlan) goProject(room.id)
  else goRoom(room.id)
}

/** What the user shares with others by a link that still works. */
export function useSharedOut(): ReadonlySet<string> {
  const [ids, setIds] = useState<ReadonlySet<string>>(new Set())
  const outgoing = useShareLinkStore((state) => state.outgoing)
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again when a link was made or taken back
  useEffect(() => {
    let current = true
    api.shares
      .listAll()
      .then((links) => {
        const live = links.filter(({ revoked, expiresAt }) => !revoked && (expiresAt === null || expiresAt > Date.now()))
        if (current) setIds(new Set(live.map(({ entityId }) => entityId)))
      })
      .catch((error: unknown) => console.warn('[rooms] the links could not be listed', error))
    return () => {
      current = false
    }
  }, [outgoing])
  return ids
}

const share = (node: Node) => {
  const isRoom = node.kind === 'folder'
  openShareDialog({ kind: isRoom ? 'folder' : 'task', id: node.id, title: node.title || (isRoom ? 'this room' : 'this desk') })
}
export const nodeMenu = (node: Node): ContextMenuItem[] => buildNodeMenuItems(node, { onShare: () => share(node) })

const rowsOf = (items: readonly ContextMenuItem[]): MenuAction[] =>
  items.flatMap((item) => (item.separator ? [] : [item, ...rowsOf(item.children ?? [])]))

/** The rows of the node's own menu that also get a small button, so that both always do the same. */
export function quickActions(node: Node, wanted: readonly Pick<IndexItemAction, 'key' | 'label' | 'title' | 'icon'>[]): IndexItemAction[] {
  const rows = rowsOf(nodeMenu(node))
  return wanted.flatMap((action) => {
    const row = rows.find(({ testid }) => testid === `node-menu-${action.key}`)
    return row?.onClick ? [{ ...action, onClick: row.onClick }] : []
  })
}

export function bulkActions(
  ids: readonly string[],
  done: () => void,
  { archived, desks }: { archived: boolean; desks: boolean },
): IndexBulkAction[] {
  const { nodes } = useNodeStore.getState()
  const chosen = ids.flatMap((id) => nodes.find((node) => node.id === id) ?? [])
  const run = (work: (nodes: readonly Node[]) => Promise<void>) => async () => {
    try {
      await work(chosen)
    } catch (error) {
      console.error('[rooms] not everything could be changed', error)
      showNotice({ text: 'Not everything could be changed. Please try again.', icon: 'error' })
    }
    // Whoever thinks better of it keeps the selection.
    const now = useNodeStore.getState().nodes
    if (chosen.some((node) => !now.includes(node))) done()
  }
  return [
    ...(desks ? [{ key: 'move', icon: 'drive_file_move', label: 'Move to room…', onClick: run(moveDesksToRoom) }] : []),
    archived
      ? { key: 'unarchive', icon: 'unarchive', label: 'Unarchive', onClick: run((nodes) => archiveNodes(nodes, false)) }
      : { key: 'archive', icon: 'archive', label: 'Archive', onClick: run((nodes) => archiveNodes(nodes, true)) },
    { key: 'trash', icon: 'delete', label: 'Move to Trash', onClick: run(moveNodesToTrash) },
  ]
}

/** Only the one that was dragged moves: before the next of its own room, or to the end of it. */
export function placeDropped(ids: readonly string[], movedId: string): void {
  const { nodes, move } = useNodeStore.getState()
  const parentOf = (id: string) => nodes.find((node) => node.id === id)?.parentId ?? null
  const parentId = parentOf(movedId)
  const next = ids.slice(ids.indexOf(movedId) + 1).find((id) => parentOf(id) === parentId)
  move(movedId, parentId, next ?? null).catch((error: unknown) => {
    console.error('[rooms] the order could not be saved', error)
    showNotice({ text: 'The new order could not be saved. Please try again.', icon: 'error' })
  })
}

/** Whether the archived ones are shown, remembered for each list. `place`: the room whose desks it lists. */
export function useArchived(storageKey: string, count: number, place = ''): [boolean, (archived: boolean) => void] {
  const key = `${storageKey}.archived`
  const [archived, setArchived] = useState(() => localStorage.getItem(key) === '1')
  const isLoaded = useNodeStore(({ loaded }) => loaded)
  const entered = useRef<string | null>(null)
  const show = (next: boolean) => {
    setArchived(next)
    localStorage.setItem(key, next ? '1' : '0')
  }
  useLayoutEffect(() => {
    if (!isLoaded || entered.current === place) return
    entered.current = place
    // Whoever comes to an empty list would think that everything has gone.
    if (archived && !count) show(false)
  })
  return [archived, show]
}

export interface ArchiveToggleProps {
  archived: boolean
  count: number
  /** "rooms" or "desks". */
  things: string
  onChange: (archived: boolean) => void
}

export function ArchiveToggle({ archived, count, things, onChange }: ArchiveToggleProps) {
  if (!archived && !count) return null
  return archived ? (
    <Button tone="plain" icon="arrow_back" data-tip={`Back to live ${things}`} onClick={() => onChange(false)}>
      Live {things}
    </Button>
  ) : (
    <Button tone="plain" icon="inventory_2" data-tip={`Show archived ${things}`} onClick={() => onChange(true)}>
      Archived ({count})
    </Button>
  )
}
