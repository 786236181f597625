// What is written into a list of its own is in Focus too: an item of work with the same id, words, due day and state.
import { useEffect, useRef } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { dueOnDay, momentText } from '../../../../shared/workItems/due.ts'
import { isTerminalWorkItemState } from '../../../../shared/workItems/states.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { OWN_DUE_HOUR, type OwnTask } from './ownTasks.ts'

/** The list stores a chosen day with its noon: nobody is to be reminded at twelve. */
const dueOf = ({ dueAt }: OwnTask) => {
  if (dueAt === null) return null
  return dueAt === new Date(dueAt).setHours(OWN_DUE_HOUR, 0, 0, 0) ? dueOnDay(dueAt) : momentText(dueAt)
}
const known = (id: string) => useWorkItemStore.getState().items.find((item) => item.id === id)

async function tellOne(before: OwnTask | undefined, after: OwnTask | undefined, deskId: string | null) {
  const { create, setState, updateFields } = useWorkItemStore.getState()
  const task = after ?? before
  if (!task) return
  const item = known(task.id)
  if (!after) return void (item && (await setState(task.id, 'archived')))
  // Finished things that are pasted in are no work any more.
  if (!item) return void (!after.done && (await create({ id: after.id, title: after.title, parentId: deskId, dueAt: dueOf(after) })))
  if (isTerminalWorkItemState(item.workItemState) !== after.done) await setState(after.id, after.done ? 'completed' : 'open')
  // A new name leaves the time alone that Focus was given.
  const isMoved = before && before.dueAt !== after.dueAt
  if (before && (before.title !== after.title || isMoved))
    await updateFields(after.id, { title: after.title, ...(isMoved && { dueAt: dueOf(after) }) })
}

/** Called with the list before and after each change. The list itself is saved whatever becomes of this. */
export function tellFocus(before: readonly OwnTask[], after: readonly OwnTask[], { taskId }: Widget) {
  const old = new Map(before.map((task) => [task.id, task]))
  const next = new Map(after.map((task) => [task.id, task]))
  const changed = [...new Set([...old.keys(), ...next.keys()])].filter((id) => old.get(id) !== next.get(id))
  const tell = async () => {
    for (const id of changed) await tellOne(old.get(id), next.get(id), taskId || null)
  }
  tell().catch((error: unknown) => console.warn('[tasks] Focus was not told', error))
}

const sameAs = (item: WorkItem, task: OwnTask): OwnTask => {
  const done = isTerminalWorkItemState(item.workItemState)
  return done === task.done && item.title === task.title ? task : { ...task, done, title: item.title || task.title }
}

/** What is ticked off or renamed in Focus changes here, also what was while nobody looked at the list. */
export function useFocusChanges(isOn: boolean, items: readonly OwnTask[], change: (next: OwnTask[]) => void) {
  const latest = useRef({ items, change })
  latest.current = { items, change }
  useEffect(() => {
    if (!isOn) return
    const take = (changed: readonly WorkItem[]) => {
      const byId = new Map(changed.map((item) => [item.id, item]))
      const now = latest.current.items
      const next = now.map((task) => {
        const item = byId.get(task.id)
        return item ? sameAs(item, task) : task
      })
      if (next.some((task, at) => task !== now[at])) latest.current.change(next)
    }
    if (useWorkItemStore.getState().loaded) take(useWorkItemStore.getState().items)
    return useWorkItemStore.subscribe((state, before) => {
      if (state.items === before.items) return
      const old = new Map(before.items.map((item) => [item.id, item]))
      // Only what has changed there: an older state must not take back a tick that is just being saved.
      take(
        state.items.filter((item) => {
          const was = old.get(item.id)
          return was ? was.workItemState !== item.workItemState || was.title !== item.title : !before.loaded
        }),
      )
    })
  }, [isOn])
}
