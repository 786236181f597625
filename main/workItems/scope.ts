// Which nodes Focus shows: work items, and the tasks below a desk, as far as they concern the user.
import { ACTIVE_WORK_ITEM_STATES } from '../../shared/workItems/states.ts'
import { getSelfAccountId } from '../db/session.ts'

/** Work items, and tasks below a task; neither trashed nor archived. */
export const IS_FOCUS_ITEM = `nodes.trashed_at IS NULL AND (nodes.kind = 'work_item' OR (nodes.kind = 'task' AND nodes.archived = 0
  AND EXISTS (SELECT 1 FROM nodes above WHERE above.id = nodes.parent_id AND above.kind = 'task')))`

/** A focus task that was never closed in Focus has a status only. */
export const EFFECTIVE_STATE = `coalesce(nodes.work_item_state, CASE nodes.status
  WHEN 'in_progress' THEN 'in_progress' WHEN 'done' THEN 'completed' WHEN 'parked' THEN 'dismissed' ELSE 'open' END)`

/** In a team, an item concerns whom it is assigned to; without assignees, whoever raised it. `@me` is the account. */
const CONCERNS_ME = `(@me IS NULL OR nodes.org_id = 'personal' OR nodes.assignee_ids = @me
  OR CASE WHEN coalesce(nodes.assignee_ids, '') IN ('', '[]') THEN coalesce(nodes.originator_id, @me) = @me
     WHEN json_valid(nodes.assignee_ids) THEN EXISTS (SELECT 1 FROM json_each(nodes.assignee_ids) WHERE value = @me) ELSE 0 END)`

/** A condition and what it is run with. */
export function concernsMe(): { condition: string; args: { me: string | null } } {
  return { condition: CONCERNS_ME, args: { me: getSelfAccountId() } }
}

/** A fixed list as the inside of an SQL `IN (…)`. */
export const listed = (values: readonly string[]): string => values.map((value) => `'${value}'`).join(', ')

/** The open work items of all organisations: years of closed ones are never looked at. */
export const BY_STATE = 'INDEXED BY idx_nodes_work_item_state'
export const IS_OPEN_WORK_ITEM = `kind = 'work_item' AND org_id IN (SELECT DISTINCT org_id FROM nodes)
  AND work_item_state IN (${listed(ACTIVE_WORK_ITEM_STATES)})`
