// Closes an item the way a person expects: its open subtasks, and the desk on which nothing is left, are asked about.
import type { Node } from '../../../shared/records/node.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { closeActionFor } from '../../../shared/workItems/intents.ts'
import { isLiveWorkItem } from '../../../shared/workItems/items.ts'
import type { WorkItemState } from '../../../shared/workItems/states.ts'
import { askToChoose, askToConfirm } from '../lib/prompt/prompts.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { useUndoStore } from '../lib/undo/undo.ts'
import { openStepsOf } from './itemTree.ts'
import { changeStates } from './stateUndo.ts'

/** The desk that an item stands on; a member of a group without one stands where its leader does. */
export function deskOfItem(item: WorkItem, items: ById<WorkItem>, nodes: ById<Node>): Node | null {
  const seen = new Set<string>()
  const deskAt = (id: string | null) => {
    const node = nodes.get(id ?? '')
    return node?.kind === 'task' && !seen.has(node.id) ? node : undefined
  }
  for (let at: WorkItem | undefined = item; at && !seen.has(at.id); at = items.get(at.groupId ?? '')) {
    seen.add(at.id)
    let desk: Node | null = null
    // A focus task can stand below another one.
    for (let above = deskAt(at.parentId); above; above = deskAt(above.parentId)) {
      desk = above
      seen.add(above.id)
    }
    if (desk) return desk
  }
  return null
}
type ById<T> = ReadonlyMap<string, T>
const byId = <T extends { id: string }>(list: readonly T[]): ById<T> => new Map(list.map((one) => [one.id, one]))

/** Wherever it is pressed, it can be taken back, and its desk with it. */
export async function closeTask(item: WorkItem, state: WorkItemState): Promise<void> {
  const label = `${closeActionFor(item.intentClass).label}: “${item.title || 'Untitled task'}”`
  const { beginBatch, endBatch } = useUndoStore.getState()
  let isJoined = false
  // Not before the questions are answered: what is saved behind them is no part of the step.
  const joinDesk = () => {
    isJoined = true
    beginBatch()
  }
  try {
    await changeStates(label, 'check_circle', () => close(item, state, joinDesk))
  } finally {
    if (isJoined) endBatch(label)
  }
}

/** The open subtasks that are to go with the item; null when it is to stay too. */
export async function askForSubtasks(item: WorkItem): Promise<WorkItem[] | null> {
  const subtasks = openStepsOf(item.id, useWorkItemStore.getState().items)
  const count = subtasks.length
  if (!count) return []
  const answer = await askToChoose({
    title: 'Close its subtasks too?',
    label: `“${item.title || 'This item'}” still has ${count} open ${count === 1 ? 'subtask' : 'subtasks'}.`,
    choices: [
      { value: 'all', label: `Close all ${count} with it` },
      { value: 'one', label: 'Just this one — subtasks stay open' },
    ],
  })
  if (answer === 'all') return subtasks
  return answer === 'one' ? [] : null
}

async function close(item: WorkItem, state: WorkItemState, joinDesk: () => void): Promise<void> {
  const { items, setState } = useWorkItemStore.getState()
  const subtasks = await askForSubtasks(item)
  if (!subtasks) return
  for (const subtask of subtasks) await setState(subtask.id, closeActionFor(subtask.intentClass).state)
  const closed = new Set([item, ...subtasks].map(({ id }) => id))
  await setState(item.id, state)

  const { nodes, update } = useNodeStore.getState()
  const [knownItems, knownNodes] = [byId(items), byId(nodes)]
  const desk = deskOfItem(item, knownItems, knownNodes)
  if (!desk || desk.archived || desk.status === 'done' || desk.status === 'parked') return
  if (items.some((one) => !closed.has(one.id) && isLiveWorkItem(one) && deskOfItem(one, knownItems, knownNodes) === desk)) return
  // The item is closed already: there is nothing left to cancel.
  const isDone = await askToConfirm({
    title: 'Desk complete?',
    body: `Everything on “${desk.title || 'this desk'}” is closed.`,
    confirmLabel: 'Mark the desk done',
    cancelLabel: 'Leave it as is',
    cancelIsDefault: true,
  })
  if (!isDone) return
  joinDesk()
  await update(desk.id, { status: 'done' })
}
