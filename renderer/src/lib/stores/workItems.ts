// The user's work items as the window knows them. Every change the window makes to one goes through here.
import type { NodePatch } from '../../../../shared/records/node.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { WORK_ITEM_COLUMNS, type WorkItemAttributes } from '../../../../shared/records/workItemColumns.ts'
import { normalizeAssigneeIds, parseAssigneeIds } from '../../../../shared/workItems/assignees.ts'
import { parseDueValue } from '../../../../shared/workItems/due.ts'
import { canonicalIntentClass, DEFAULT_INTENT_CLASS } from '../../../../shared/workItems/intents.ts'
import type { WorkItemDraft, WorkItemPatch } from '../../../../shared/workItems/items.ts'
import { isTerminalWorkItemState, type WorkItemState } from '../../../../shared/workItems/states.ts'
import { api } from '../api/index.ts'
import { reopenBlocksOf } from '../services/blockStatus.ts'
import { personName } from '../services/personName.ts'
import { scheduleChangeNotice } from '../storeKit/changeNotice.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { useAccountStore } from './account.ts'
import { type NodeFields, onNodeChange, tellNodeChange } from './nodeChanges.ts'
import { useNodeStore } from './nodes.ts'
import { onOrgSwitch } from './organisations.ts'
import { usePeopleStore } from './people.ts'

interface WorkItemsState {
  /** Closed ones too, focus tasks among them; the newest first. */
  items: WorkItem[]
  /** False until the first list has come: before that, nothing can be said about what needs the user. */
  loaded: boolean
  refresh(): Promise<void>
  /** Rejects with a whole sentence for the user. */
  create(draft: WorkItemDraft): Promise<WorkItem>
  /** null: refused, nothing was changed. */
  /** `began`: the notes from which the new ones were written. */
  updateFields(id: string, patch: WorkItemPatch, began?: string): Promise<WorkItem | null>
  setState(id: string, state: WorkItemState): Promise<boolean>
  reclassify(id: string, intentClass: string): Promise<WorkItem | null>
  /** Both leave the list as it is: whoever calls them refreshes it. */
  snooze(id: string, until: number | null): Promise<void>
  markRead(id: string): Promise<void>
}

export const RENDERER_EMITTED_ATTRS: ReadonlySet<string> = new Set(
  WORK_ITEM_COLUMNS.filter(({ emitted }) => emitted).map(({ attribute }) => attribute),
)

const SHOWN_OF_TASKS = ['title', 'description', 'status', 'dueDate', 'parentId'] as const

/** For every list of work items that is no store of its own. */
export function announceWorkItems(): void {
  dispatchEvent(new CustomEvent('zv:workitems-changed'))
  scheduleChangeNotice()
}

export const useWorkItemStore = createWindowStore<WorkItemsState>((set) => {
  // An answer that was asked for before the newest write would take it back on the screen.
  let writes = 0
  const keep = (item: WorkItem) => {
    const { items, refresh } = useWorkItemStore.getState()
    if (items.some(({ id }) => id === item.id)) set({ items: items.map((one) => (one.id === item.id ? item : one)) })
    // A colleague's task may be one's own now.
    else void refresh()
  }
  /** The task lists of desks show the tree. */
  const readTree = (item: WorkItem | null) => item?.kind === 'task' && void useNodeStore.getState().refresh()
  const write = async <T>(work: () => Promise<T>): Promise<T> => {
    try {
      return await work()
    } finally {
      writes++
    }
  }
  return {
    items: [],
    loaded: false,
    async refresh() {
      try {
        for (let attempt = 0; attempt < 3; attempt++) {
          const before = writes
          const items = await api.workItems.list()
          if (before !== writes) continue
          set({ items, loaded: true })
          void postAssignmentNotices(items)
          return
        }
      } catch {
        // What is known stays on the screen.
      }
    },
    async create(draft) {
      const item = await write(() => api.workItems.create(draft)).catch((error: unknown) => {
        throw friendlyWorkItemError(error)
      })
      set(({ items }) => ({ items: [item, ...items.filter((one) => one.id !== item.id)] }))
      tellNodeChange({ type: 'created', node: item })
      announceWorkItems()
      return item
    },
    async updateFields(id, patch, began) {
      const item = await write(() =>
        began === undefined ? api.workItems.updateFields(id, patch) : api.workItems.updateFields(id, patch, undefined, began),
      )
      if (!item) return null
      keep(item)
      if (item.kind === 'task') {
        tellNodeChange({ type: 'updated', id, patch: taskPatchFromItemFields(patch) ?? {} })
        readTree(item)
      } else tellFields(id, patch)
      announceWorkItems()
      // In a team it is only in the lists of those it is given to.
      if ('assigneeIds' in patch) void useWorkItemStore.getState().refresh()
      return item
    },
    async setState(id, state) {
      const before = useWorkItemStore.getState().items.find((item) => item.id === id)
      const written = await write(() => api.workItems.setState(id, state))
      if (!written) return false
      const item = await api.workItems.get(id)
      if (item) keep(item)
      tellNodeChange({ type: 'updated', id, patch: { workItemState: state } })
      if (before && isTerminalWorkItemState(before.workItemState) && !isTerminalWorkItemState(state)) void reopenBlocksOf(before)
      readTree(item)
      announceWorkItems()
      return true
    },
    async reclassify(id, intentClass) {
      const item = await write(() => api.workItems.reclassify(id, intentClass))
      if (!item) return null
      keep(item)
      tellNodeChange({ type: 'updated', id, patch: { intentClass: item.intentClass } })
      readTree(item)
      announceWorkItems()
      return item
    },
    snooze: (id, until) => write(() => api.workItems.snooze(id, until)),
    markRead: (id) => api.workItems.markRead(id),
  }
})
onOrgSwitch(() => useWorkItemStore.getState().refresh())
Object.assign(globalThis, { __zvWorkItems: useWorkItemStore })

/** The tree changes tasks too, and so does its Undo: Focus and its counts must not go on showing what has gone. */
onNodeChange((change) => {
  const { items, loaded, refresh } = useWorkItemStore.getState()
  if (!loaded) return
  // The task list of a desk writes the task itself, and the list here still has it as it was.
  const before = change.type === 'updated' && change.patch.status && items.find(({ id }) => id === change.id)
  if (before && before.status === 'done' && change.patch.status !== 'done') void reopenBlocksOf(before)
  const isChanged = (id: string, patch: NodeFields) => {
    const item = items.find((one) => one.id === id)
    return !!item && SHOWN_OF_TASKS.some((field) => field in patch && patch[field] !== item[field])
  }
  // A desk below another one is a task of Focus too, however it came there.
  const isNew = change.type === 'created' && change.node.kind === 'task' && !!change.node.parentId
  const isMoved = change.type === 'updated' && 'parentId' in change.patch
  const concerns =
    change.type === 'removed' ||
    change.type === 'restored' ||
    isNew ||
    isMoved ||
    (change.type === 'updated' && isChanged(change.id, change.patch))
  if (!concerns) return
  void refresh()
  announceWorkItems()
})

function tellFields(id: string, patch: WorkItemPatch): void {
  const changed = Object.fromEntries(Object.entries(patch).filter(([key, value]) => RENDERER_EMITTED_ATTRS.has(key) && value !== undefined))
  if ('assigneeIds' in changed) changed.assigneeIds = normalizeAssigneeIds(changed.assigneeIds) || null
  if (typeof patch.title === 'string') changed.title = patch.title
  if (Object.keys(changed).length) tellNodeChange({ type: 'updated', id, patch: changed })
}

/** The same change as a focus task takes it, or null when one of the fields is unusable there. */
export function taskPatchFromItemFields(patch: WorkItemPatch): (NodePatch & Partial<WorkItemAttributes>) | null {
  const task: NodePatch & Partial<WorkItemAttributes> = {}
  for (const [key, value] of Object.entries(patch)) {
    if (value === undefined) continue
    if (key === 'title' && typeof value === 'string' && value.trim()) task.title = value.trim()
    else if (key === 'notes' && (value === null || typeof value === 'string')) task.description = value ?? ''
    else if (key === 'dueAt' && (value === null || (typeof value === 'string' && parseDueValue(value))))
      task.dueDate = parseDueValue(value)?.ms ?? null
    else if (key === 'intentClass' && canonicalIntentClass(value)) task.intentClass = canonicalIntentClass(value)
    else if (key === 'assigneeIds') {
      const assigneeIds = normalizeAssigneeIds(value)
      if (assigneeIds === false) return null
      task.assigneeIds = assigneeIds
    } else return null
  }
  return task
}

export function friendlyWorkItemError(error: unknown): Error {
  const message = error instanceof Error ? error.message : String(error)
  if (/has not.*(migrated|finished updating)/i.test(message))
    return new Error('This device has not finished updating for Focus yet. Restart Ombrix and try again.')
  return error instanceof Error ? error : new Error(message)
}

/** Tells the user once of each open item that somebody else assigned to them. */
export async function postAssignmentNotices(items: readonly WorkItem[]): Promise<void> {
  const me = useAccountStore.getState().account?.id
  if (!me) return
  const { people } = usePeopleStore.getState()
  for (const { id, title, intentClass, originatorId, assigneeIds, workItemState } of items) {
    if (!originatorId || originatorId === me || isTerminalWorkItemState(workItemState) || !parseAssigneeIds(assigneeIds).includes(me))
      continue
    const originator = people.find((person) => person.accountId === originatorId)
    await api.notifications
      .post({
        ref: id,
        queue: intentClass ?? DEFAULT_INTENT_CLASS,
        title: `${(originator && personName(originator)) || 'A teammate'} assigned you a task`,
        body: title || 'Untitled task',
        dedupeKey: `assigned:${id}:${me}`,
        category: 'attention',
        trigger: 'assigned',
        origin: 'human',
      })
      .catch(() => {})
  }
}
