// The editor of the item that was opened last, whatever screen is below it.
import { useMemo } from 'react'
import { useOpenItemStore } from '../lib/services/focusItem.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { WorkItemDetailsDialog } from './WorkItemDetailsDialog.tsx'

export default function OpenItemDialog() {
  const itemId = useOpenItemStore((state) => state.itemId)
  const item = useWorkItemStore(({ items }) => items.find(({ id }) => id === itemId))
  const nodes = useNodeStore((state) => state.nodes)
  const parentId = item?.parentId
  const desks = useMemo(() => {
    const tasks = new Set(nodes.filter(({ kind }) => kind === 'task').map(({ id }) => id))
    // Where it lives now is named too, be it archived or a room.
    return nodes
      .filter((node) => node.id === parentId || (node.kind === 'task' && !node.archived && !tasks.has(node.parentId ?? '')))
      .sort((a, b) => a.title.localeCompare(b.title))
  }, [nodes, parentId])
  if (!item) return null
  return <WorkItemDetailsDialog key={item.id} item={item} desks={desks} onClose={() => useOpenItemStore.setState({ itemId: null })} />
}
