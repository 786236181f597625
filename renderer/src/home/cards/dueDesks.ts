// Desks, and with them the tasks of plans, that are due today. Focus names them above its list; here they belong to the day.
import type { Node } from '../../../../shared/records/node.ts'
import { resolveDueInfo } from '../../../../shared/workItems/due.ts'

/** Without those that are items of Focus as well. */
export const desksDueToday = (nodes: readonly Node[], items: readonly { id: string }[], now: number): Node[] =>
  nodes.filter(
    ({ id, kind, archived, status, dueDate }) =>
      kind === 'task' &&
      !archived &&
      status !== 'done' &&
      status !== 'parked' &&
      resolveDueInfo(dueDate, now)?.days === 0 &&
      !items.some((item) => item.id === id),
  )
