// The way back from a change of states: for the item itself and for whatever closed with it.
import { closeActionFor } from '../../../shared/workItems/intents.ts'
import type { WorkItemState } from '../../../shared/workItems/states.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { recordUndoWithToast, type UndoEntry } from '../lib/undo/undo.ts'

export async function changeStates(label: string, toastIcon: string, change: () => Promise<unknown>): Promise<void> {
  const states = () => new Map(useWorkItemStore.getState().items.map(({ id, workItemState }) => [id, workItemState]))
  const before = states()
  await change()
  const after = states()
  const changed = [...before.keys()].filter((id) => after.has(id) && after.get(id) !== before.get(id))
  if (!changed.length) return
  const set = (to: ReadonlyMap<string, string | null>) => async () => {
    for (const id of changed) await useWorkItemStore.getState().setState(id, (to.get(id) ?? 'open') as WorkItemState)
  }
  recordUndoWithToast({ label, toastIcon, undo: set(before), redo: set(after) })
}

/** The way back from an item that was just made: it is dismissed. But that is how a thought is done with, and this one never was. */
export function takeBack(id: string): Promise<boolean> {
  const { items, setState } = useWorkItemStore.getState()
  const made = items.find((item) => item.id === id)
  return setState(id, made && closeActionFor(made.intentClass).state === 'dismissed' ? 'reclassified' : 'dismissed')
}

export function recordMade(ids: readonly string[], toast: Pick<UndoEntry, 'label' | 'toast' | 'toastIcon' | 'toastAction'>): void {
  recordUndoWithToast({
    ...toast,
    undo: async () => {
      for (const id of ids) await takeBack(id)
    },
    redo: async () => {
      for (const id of ids) await useWorkItemStore.getState().setState(id, 'open')
    },
  })
}
