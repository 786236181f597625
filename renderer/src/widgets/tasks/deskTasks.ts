// Which of the desk's tasks the list shows, in which order and under which headings.

import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { Node } from '../../../../shared/records/node.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { parseDueValue, resolveDueInfo } from '../../../../shared/workItems/due.ts'
import {
  INTENT_CLASSES,
  INTENT_COLORS,
  INTENT_ICONS,
  INTENT_LABELS,
  type IntentClass,
  intentClassOf,
} from '../../../../shared/workItems/intents.ts'
import { isSnoozed, rankInList, taskAsWorkItem } from '../../../../shared/workItems/items.ts'
import { isTerminalWorkItemState } from '../../../../shared/workItems/states.ts'

const one = <T extends string>(value: unknown, allowed: readonly T[], otherwise: T): T =>
  allowed.find((word) => word === value) ?? otherwise

export const FILTERS = [
  { value: 'open', label: 'Active' },
  { value: 'done', label: 'Done' },
  { value: 'all', label: 'All' },
] as const
export type TaskFilter = (typeof FILTERS)[number]['value']
export const readFilter = (value: unknown): TaskFilter => one(value, ['open', 'done', 'all'], 'open')

export interface DeskListSettings {
  scope: 'desk' | 'all'
  filter: TaskFilter
  view: 'list' | 'table'
  group: 'none' | 'queue' | 'due'
  ranked: boolean
  /** Tasks whose details are open. */
  expanded: string[]
}

export function readDeskList(content: string): DeskListSettings {
  const stored = parseJson(content)
  const { scope, filter, view, group, ranked, expanded } = isObject(stored) ? stored : {}
  return {
    scope: one(scope, ['all', 'desk'], 'desk'),
    filter: readFilter(filter),
    view: one(view, ['list', 'table'], 'list'),
    group: one(group, ['none', 'queue', 'due'], 'none'),
    ranked: ranked === true,
    expanded: Array.isArray(expanded) ? expanded.filter((id) => typeof id === 'string') : [],
  }
}

/** One setting into what is stored, where keys of other versions stay. */
export function changeDeskList(content: string, part: Partial<DeskListSettings>): string {
  const stored = parseJson(content)
  return JSON.stringify({ ...(isObject(stored) ? stored : {}), ...part })
}

export interface TaskRowData {
  task: Node
  item: WorkItem
  isDone: boolean
  isSnoozed: boolean
}

/** Everything below a node, as far as the tree goes. */
function below(nodes: readonly Node[], rootId: string): Node[] {
  const children = new Map<string, Node[]>()
  for (const node of nodes) {
    if (!node.parentId) continue
    const list = children.get(node.parentId)
    if (list) list.push(node)
    else children.set(node.parentId, [node])
  }
  const found: Node[] = []
  const seen = new Set([rootId])
  const queue = [rootId]
  for (const id of queue) {
    for (const child of children.get(id) ?? []) {
      if (seen.has(child.id)) continue
      seen.add(child.id)
      found.push(child)
      queue.push(child.id)
    }
  }
  return found
}

export interface TaskSelection {
  nodes: readonly Node[]
  items: readonly WorkItem[]
  /** Null when the list stands on no desk. */
  deskId: string | null
  settings: Pick<DeskListSettings, 'scope' | 'filter' | 'ranked'>
  now: number
}

export function selectDeskTasks({ nodes, items, deskId, settings, now }: TaskSelection): TaskRowData[] {
  const { scope, filter, ranked } = settings
  const kinds = new Map(nodes.map((node) => [node.id, node.kind]))
  const itemsById = new Map(items.map((item) => [item.id, item]))
  const rows = (scope === 'desk' && deskId ? below(nodes, deskId) : nodes)
    .filter((node) => node.kind === 'task' && !node.archived)
    .filter(({ parentId }) => !parentId || parentId === deskId || kinds.get(parentId) !== 'task')
    .map((task): TaskRowData & { score: number } => {
      // When it sleeps is known only to the list of work items.
      const item = { ...taskAsWorkItem(task), snoozeUntil: itemsById.get(task.id)?.snoozeUntil ?? null }
      const score = ranked ? rankInList(item, now) : 0
      return {
        task,
        item,
        isDone: task.status === 'done' || isTerminalWorkItemState(task.workItemState),
        isSnoozed: isSnoozed(item, now),
        score,
      }
    })
    .filter((row) => filter === 'all' || (row.isDone === (filter === 'done') && !row.isSnoozed))
  const due = ({ task }: TaskRowData) => task.dueDate ?? Number.POSITIVE_INFINITY
  const later = (a: number, b: number) => (a === b ? 0 : a < b ? -1 : 1)
  return rows.sort(
    (a, b) =>
      Number(a.isDone) - Number(b.isDone) || (ranked ? b.score - a.score : later(due(a), due(b))) || a.task.sortOrder - b.task.sortOrder,
  )
}

/** What was captured for the desk and never became one of its own tasks: to Focus and to the user it is to be done here too. */
export function selectCaptured({ items, deskId, settings: { scope, filter }, now }: Omit<TaskSelection, 'nodes'>): WorkItem[] {
  const due = ({ dueAt }: WorkItem) => parseDueValue(dueAt)?.ms ?? Number.MAX_SAFE_INTEGER
  return items
    .filter((item) => item.kind === 'work_item' && (scope === 'all' || !deskId || item.parentId === deskId))
    .filter((item) => {
      const isClosed = isTerminalWorkItemState(item.workItemState)
      return filter === 'all' || (isClosed === (filter === 'done') && !isSnoozed(item, now))
    })
    .sort((a, b) => Number(isTerminalWorkItemState(a.workItemState)) - Number(isTerminalWorkItemState(b.workItemState)) || due(a) - due(b))
}

/** What a list of open tasks leaves out until it wakes. */
export function countSnoozed({ settings, ...selection }: TaskSelection): number {
  if (settings.filter !== 'open') return 0
  const all = { ...selection, settings: { ...settings, filter: 'all' as const } }
  return (
    selectDeskTasks(all).filter((row) => row.isSnoozed && !row.isDone).length +
    selectCaptured(all).filter((item) => isSnoozed(item, selection.now) && !isTerminalWorkItemState(item.workItemState)).length
  )
}

export interface TaskGroup {
  key: string
  /** Null: the rows stand without a heading. */
  label: string | null
  icon?: string
  colour?: string
  rows: TaskRowData[]
}

const DUE_GROUPS = ['Overdue', 'Today', 'Tomorrow', 'This week', 'Later', 'No date'] as const
function dueGroupOf({ task }: TaskRowData, now: number): (typeof DUE_GROUPS)[number] {
  const due = resolveDueInfo(task.dueDate, now)
  if (!due) return 'No date'
  if (due.overdue) return 'Overdue'
  if (due.days <= 0) return 'Today'
  if (due.days === 1) return 'Tomorrow'
  return due.days <= 7 ? 'This week' : 'Later'
}

export function groupTasks(rows: readonly TaskRowData[], group: DeskListSettings['group'], now: number): TaskGroup[] {
  if (group === 'none') return [{ key: '', label: null, rows: [...rows] }]
  const gathered = new Map<string, TaskRowData[]>()
  for (const row of rows) {
    const key = group === 'queue' ? intentClassOf(row.item) : dueGroupOf(row, now)
    const list = gathered.get(key)
    if (list) list.push(row)
    else gathered.set(key, [row])
  }
  const order: readonly string[] = group === 'due' ? DUE_GROUPS : [...new Set([...INTENT_CLASSES, ...gathered.keys()])]
  return order.flatMap((key): TaskGroup[] => {
    const found = gathered.get(key)
    if (!found) return []
    const intent = key as IntentClass
    return group === 'due'
      ? [{ key, label: key, rows: found }]
      : [{ key, label: INTENT_LABELS[intent] ?? key, icon: INTENT_ICONS[intent], colour: INTENT_COLORS[intent], rows: found }]
  })
}

/** The subtasks of every task, in their order. */
export function subtasksByTask(nodes: readonly Node[]): ReadonlyMap<string, Node[]> {
  const subtasks = new Map<string, Node[]>()
  for (const node of nodes) {
    if (node.kind !== 'task' || node.archived || !node.parentId) continue
    const list = subtasks.get(node.parentId)
    if (list) list.push(node)
    else subtasks.set(node.parentId, [node])
  }
  for (const list of subtasks.values()) list.sort((a, b) => a.sortOrder - b.sortOrder)
  return subtasks
}
