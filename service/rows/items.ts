// Rows of a workspace: written with a base revision, read in order of revision.

import { perService } from '../context.ts'
import type { Asked } from '../http.ts'
import { wholeIn } from '../input.ts'

export interface Change {
  id: string
  itemType?: string | undefined
  teamId?: string | undefined
  body: unknown
  baseRev?: number | undefined
  deleted?: boolean
  /** Who sends it. */
  account: string
}
interface Kept {
  scope: string
  id: string
  kind: string
  team: string | null
  body: string | null
  rev: number
  deleted: boolean
  /** Who brought it to a shared desk or an organisation; empty when they have left since. */
  maker: string | null
}
export interface Written {
  done: boolean
  /** What the service has now: the written item, or the one that stands against the change. */
  item: string | null
}
/** What an account sees, and the revision at which it got in. */
export interface Seen {
  scope: string
  since: number
}
const MOST_ITEMS = 500
/** Large bodies end a page sooner. */
const MOST_PAGE = 8 * 2 ** 20
const counterOf = (scope: string) => (scope.startsWith('desk:') ? 'desks' : scope)

/** The body is spliced in as it was stored, never parsed again. */
function textOf({ scope, id, kind, team, body, rev, deleted, maker }: Kept, account: string) {
  // Of older rows nobody knows.
  const isOwn = maker === null ? '' : `"isOwn":${maker === account},`
  const root = scope.startsWith('desk:') ? `"rootId":${JSON.stringify(scope.slice(5))},` : ''
  const teamId = scope.startsWith('org:') ? `"teamId":${JSON.stringify(team)},` : ''
  return `{"id":${JSON.stringify(id)},"itemType":${JSON.stringify(kind)},"rev":${rev},"deleted":${deleted},${isOwn}${root}${teamId}"body":${body ?? 'null'}}`
}

interface Waiting {
  scope: string
  change: Change
  done: (written: Written) => void
  failed: (error: unknown) => void
}
export const itemsOf = perService(({ query }) => {
  const lines = new Map<string, Waiting[]>()
  let lineage: string | undefined

  /** What arrives for a counter while a write runs goes with the next one: one lock and one sync to disk for all of it. */
  function write(scope: string, change: Change): Promise<Written> {
    return new Promise((done, failed) => {
      const counter = counterOf(scope)
      const line = lines.get(counter)
      if (line) return void line.push({ scope, change, done, failed })
      lines.set(counter, [{ scope, change, done, failed }])
      void writeLine(counter, lines.get(counter) as Waiting[])
    })
  }
  async function writeLine(counter: string, line: Waiting[]) {
    while (line.length) {
      const batch = line.splice(0, 100)
      const changes = batch.map(({ scope, change: { id, itemType, teamId, body, baseRev = 0, deleted = false, account } }, at) => {
        const maker = scope.startsWith('acct:') ? null : account
        const text = deleted ? null : JSON.stringify(body ?? null)
        return { at, scope, id, kind: itemType, team: teamId, body: text, base: baseRev, deleted, maker }
      })
      try {
        const written = await query<{ at: number; done: boolean; item: Kept | null }>('select * from put_items($1, $2)', [
          counter,
          JSON.stringify(changes),
        ])
        for (const { at, done, item } of written) {
          const waiting = batch[at]
          waiting?.done({ done, item: item && textOf(item, waiting.change.account) })
        }
      } catch (error) {
        for (const { failed } of batch) failed(error)
      }
    }
    lines.delete(counter)
  }

  /** `more` goes into the answer as it is. */
  async function read(
    { search, account }: Pick<Asked, 'search' | 'account'>,
    { counter, seen, more = {} }: { counter: string; seen: Seen[]; more?: object },
  ): Promise<string> {
    const since = wholeIn(search, 'since') ?? 0
    const limit = Math.min(MOST_ITEMS, wholeIn(search, 'limit') || MOST_ITEMS)
    const cursor = /^(\d{1,15})\.(\d{1,15})$/.exec(search.get('cursor') ?? '')
    // The counter first, then the rows: what is above it comes again with the next pull.
    const [from, now] = cursor
      ? [Number(cursor[1]), Number(cursor[2])]
      : [-1, (await query<{ rev: number }>('select rev from counters where id = $1', [counter]))[0]?.rev ?? 0]
    const rows = await query<Kept>(
      // Who got in after the last pull needs everything, however old it is.
      `select scope, id, kind, team, body, rev, deleted, maker from (
         select i.*, sum(coalesce(length(i.body), 0)) over (order by i.rev) - coalesce(length(i.body), 0) as before from (
           select i.* from json_to_recordset($1) as s(scope text, since bigint) join items i on i.scope = s.scope
           where i.rev > $2 and (i.rev > $3 or s.since > $3) order by i.rev limit ${limit + 1}) i) i
       where before <= ${MOST_PAGE} order by rev`,
      [JSON.stringify(seen), from, since],
    )
    // A page cut short by its size has more too: only an empty one after it says that this was all.
    const isFull = rows.length > limit || rows.reduce((sum, { body }) => sum + (body?.length ?? 0), 0) > MOST_PAGE
    if (rows.length > limit) rows.pop()
    const next = isFull ? `"${rows.at(-1)?.rev}.${now}"` : 'null'
    lineage ??= (await query<{ id: string }>('select id from lineage'))[0]?.id
    const rest = JSON.stringify({ ...more, lineage }).slice(1, -1)
    return `{"ok":true,"items":[${rows.map((row) => textOf(row, account)).join(',')}],"more":${isFull},"nextCursor":${next},"now":${now}${rest && `,${rest}`}}`
  }
  return { write, read }
})
