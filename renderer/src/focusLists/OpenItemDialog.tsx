// The editor of the item that was opened last, whatever screen is below it.
import { useEffect, useMemo, useState } from 'react'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { useOpenItemStore } from '../lib/services/focusItem.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { WorkItemDetailsDialog } from './WorkItemDetailsDialog.tsx'

const close = () => useOpenItemStore.setState({ itemId: null })

/** A search finds colleagues' tasks too, which no list of one's own holds. */
function useItem(itemId: string | null): WorkItem | undefined {
  const listed = useWorkItemStore(({ items }) => items.find(({ id }) => id === itemId))
  const [last, setLast] = useState<WorkItem | null>(null)
  useEffect(() => {
    if (!itemId) return
    if (listed) return setLast(listed)
    let isCurrent = true
    let isShown = false
    const giveUp = (text: string) => {
      close()
      showNotice({ text, icon: 'error' })
    }
    const read = async () => {
      const found = await api.workItems.get(itemId).catch(() => undefined)
      if (!isCurrent) return
      if (found) setLast(found)
      else if (found === null) giveUp('This task is no longer there.')
      else if (!isShown) giveUp('This task could not be opened. Please try again.')
      isShown = true
    }
    const readAnew = () => void read()
    readAnew()
    addEventListener('zv:workitems-changed', readAnew)
    return () => {
      isCurrent = false
      removeEventListener('zv:workitems-changed', readAnew)
    }
  }, [itemId, listed])
  return listed ?? (last?.id === itemId ? last : undefined)
}

export default function OpenItemDialog() {
  const itemId = useOpenItemStore((state) => state.itemId)
  const item = useItem(itemId)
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
  return <WorkItemDetailsDialog key={item.id} item={item} desks={desks} onClose={close} />
}
