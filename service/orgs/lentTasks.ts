// What guests see of an organisation's work: the tasks assigned to them, each with the name of its desk. They can mark them done.
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { LentTask } from '../../shared/service/orgs.ts'
import { parseAssigneeIds } from '../../shared/workItems/assignees.ts'
import { isTerminalWorkItemState, statusForWorkItemState } from '../../shared/workItems/states.ts'
import { perService } from '../context.ts'
import { Refusal } from '../rights.ts'
import { itemsOf } from '../rows/items.ts'
import { noticesOf } from '../rows/notices.ts'

const MOST_TASKS = 500
const MOST_TRIES = 5
type Body = Record<string, unknown>
interface Row {
  id: string
  team: string | null
  rev: number
  body: string
}

const isLent = (body: Body, account: string) => !body.trashed_at && parseAssigneeIds(body.assignee_ids).includes(account)
const bodyOf = ({ body }: Pick<Row, 'body'>): Body => {
  const read = parseJson(body)
  return isObject(read) ? read : {}
}
function timeOf({ due_at: at, due_date: day }: Body): number | null {
  const due = typeof at === 'string' ? Date.parse(at) : Number(day)
  return due || null
}

export const lentTasksOf = perService((service) => {
  const { query } = service
  const items = itemsOf(service)
  const notices = noticesOf(service)
  return {
    async list(org: string, account: string): Promise<LentTask[]> {
      const scope = `org:${org}`
      const rows = await query<Row>(
        // The search within the text spares reading every row of the organisation.
        `select id, team, rev, body from items where scope = $1 and kind = 'node' and not deleted and strpos(body, $2) > 0
         order by rev desc limit ${MOST_TASKS}`,
        [scope, account],
      )
      const lent = rows.map((row) => ({ id: row.id, body: bodyOf(row) })).filter(({ body }) => isLent(body, account))
      const desks = await query<Row>('select id, body from items where scope = $1 and id = any($2) and not deleted', [
        scope,
        lent.map(({ body }) => String(body.parent_id ?? '')),
      ])
      const titles = new Map(desks.map((desk) => [desk.id, String(bodyOf(desk).title ?? '')]))
      return lent.map(({ id, body }) => ({
        id,
        title: String(body.title ?? ''),
        desk: titles.get(String(body.parent_id)) || null,
        due: timeOf(body),
        isDone: isTerminalWorkItemState(String(body.work_item_state)) || body.status === 'done',
      }))
    },
    /** Nothing else of the task can be changed so. */
    async finish(org: string, account: string, { id, isDone }: { id: string; isDone: boolean }): Promise<void> {
      const scope = `org:${org}`
      for (let attempt = 0; attempt < MOST_TRIES; attempt++) {
        const [row] = await query<Row>(
          "select id, team, rev, body from items where scope = $1 and id = $2 and kind = 'node' and not deleted",
          [scope, id],
        )
        const body = row && bodyOf(row)
        if (!row || !body || !isLent(body, account)) throw new Refusal(404, 'This task is not assigned to you any more.')
        const state = isDone ? 'completed' : 'open'
        const change = { work_item_state: state, status: statusForWorkItemState(state), completed_at: isDone ? Date.now() : null }
        const edited: Body = isObject(body.edited) ? body.edited : {}
        // Later than whatever this person saw, also where clocks differ.
        const time = Math.max(Date.now(), (Number(edited._) || 0) + 1)
        const times = Object.fromEntries(['_', ...Object.keys(change)].map((column) => [column, time]))
        const { done } = await items.write(scope, {
          id,
          itemType: 'node',
          ...(row.team && { teamId: row.team }),
          baseRev: row.rev,
          account,
          body: { ...body, ...change, edited: { ...edited, ...times } },
        })
        if (done) return notices.changed(scope, '')
      }
      throw new Refusal(409, 'Somebody is changing this task right now. Try again in a moment.')
    },
  }
})
