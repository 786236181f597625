// What can be done with an item of Focus from its row: its menu, another desk, another queue.
import type { MouseEvent } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { intentClassOf } from '../../../../shared/workItems/intents.ts'
import { workItemText } from '../../../../shared/workItems/items.ts'
import { groupRowsByDesk } from '../../../../shared/workItems/lists.ts'
import { isTerminalWorkItemState } from '../../../../shared/workItems/states.ts'
import {
  archiveItem,
  askAssistantAboutItems,
  buildFocusItemMenuItems,
  openFocusItem,
  openItemSource,
  snoozeOrWake,
  sourceLabel,
} from '../../focusLists/index.ts'
import { api } from '../../lib/api/index.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askToChoose } from '../../lib/prompt/prompts.ts'
import { listOpenDesks } from '../../lib/services/deskNodes.ts'
import { tellNodeChange } from '../../lib/stores/nodeChanges.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { recordUndo } from '../../lib/undo/undo.ts'
import { type DropPosition, type ItemPatch, type ItemTreeRow, planItemsMove, planItemsToQueue } from '../../workItems/index.ts'
import { openDesk } from '../nodeList.tsx'

export function tellNotMoved(error: unknown) {
  console.error('[focus] an item could not be moved', error)
  showNotice({ text: 'The new place could not be saved. Please try again.', icon: 'error' })
}

export async function moveItemToDesk(item: WorkItem): Promise<void> {
  const desks = listOpenDesks(useNodeStore.getState().nodes).sort((a, b) => b.updatedAt - a.updatedAt)
  if (!desks.length) return
  const deskId = await askToChoose({
    title: 'Move to a desk',
    body: `Pick a new home for “${item.title}”`,
    choices: desks.map(({ id, title }) => ({ value: id, label: title || 'Untitled desk' })),
  })
  if (!deskId) return
  const put = (parentId: string | null) => async () => {
    await api.nodes.move(item.id, parentId, null)
    tellNodeChange({ type: 'updated', id: item.id, patch: { parentId } })
    if (parentId) await api.workItems.clearDetached(item.id)
    await useWorkItemStore.getState().refresh()
  }
  await put(deskId)()
  recordUndo({ label: `Move “${item.title || 'Untitled task'}”`, undo: put(item.parentId), redo: put(deskId) })
}

async function takeOutOfGroup({ id, title, groupId }: WorkItem) {
  const put = (group: string | null) => () => useWorkItemStore.getState().updateFields(id, { groupId: group })
  if (!(await put(null)())) return
  recordUndo({ label: `Detach “${title || 'Untitled task'}”`, undo: put(groupId), redo: put(null) })
}

async function write(patches: readonly ItemPatch[]) {
  const { reclassify, updateFields } = useWorkItemStore.getState()
  for (const { id, intentClass, ...fields } of patches) {
    if (intentClass) await reclassify(id, intentClass)
    if (Object.keys(fields).length) await updateFields(id, fields)
  }
}

export interface ItemDrop {
  ids: readonly string[]
  /** The section it falls on, and the rows in it. */
  queue: string
  rows: readonly ItemTreeRow[]
  /** The row it falls on; on none, the items stand last. */
  onto?: { id: string; position: DropPosition }
}

/** Nothing for a drop that is refused, such as one below itself. */
export function planDrop({ ids, queue, rows, onto }: ItemDrop): ItemPatch[] {
  const { items } = useWorkItemStore.getState()
  if (!onto) return planItemsToQueue(ids, queue, rows, items)
  const isElsewhere = items.some((item) => ids.includes(item.id) && intentClassOf(item) !== queue)
  // The tasks of a desk keep no place of their own here.
  if (!isElsewhere && items.some((item) => ids.includes(item.id) && item.kind === 'task')) return []
  // What stands together under another desk keeps its own order.
  const beside = groupRowsByDesk(rows).find((run) => run.rows.some(({ item }) => item.id === onto.id))?.rows ?? rows
  return planItemsMove(ids, onto.id, onto.position, beside, isElsewhere ? queue : undefined, items)
}

/** A drop on a section or on one of its rows: the items and whoever belongs to them change their place, and maybe their kind. */
export async function dropItems(drop: ItemDrop): Promise<void> {
  const { ids } = drop
  const { items } = useWorkItemStore.getState()
  const patches = planDrop(drop)
  const before = patches.flatMap(({ id, intentClass }): ItemPatch[] => {
    const item = items.find((one) => one.id === id)
    return item
      ? [{ id, groupId: item.groupId, sortOrder: item.sortOrder, ...(intentClass && { intentClass: item.intentClass ?? 'to_do' }) }]
      : []
  })
  if (!patches.length) return
  await write(patches)
  recordUndo({ label: `Move ${counted(ids.length, 'task')}`, undo: () => write(before), redo: () => write(patches) })
}

async function copy(item: WorkItem) {
  await navigator.clipboard.writeText(workItemText(item))
  showNotice({ text: `Copied “${item.title}”`, icon: 'content_copy' }, 2500)
}

export function openItemMenu(event: MouseEvent, item: WorkItem): void {
  if (event.defaultPrevented) return
  event.preventDefault()
  event.stopPropagation()
  const { id, parentId, sourceUrl, groupId } = item
  const open = () => openFocusItem(id)
  const desk = useNodeStore.getState().nodes.find((node) => node.id === parentId && node.kind === 'task')
  const rows = buildFocusItemMenuItems(
    item.detachedFromId || isTerminalWorkItemState(item.workItemState)
      ? { open, moveToDesk: () => moveItemToDesk(item).catch(tellNotMoved), copy: () => copy(item) }
      : {
          open,
          ...(desk && { openDesk: () => openDesk(desk.id) }),
          ...(sourceUrl && { openSource: { label: sourceLabel(sourceUrl), run: () => openItemSource(sourceUrl) } }),
          ...snoozeOrWake(item),
          ...(!isPersonalOrg(useOrgStore.getState().activeOrgId) && { assign: open }),
          ...(groupId && { detach: () => takeOutOfGroup(item) }),
          copy: () => copy(item),
          askAssist: () => askAssistantAboutItems([item]),
          archive: () => archiveItem(item),
        },
  )
  openMenu(event, rows, { testid: 'focus-menu' })
}
