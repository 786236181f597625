// The tasks that a task list shows of its desk, as items of its own: whoever gets the list has no such desk.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { ownTaskItems } from '../../../../shared/widgetContent/taskList.ts'
import { parseDueValue } from '../../../../shared/workItems/due.ts'
import { isTerminalWorkItemState } from '../../../../shared/workItems/states.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'

/** Items made of these repeat what somebody wrote or said. */
const FROM_PEOPLE = new Set(['mail', 'email', 'chat', 'message', 'meeting'])

/** The content as it is where the list keeps its own items. */
export async function taskListContent(content: string, deskId: string): Promise<string> {
  if (ownTaskItems(content)) return content
  const { loaded, refresh } = useWorkItemStore.getState()
  if (!loaded) await refresh()
  const settings = parseJson(content)
  const filter = isObject(settings) && (settings.filter === 'all' || settings.filter === 'done') ? settings.filter : 'open'
  // In the order of the desk.
  const places = new Map(useNodeStore.getState().nodes.map(({ id, sortOrder }) => [id, sortOrder]))
  const placeOf = ({ id }: WorkItem) => places.get(id) ?? Number.MAX_SAFE_INTEGER
  // What was captured keeps its due time as a text. A list of its own has days, each with its noon: that is the same day on other clocks too.
  const dueOf = ({ dueAt }: WorkItem) => {
    const due = parseDueValue(dueAt)
    return due && new Date(due.ms).setHours(12, 0, 0, 0)
  }
  const rankOf = (item: WorkItem) => dueOf(item) ?? Number.MAX_SAFE_INTEGER
  const items = useWorkItemStore
    .getState()
    .items.filter(({ parentId, archived, sourceType }) => parentId === deskId && !archived && !FROM_PEOPLE.has(sourceType ?? ''))
    .sort((a, b) => rankOf(a) - rankOf(b) || placeOf(a) - placeOf(b))
    .map((item) => ({
      id: item.id,
      title: item.title,
      done: item.status === 'done' || (item.workItemState !== null && isTerminalWorkItemState(item.workItemState)),
      dueAt: dueOf(item),
    }))
    .filter(({ done }) => filter === 'all' || done === (filter === 'done'))
  return JSON.stringify({ scope: 'own', filter, items })
}
