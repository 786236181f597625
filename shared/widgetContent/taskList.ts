// The content of a task-list widget that keeps its own items.

import { newId } from '../newId.ts'
import { isObject, parseJson } from '../records/common.ts'

export interface TaskListItem {
  id: string
  title: string
  done: boolean
  dueAt: number | null
  status: string | null
}
export interface NewTask {
  title: string
  dueAt?: number | null
}

const newItem = ({ title, dueAt }: NewTask) => ({ id: newId(), title, done: false, dueAt: dueAt ?? null })

export function newTaskListContent(items: readonly NewTask[]): string {
  return JSON.stringify({ scope: 'own', filter: 'open', items: items.map(newItem) })
}

/** Null when the list shows a desk's tasks instead of items of its own. */
export function ownTaskItems(content: string): TaskListItem[] | null {
  const list = parseJson(content)
  if (!isObject(list) || list.scope !== 'own') return null
  const items = Array.isArray(list.items) ? list.items.filter(isObject) : []
  return items
    .filter((item): item is Record<string, unknown> & { title: string } => typeof item.title === 'string')
    .map((item) => ({
      id: typeof item.id === 'string' ? item.id : '',
      title: item.title,
      done: item.done === true,
      dueAt: typeof item.dueAt === 'number' ? item.dueAt : null,
      status: typeof item.status === 'string' ? item.status : null,
    }))
}

/** Null when the list has no items of its own: nothing may be written into a desk's live list. */
export function appendTasksToTaskList(content: string, newItems: readonly NewTask[]): string | null {
  const items = ownTaskItems(content)
  if (!items) return null
  const stored = parseJson(content)
  const filter = isObject(stored) && (stored.filter === 'done' || stored.filter === 'all') ? stored.filter : 'open'
  const kept = items.map(({ id, title, done, dueAt }) => ({ id: id || newId(), title, done, dueAt }))
  return JSON.stringify({ scope: 'own', filter, items: [...kept, ...newItems.map(newItem)] })
}
