// What can be done with a room or desk from its menu and from the lists of desks.

import { counted } from '../../../shared/counted.ts'
import type { Node } from '../../../shared/records/node.ts'
import { api } from '../lib/api/index.ts'
import { askAccountService } from '../lib/cloud/accountService.ts'
import { typeIntoNext } from '../lib/earlyKeys.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { askForName, askForText, askToChoose, askToConfirm, tell } from '../lib/prompt/prompts.ts'
import { letGoOfDesk } from '../lib/services/letGoOfDesk.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { tellNodeChange } from '../lib/stores/nodeChanges.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { announceWorkItems, useWorkItemStore } from '../lib/stores/workItems.ts'
import { noteLeftTrash, recordUndoWithToast, useUndoStore } from '../lib/undo/undo.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

export const isShared = (node: Node): boolean => node.sharedRootId !== null
const kindWord = (node: Pick<Node, 'kind'>) => (node.kind === 'folder' ? 'room' : 'desk')

const refreshAll = () => Promise.all([useNodeStore.getState().refresh(), useWorkItemStore.getState().refresh()])

export async function renameNode(node: Node): Promise<void> {
  await takeName(node, await askForName(`Rename this ${kindWord(node)}`, node.title))
}

async function takeName(node: Node, title: string | null) {
  if (title?.trim() && title.trim() !== node.title) await useNodeStore.getState().update(node.id, { title: title.trim() })
}

export async function startNewRoom(): Promise<void> {
  try {
    let naming: Promise<void> | undefined
    // Who makes a room types its name next.
    await typeIntoNext(async () => {
      const room = await useNodeStore.getState().create({ kind: 'folder', title: 'New room', parentId: null })
      useViewStore.getState().goDesks(room.id)
      naming = askForName('Name the new room', room.title, 'OK').then((title) => takeName(room, title))
    })
    await naming
  } catch (error) {
    console.error('[rooms] a new room could not be made', error)
    showNotice({ text: 'The new room could not be saved. Please try again.', icon: 'error' })
  }
}

export const togglePlan = (room: Node): Promise<void> => useNodeStore.getState().update(room.id, { isPlan: !room.isPlan })

/** What belongs to a share is archived for this user only. */
async function setArchived(node: Node, archived: boolean): Promise<void> {
  if (!isShared(node)) return useNodeStore.getState().update(node.id, { archived })
  await api.nodes.update(node.id, { archived }, 'sync')
  await useNodeStore.getState().refresh()
}

export async function archiveNodes(nodes: readonly Node[], archived: boolean): Promise<void> {
  const done: Node[] = []
  const all = (value: boolean) => async () => {
    for (const node of done) await setArchived(node, value)
  }
  try {
    for (const node of nodes) {
      await setArchived(node, archived)
      done.push(node)
    }
  } finally {
    // What was done can be undone, whatever became of the rest.
    const [first] = done
    if (first) {
      const name = done.length > 1 ? counted(done.length, 'item') : `“${first.title || `Untitled ${kindWord(first)}`}”`
      const verb = archived ? 'Archive' : 'Unarchive'
      recordUndoWithToast({
        label: `${verb} ${name}`,
        toast: `${verb}d ${name}`,
        toastIcon: archived ? 'archive' : 'unarchive',
        undo: all(!archived),
        redo: all(archived),
      })
    }
  }
}

/** False when the user thought better of it. */
export async function deleteNodePermanently(node: Pick<Node, 'id' | 'kind' | 'title'>): Promise<boolean> {
  const name = node.title.trim()
  const typed = await askForText({
    title: `Type the ${kindWord(node)}'s name to confirm`,
    label: `“${name}” and everything Ombrix learned from it are erased immediately. Tasks on it are preserved — they move to Focus. This cannot be undone.`,
    placeholder: name,
    confirmLabel: 'Delete permanently',
    danger: true,
    // There is nothing to type for a node without a name.
    confirmOnly: !name,
  })
  if (typed === null) return false
  if (name && typed.trim().toLowerCase() !== name.toLowerCase()) {
    await tell({ title: 'Name did not match', body: `Nothing was deleted. Type “${name}” exactly to confirm a permanent delete.` })
    return false
  }
  const { nodeIds, revived } = await api.nodes.deletePermanent(node.id)
  tellNodeChange({ type: 'removed', ids: nodeIds })
  noteLeftTrash(nodeIds)
  await refreshAll()
  announceWorkItems()
  if (revived) {
    const were = revived === 1 ? '1 task was' : `${revived} tasks were`
    await tell({ title: `“${name}” deleted permanently`, body: `${were} preserved and moved to Focus.` })
  }
  return true
}

export async function leaveSharedDesk(desk: Node): Promise<boolean> {
  const { sessionToken, account } = useAccountStore.getState()
  const rootId = desk.sharedRootId
  if (!rootId || !sessionToken || !account) return false
  const leaves = await askToConfirm({
    title: `Leave “${desk.title}”?`,
    body: 'It disappears from your workspace; the other participants keep it. Any tasks of yours on it move to Focus.',
    confirmLabel: 'Leave share',
    danger: true,
  })
  if (!leaves) return false
  try {
    await askAccountService(sessionToken, '/workspace/desk/share', { method: 'DELETE', body: { rootId, accountId: account.id } })
  } catch {
    await tell({
      title: 'Could not leave the share',
      body: 'The server declined or was unreachable — nothing changed. Ask the owner to remove you if it persists.',
    })
    return false
  }
  await letGoOfDesk(rootId)
  await refreshAll()
  return true
}

export async function moveNodesToTrash(nodes: readonly Node[]): Promise<void> {
  const own = nodes.filter((node) => !isShared(node))
  const shared = nodes.length - own.length
  if (!own.length) {
    if (!shared) return
    return tell({
      title: 'Only shared items selected',
      body: 'Shared desks and rooms are never trashed unilaterally — leave the share or archive them for yourself instead.',
    })
  }
  const skipped = shared ? ` ${shared} shared ${shared === 1 ? 'item is' : 'items are'} skipped — leave or archive those instead.` : ''
  const agreed = await askToConfirm({
    title: `Move ${counted(own.length, 'item')} to Trash?`,
    body: `Restorable for 7 days; what Ombrix learned stays.${skipped}`,
    confirmLabel: 'Move to Trash',
    danger: true,
  })
  if (agreed) await useNodeStore.getState().removeMany(own.map(({ id }) => id))
}

const TOP = ''

export async function moveDesksToRoom(nodes: readonly Node[]): Promise<void> {
  const desks = nodes.filter((node) => node.kind === 'task' && !isShared(node))
  if (!desks.length) return
  const { nodes: all, move } = useNodeStore.getState()
  const rooms = all.filter((node) => node.kind === 'folder' && !node.archived && !nodes.includes(node))
  const roomId = await askToChoose({
    title: `Move ${counted(desks.length, 'desk')} where?`,
    choices: [
      { value: TOP, label: 'Top level', hint: 'No room' },
      ...rooms.map(({ id, title }) => ({ value: id, label: title || 'Untitled room' })),
    ],
  })
  if (roomId === null) return
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    for (const desk of desks) if ((desk.parentId ?? TOP) !== roomId) await move(desk.id, roomId || null, null)
  } finally {
    endBatch(`Move ${counted(desks.length, 'desk')}`)
  }
}
