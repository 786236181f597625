// What is written into a list of its own is in Focus too: an item of work with the same id, words, due day and state.
import { useEffect, useRef } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { dueOnDay, momentText, parseDueValue, startOfDay } from '../../../../shared/workItems/due.ts'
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

/** The list names days only: one that is the same stays with the hour it has. */
function dayOf(item: WorkItem, { dueAt }: OwnTask): number | null {
  const due = parseDueValue(item.dueAt)
  if (!due) return null
  if (dueAt !== null && startOfDay(dueAt) === startOfDay(due.ms)) return dueAt
  return due.allDay ? new Date(due.ms).setHours(OWN_DUE_HOUR, 0, 0, 0) : due.ms
}

/** `was`: the item before. A day that Focus has not changed stays: here a newer one may just be on its way there. */
const sameAs = (item: WorkItem, task: OwnTask, was: WorkItem | undefined): OwnTask => {
  const done = isTerminalWorkItemState(item.workItemState)
  const dueAt = was && was.dueAt === item.dueAt ? task.dueAt : dayOf(item, task)
  const isSame = done === task.done && item.title === task.title && dueAt === task.dueAt
  return isSame ? task : { ...task, done, dueAt, title: item.title || task.title }
}

/** What is ticked off, renamed or given another day in Focus changes here, also what was while nobody looked at the list. */
export function useFocusChanges(isOn: boolean, items: readonly OwnTask[], change: (next: OwnTask[]) => void) {
  const latest = useRef({ items, change })
  latest.current = { items, change }
  useEffect(() => {
    if (!isOn) return
    const take = (changed: readonly WorkItem[], old?: ReadonlyMap<string, WorkItem>) => {
      const byId = new Map(changed.map((item) => [item.id, item]))
      const now = latest.current.items
      const next = now.map((task) => {
        const item = byId.get(task.id)
        return item ? sameAs(item, task, old?.get(task.id)) : task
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
          if (!was) return !before.loaded
          return was.workItemState !== item.workItemState || was.title !== item.title || was.dueAt !== item.dueAt
        }),
        old,
      )
    })
  }, [isOn])
}
