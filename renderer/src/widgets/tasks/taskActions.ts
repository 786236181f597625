// What the list does to the desk's tasks. A task is a node and, to Focus, a work item: both lists learn of each change.
import type { Node, NodePatch } from '../../../../shared/records/node.ts'
import { DEFAULT_INTENT_CLASS } from '../../../../shared/workItems/intents.ts'
import { api } from '../../lib/api/index.ts'
import { formatDay } from '../../lib/dates.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { tellNodeChange } from '../../lib/stores/nodeChanges.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { announceWorkItems, useWorkItemStore } from '../../lib/stores/workItems.ts'
import { recordUndo, recordUndoWithToast, useUndoStore } from '../../lib/undo/undo.ts'
import type { TaskLine } from './taskLines.ts'

export async function refreshTasks(): Promise<void> {
  await Promise.all([useNodeStore.getState().refresh(), useWorkItemStore.getState().refresh()])
}
const tellFocus = () => {
  announceWorkItems()
  void useWorkItemStore.getState().refresh()
}

const tellFailure = (text: string) => (error: unknown) => {
  console.error('[tasks]', error)
  showNotice({ text, icon: 'error' }, 8000)
}
const notSaved = tellFailure('That change could not be saved. Please try again.')

export async function patchTask(id: string, patch: NodePatch, began?: string): Promise<void> {
  try {
    await useNodeStore.getState().update(id, patch, began)
    tellFocus()
  } catch (error) {
    notSaved(error)
    // Whoever writes on must not take for stored what is not.
    if (began !== undefined) throw error
  }
}

/** False when it could not be added. */
export async function addTask(parentId: string, title: string): Promise<boolean> {
  try {
    await useNodeStore.getState().create({ kind: 'task', parentId, title })
    tellFocus()
    return true
  } catch (error) {
    tellFailure(`“${title}” could not be added. Please try again.`)(error)
    return false
  }
}

/** One step to undo, also when it stops half-way. */
export async function addTaskLines(parentId: string, lines: readonly TaskLine[]): Promise<void> {
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  let added = 0
  try {
    for (const { title, done } of lines) {
      const task = await useNodeStore.getState().create({ kind: 'task', parentId, title })
      added++
      // Past work is noted without being celebrated.
      if (!done) continue
      await api.nodes.update(task.id, { status: 'done' })
      tellNodeChange({ type: 'updated', id: task.id, patch: { status: 'done' } })
    }
  } catch (error) {
    tellFailure(`Only ${added} of ${lines.length} tasks could be added.`)(error)
  } finally {
    endBatch(`Add ${added} ${added === 1 ? 'task' : 'tasks'}`)
    await useNodeStore.getState().refresh()
    tellFocus()
  }
}

export async function reclassifyTask({ id, title, intentClass: before }: Node, intentClass: string): Promise<void> {
  const put = (kind: string) => async () => {
    await useWorkItemStore.getState().reclassify(id, kind)
    await refreshTasks()
  }
  try {
    await put(intentClass)()
  } catch (error) {
    return notSaved(error)
  }
  const undo = put(before ?? DEFAULT_INTENT_CLASS)
  recordUndo({ label: `Change the kind of “${title || 'Untitled'}”`, undo, redo: put(intentClass) })
}

export async function snoozeTask({ id, title }: Node, until: number | null): Promise<void> {
  const { items, snooze } = useWorkItemStore.getState()
  const before = items.find((item) => item.id === id)?.snoozeUntil ?? null
  const put = (time: number | null) => async () => {
    await snooze(id, time)
    await refreshTasks()
    announceWorkItems()
  }
  try {
    await put(until)()
  } catch (error) {
    return notSaved(error)
  }
  // The task has just gone from the list: whoever pressed by mistake finds it here.
  const name = `“${title || 'Untitled'}”`
  const step = { undo: put(before), redo: put(until) }
  if (until === null) recordUndo({ label: `Woke ${name}`, ...step })
  else recordUndoWithToast({ label: `Snoozed ${name} until ${formatDay(until)}`, toastIcon: 'snooze', ...step })
}
