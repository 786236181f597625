// The items of a task list that keeps its own.
import { newId } from '../../../../shared/newId.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { readFilter, type TaskFilter } from './deskTasks.ts'

/** A day that is chosen in such a list is stored with this hour. */
export const OWN_DUE_HOUR = 12

/** Fields of other versions stay with the item. */
export interface OwnTask extends Record<string, unknown> {
  id: string
  title: string
  done: boolean
  dueAt: number | null
}
export interface OwnList {
  filter: TaskFilter
  items: OwnTask[]
}

export const isOwnList = (content: string): boolean => {
  const stored = parseJson(content)
  return isObject(stored) && stored.scope === 'own'
}

export function readOwnList(content: string): OwnList {
  const stored = parseJson(content)
  const list = isObject(stored) ? stored : {}
  return {
    filter: readFilter(list.filter),
    items: (Array.isArray(list.items) ? list.items : []).flatMap((item): OwnTask[] => {
      if (!isObject(item) || typeof item.title !== 'string') return []
      const { id, title, done, dueAt } = item
      const known = {
        id: typeof id === 'string' && id ? id : newId(),
        title,
        done: done === true,
        dueAt: typeof dueAt === 'number' ? dueAt : null,
      }
      return [{ ...item, ...known }]
    }),
  }
}

export const writeOwnList = ({ filter, items }: OwnList): string => JSON.stringify({ scope: 'own', filter, items })

export const newOwnTask = (title: string, done = false): OwnTask => ({ id: newId(), title, done, dueAt: null })

export function shownOwnTasks({ filter, items }: OwnList): OwnTask[] {
  const due = (task: OwnTask) => task.dueAt ?? Number.POSITIVE_INFINITY
  return items
    .filter(({ done }) => filter === 'all' || done === (filter === 'done'))
    .sort((a, b) => Number(a.done) - Number(b.done) || (due(a) === due(b) ? 0 : due(a) - due(b)))
}
